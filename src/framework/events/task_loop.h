// Work that is repeated once a frame, without a component that is updated.
#pragma once

#include <functional>
#include <utility>

#include "platform/core/cancellation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/task.h"

namespace game {

// Calls the function, waits for its task and for the next time that the loop reaches the phase, and begins again. Ends
// when `stopUpdate`, asked before each call, says so. The first call comes at once; two never overlap.
Task<> AsyncLoop(std::function<Task<>()> func, std::function<bool()> stopUpdate,
                 FramePhase loopTiming = FramePhase::Update);

// Until the token is cancelled, which is no failure.
inline Task<> AsyncLoop(std::function<Task<>()> func, CancellationToken token,
                        FramePhase loopTiming = FramePhase::Update) {
  return AsyncLoop(std::move(func), [token] { return token.IsCancelled(); }, loopTiming);
}

// Until the token is cancelled or the other task has ended, however it ends.
template <class T>
Task<> AsyncLoop(std::function<Task<>()> func, CancellationToken token, Task<T> until,
                 FramePhase loopTiming = FramePhase::Update) {
  return AsyncLoop(std::move(func), [token, until] { return token.IsCancelled() || until.IsDone(); }, loopTiming);
}

}  // namespace game
