#pragma once

#include <functional>
#include <utility>

#include "platform/tasks/frame_loop.h"
#include "platform/tasks/task.h"

namespace game::online {

// The latest moment, in real time, for one or several waits. Missing it is no error; a cancellation is.
class Deadline {
 public:
  explicit Deadline(GameTime::Duration limit, CancellationToken token = {})
      : _end(GameTime::RealSinceStart() + limit), _token(std::move(token)) {}

  // Says whether it has become so in time.
  Task<bool> WaitUntil(std::function<bool()> isSo) const { return Wait(std::move(isSo), _end, _token); }

 private:
  static Task<bool> Wait(std::function<bool()> isSo, GameTime::Duration end, CancellationToken token) {
    while (!isSo()) {
      if (GameTime::RealSinceStart() >= end) co_return false;
      co_await NextFrame(token);
    }
    co_return true;
  }

  GameTime::Duration _end;
  CancellationToken _token;
};

}  // namespace game::online
