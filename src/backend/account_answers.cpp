#include "backend/answers.h"
#include "net/calls/event_calls.h"
#include "platform/core/random.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::social::SocialNetwork;
using protomodel::social::SocialNetworkBindResult;

constexpr std::int64_t kCodeLifetime = std::int64_t{15} * 60 * 1000;

// A code leads to its account once, and not for long.
struct Code {
  std::string playerId;
  std::int64_t expires = 0;
  bool isApplied = false;
};
using Codes = std::map<std::string, Code>;

std::string NewCode(const Codes& codes) {
  constexpr std::string_view kLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";  // without those that look alike
  constexpr int kLength = 6;
  std::string code;
  do {
    code.clear();
    for (int i = 0; i < kLength; ++i) code += GetRandom(kLetters);
  } while (codes.contains(code));
  return code;
}

}  // namespace

void AddAccountAnswers(Players& players, Answers& answers) {
  answers.On(calls::BindSocialNetwork, [&players](Player& player, const auto& request, auto& response) {
    const auto& network = request.network.OrEmpty();
    if (network.id.empty() || network.token.empty()) return SocialNetworkBindResult::WrongCredentials;
    if (auto* const other = players.FindByNetwork(network); other && other != &player) {
      response.playerId = other->id;
      response.secret = other->secret;
      response.profile = other->profile;
      response.boundNetwork = network;
      return SocialNetworkBindResult::AlreadyBound;
    }
    player.boundNetwork = network;
    response.boundNetwork = network;
    return SocialNetworkBindResult::Success;
  });
  answers.On(calls::UnbindSocialNetwork, [](Player& player, const auto&, const auto&) {
    player.boundNetwork = {};
    return true;
  });

  const auto codes = std::make_shared<Codes>();
  answers.On(calls::CreateCodeLink, [codes](const Player& player, const auto&, auto& response) {
    const auto code = NewCode(*codes);
    (*codes)[code] = {player.id, Now() + kCodeLifetime};
    response.link = code;
    return true;
  });
  answers.On(calls::ActivateCodeLink, [&players, codes](const Player&, const auto& request, auto& response) {
    using Result = ActivateCodeLinkResponse::Result;
    const auto found = codes->find(request.link);
    if (found == codes->end()) return Result::WrongValue;
    auto& code = found->second;
    if (code.isApplied) return Result::AlreadyApplied;
    const auto* const owner = players.Find(code.playerId);
    if (code.expires < Now() || !owner) return Result::Expired;
    code.isApplied = true;
    response.playerId = owner->id;
    response.secret = owner->secret;
    return Result::Success;
  });
}

}  // namespace game
