#include "backend/answers.h"

#include <algorithm>
#include <utility>

namespace game {
namespace {

constexpr std::size_t kMostAnswers = 128;  // of one player; more calls are never under way at once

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
  if (!_isKept) _player.profile = std::move(_before);
}

// The answer is saved together with the change, so that neither outlasts the backend without the other.
void Answers::Change::End(bool isSuccess, const Settle& settle, AnsweredCall answer) {
  if (isSuccess) settle(_player.profile);
  const bool isChanged = isSuccess && !(_player.profile == _before);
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
  if (answers.size() > kMostAnswers) answers.pop_front();
  _isKept = isSuccess;
}

}  // namespace game
