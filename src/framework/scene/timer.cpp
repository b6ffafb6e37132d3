/*
 * Measures periods against GameTime by keeping the moment at which they end; the repeating timer
 * calls Reset as soon as Expired reports the end.
 */
#include "framework/scene/timer.h"

#include <chrono>

namespace game {
namespace {

GameTime::Duration FromSeconds(float seconds) {
  return std::chrono::duration_cast<GameTime::Duration>(std::chrono::duration<double>(seconds));
}

}  // namespace

Timer::Timer(float seconds) : _period(FromSeconds(seconds)), _end(GameTime::SinceStart() + _period) {}

// Moves only the current end; _period stays as constructed.
void Timer::SetSecondsForCycle(float seconds) { _end = GameTime::SinceStart() + FromSeconds(seconds); }

bool AutoRepeatingTimer::Expired() {
  if (!Timer::Expired()) return false;
  Reset();
  return true;
}

}  // namespace game
