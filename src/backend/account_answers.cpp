/*
 * Leads a player to another account, or ties his own to a social network. Either way the response
 * hands out the other account's id and secret, with which a client can sign in. The codes lie in
 * one map that the handlers for making and applying them share, and it is kept in memory alone,
 * while a network binding is saved with the player.
 */
#include <random>

#include "backend/answers.h"
#include "net/calls/profile_calls.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::social::SocialNetwork;
using protomodel::social::SocialNetworkBindResult;

constexpr std::int64_t kCodeLifetime = std::int64_t{15} * 60 * 1000;
constexpr int kMostWrongCodes = 10;  // of one player in that time

// A code leads to its account once, and not for long.
struct Code {
  std::string playerId;
  std::int64_t expires = 0;
  std::string appliedBy;  // This player may apply it again, in case he missed the answer.
};
using Codes = std::map<std::string, Code>;

// From the system's random numbers: those of a generator could be told from earlier codes.
std::string NewCode(const Codes& codes) {
  // Thirty-two letters in six places make 32^6, about 1.07 billion codes. The loop below draws
  // again if one is still in the map.
  constexpr std::string_view kLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";  // without those that look alike
  constexpr int kLength = 6;
  std::random_device random;
  std::uniform_int_distribution<std::size_t> letters(0, kLetters.size() - 1);
  std::string code;
  do {
    code.clear();
    for (int i = 0; i < kLength; ++i) code += kLetters[letters(random)];
  } while (codes.contains(code));
  return code;
}

}  // namespace

void AddAccountAnswers(Players& players, const IsNetworkToken& isNetworkToken, Answers& answers) {
  answers.On(calls::BindSocialNetwork, [&players, isNetworkToken](Player& player, const auto& request, auto& response) {
    const auto& network = request.network.OrEmpty();
    if (network.id.empty() || !isNetworkToken(network)) return SocialNetworkBindResult::WrongCredentials;
    if (auto* const other = players.FindByNetwork(network); other && other != &player) {
      response.playerId = other->id;
      response.secret = other->secret;
      response.profile = other->profile;
      response.boundNetwork = network;
      return SocialNetworkBindResult::AlreadyBound;
    }
    // The binding lies outside the profile, and a call that leaves the profile unchanged isn't
    // saved by Answers, so the handler saves the player itself.
    player.boundNetwork = network;
    players.Save(player);
    response.boundNetwork = network;
    return SocialNetworkBindResult::Success;
  });
  answers.On(calls::UnbindSocialNetwork, [&players](Player& player, const auto&, const auto&) {
    player.boundNetwork = {};
    players.Save(player);
    return true;
  });

  const auto codes = std::make_shared<Codes>();
  answers.On(calls::CreateCodeLink, [codes](const Player& player, const auto&, auto& response) {
    // Expired codes are dropped only when a new one is made, so ActivateCodeLink has to compare
    // the time as well.
    std::erase_if(*codes, [](const auto& entry) { return entry.second.expires < Now(); });
    const auto code = NewCode(*codes);
    (*codes)[code] = {player.id, Now() + kCodeLifetime};
    response.link = code;
    return true;
  });
  answers.On(calls::ActivateCodeLink, [&players, codes](Player& player, const auto& request, auto& response) {
    using Result = ActivateCodeLinkResponse::Result;
    auto& wrong = player.wrongCodes;
    // The count begins anew once its start lies more than 15 minutes back. After ten wrong codes
    // even a right one gets Failed until then.
    if (wrong.since < Now() - kCodeLifetime) wrong = {Now(), 0};
    if (wrong.count >= kMostWrongCodes) return Result::Failed;
    const auto found = codes->find(request.link);
    if (found == codes->end()) {
      ++wrong.count;
      return Result::WrongValue;
    }
    auto& code = found->second;
    if (!code.appliedBy.empty() && code.appliedBy != player.id) return Result::AlreadyApplied;
    const auto* const owner = players.Find(code.playerId);
    if (code.expires < Now() || !owner || owner->isDeleted) return Result::Expired;
    code.appliedBy = player.id;
    response.playerId = owner->id;
    response.secret = owner->secret;
    return Result::Success;
  });
}

}  // namespace game
