// Periods of game time.
#pragma once

#include "platform/tasks/frame_loop.h"

namespace game {

class Timer {
 public:
  explicit Timer(float seconds);

  bool Expired() const { return GameTime::SinceStart() > _end; }
  void Reset() { _end = GameTime::SinceStart() + _period; }
  void SetSecondsForCycle(float seconds);  // for the current period alone

 private:
  GameTime::Duration _period;
  GameTime::Duration _end;
};

// Begins its next period when it is asked for the first time after the end of one.
class AutoRepeatingTimer final : private Timer {
 public:
  using Timer::Reset;
  using Timer::SetSecondsForCycle;
  using Timer::Timer;

  bool Expired();
};

}  // namespace game
