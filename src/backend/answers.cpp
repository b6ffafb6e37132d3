#include "backend/answers.h"

#include <utility>

namespace game {

const Answers::Handler* Answers::Find(RpcMethod method) const {
  const auto found = _handlers.find(method);
  return found != _handlers.end() ? &found->second : nullptr;
}

Answers::Change::~Change() {
  if (!_isKept) _player.profile = std::move(_before);
}

void Answers::Change::Keep(const Settle& settle) {
  _isKept = true;
  settle(_player.profile);
  if (!(_player.profile == _before)) _players.Keep(_player);
}

}  // namespace game
