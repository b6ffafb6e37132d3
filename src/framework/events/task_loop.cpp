/*
 * Repeats an awaited task frame by frame; the overloads in the header only build the stop
 * condition. The parameters are taken by value, so the coroutine owns them while it is suspended.
 */
#include "framework/events/task_loop.h"

namespace game {

Task<> AsyncLoop(std::function<Task<>()> func, std::function<bool()> stopUpdate, FramePhase loopTiming) {
  while (!stopUpdate()) {
    co_await func();
    co_await Yield(loopTiming);
  }
}

}  // namespace game
