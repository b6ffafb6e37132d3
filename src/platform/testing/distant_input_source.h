// For tests: a client somewhere else.
#pragma once

#include <deque>

#include "platform/lockstep/input.h"

namespace game::lockstep::test {

// What the client sends arrives later, and it hears of ticks later.
class DistantInputSource : public IInputSource {
 public:
  DistantInputSource(std::shared_ptr<IInputSource> hub, int delay) : _hub(std::move(hub)), _delay(delay) {}
  void SetDelay(int ticks) { _delay = ticks; }

  BattleStart Start() const override { return _hub->Start(); }
  std::int32_t LastTick() const override { return _hub->LastTick() - _delay; }
  std::optional<std::span<const Input>> InputsOf(std::int32_t tick) override {
    for (; !_sent.empty() && _sent.front().tick <= _hub->LastTick(); _sent.pop_front()) _hub->Send(_sent.front());
    if (tick > LastTick()) return std::nullopt;
    return _hub->InputsOf(tick);
  }
  void Send(Input input) override {
    input.tick = _hub->LastTick() + _delay;
    _sent.push_back(std::move(input));
  }

 private:
  const std::shared_ptr<IInputSource> _hub;
  int _delay;
  std::deque<Input> _sent;
};

}  // namespace game::lockstep::test
