#include "backend/answers.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "platform/core/errors.h"

namespace game {
namespace {

constexpr std::size_t kMostAnswers = 128;              // of one player; more calls are never under way at once
constexpr std::size_t kMostAnsweredBytes = 256 << 10;  // of the same, but for the last one
constexpr std::size_t kLargestProfile = 256 << 10;     // a rich player has some ten thousand

// Whoever has such a profile already may still do what doesn't add to it.
bool IsTooLarge(const Profile& profile, const Profile& before) {
  const auto size = protomodel::Serialize(profile).size();
  return size > kLargestProfile && size > protomodel::Serialize(before).size();
}

void ForgetOldest(std::deque<AnsweredCall>& answers) {
  auto bytes = std::transform_reduce(answers.begin(), answers.end(), std::size_t{}, std::plus(),
                                     [](const AnsweredCall& answer) { return answer.response.size(); });
  for (; answers.size() > kMostAnswers || (bytes > kMostAnsweredBytes && answers.size() > 1); answers.pop_front())
    bytes -= answers.front().response.size();
}

}  // namespace

const Answers::Handler* Answers::Find(RpcMethod method) const {
  const auto found = _handlers.find(method);
  return found != _handlers.end() ? &found->second : nullptr;
}

const AnsweredCall* Answers::FindAnswer(std::string_view key, const Player& player) {
  const auto found = std::ranges::find(player.answers, key, &AnsweredCall::key);
  return !key.empty() && found != player.answers.end() ? &*found : nullptr;
}

Answers::Change::~Change() {
  if (_isKept) return;
  _player.profile = std::move(_before);
  _player.ticket = std::move(_ticketBefore);
}

// The answer is saved together with the change, so that neither outlasts the backend without the other.
void Answers::Change::End(bool isSuccess, const Settle& settle, AnsweredCall answer) {
  if (isSuccess) settle(_player.profile);
  const bool isChanged = isSuccess && !(_player.profile == _before);
  if (isChanged && IsTooLarge(_player.profile, _before)) throw FormatException("The account has no room for this.");
  auto& answers = _player.answers;
  const bool isRemembered = !answer.key.empty();
  answer.isNoted = answer.isNoted && isChanged;
  if (isRemembered) answers.push_back(std::move(answer));
  try {
    if (isChanged) _players.Keep(_player);
  } catch (...) {  // The disk is full. Nothing has happened, and the call may be repeated.
    if (isRemembered) answers.pop_back();
    throw;
  }
  ForgetOldest(answers);
  _isKept = isSuccess;
}

}  // namespace game
