// Frames, by which tests let time pass.
#pragma once

#include <chrono>
#include <stdexcept>
#include <thread>

#include "platform/tasks/frame_loop.h"
#include "platform/tasks/task.h"

namespace game {

inline constexpr std::chrono::milliseconds kTestFrame{16};

inline void Frames(int count, std::chrono::nanoseconds duration = kTestFrame) {
  while (count-- > 0) FrameLoop::RunFrame(duration);
}

// Runs frames until the task has ended, and gives other threads a moment between two of them. Returns the task's result
// or raises its error. A task that hasn't ended after two minutes of real time is an error too.
template <class T>
T Finish(const Task<T>& task, std::chrono::nanoseconds frame = std::chrono::milliseconds(1)) {
  const auto limit = std::chrono::steady_clock::now() + std::chrono::minutes(2);
  while (!task.IsDone()) {
    if (std::chrono::steady_clock::now() > limit) throw std::runtime_error("The task doesn't end.");
    FrameLoop::RunFrame(frame);
    if (!task.IsDone()) std::this_thread::sleep_for(std::chrono::microseconds(500));
  }
  return task.Result();
}

}  // namespace game
