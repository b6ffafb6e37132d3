#pragma once

#include <chrono>
#include <functional>
#include <utility>

#include "platform/tasks/frame_loop.h"
#include "platform/tasks/task.h"

namespace game::online {

// How long the backend may take to answer on the way to a battle. Later the player may have left his device, and no
// battle may begin by itself.
constexpr std::chrono::seconds kLongestAnswer{60};

// The latest moment, in real time, for one or several waits. Missing it is no error; a cancellation is.
class Deadline {
 public:
  explicit Deadline(GameTime::Duration limit, CancellationToken token = {})
      : _end(GameTime::SinceStart() + limit), _token(std::move(token)) {}

  // Says whether it has become so in time.
  Task<bool> WaitUntil(std::function<bool()> isSo) const { return Wait(std::move(isSo), _end, _token); }

 private:
  static Task<bool> Wait(std::function<bool()> isSo, GameTime::Duration end, CancellationToken token) {
    while (!isSo()) {
      if (GameTime::SinceStart() >= end) co_return false;
      co_await NextFrame(token);
    }
    co_return true;
  }

  GameTime::Duration _end;
  CancellationToken _token;
};

}  // namespace game::online
