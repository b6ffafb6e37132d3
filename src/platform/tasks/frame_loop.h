// The loop that drives the client, and the waits that it ends.
//
//   co_await NextFrame();                      // goes on in the next frame's update
//   co_await Delay(500ms, token);              // game time; DelayRealtime goes on while the game is paused
//   co_await WaitUntil([&] { return _ready; });
//
// A wait with a token ends as cancelled: at once when the token already is, otherwise in the frame after.
#pragma once

#include <chrono>
#include <coroutine>
#include <cstdint>
#include <functional>

#include "platform/core/cancellation.h"
#include "platform/core/subscription.h"

namespace game {

// The points of a frame, in order. At each the loop first calls the listeners, then ends the waits.
enum class FramePhase : std::uint8_t {
  Update,          // tasks go on here unless they say otherwise
  Components,      // scene objects start and are updated
  PostLateUpdate,  // after every component's late update
  Last,            // the frame is complete
};

class FrameLoop {
 public:
  // One frame. `elapsed` is the real time since the one before.
  static void RunFrame(std::chrono::nanoseconds elapsed);

  // Calls the listener once a frame, in the order of their registration.
  static Subscription AddListener(FramePhase phase, std::function<void()> listener);

  // Called when the program ends: ends every open wait as cancelled, frame waits and completion sources alike. A wait
  // that begins meanwhile is cancelled at once.
  static void Shutdown();
};

// Time as the game sees it. All values are those of the current frame.
class GameTime {
 public:
  using Duration = std::chrono::nanoseconds;

  static std::int64_t FrameCount();
  static Duration SinceStart();      // scaled; stands still at scale 0
  static Duration RealSinceStart();  // unscaled
  static Duration FrameDuration();   // scaled
  static Duration RealFrameDuration();

  static double Scale();
  static void SetScale(double scale);
};

namespace detail {

// One wait in the frame loop. Lives in the waiting coroutine's frame.
class FrameWait {
 public:
  FrameWait(FramePhase phase, CancellationToken token) : _phase(phase), _token(std::move(token)) {}
  FrameWait(const FrameWait&) = delete;

  bool await_ready() const { return false; }
  bool await_suspend(std::coroutine_handle<> coroutine);
  void await_resume() const;

 protected:
  ~FrameWait() = default;

 private:
  friend class FrameWaits;
  virtual bool IsOver() { return true; }

  std::coroutine_handle<> _coroutine;
  FramePhase _phase;
  bool _cancelled = false;
  CancellationToken _token;
};

class FrameCountWait final : public FrameWait {
 public:
  FrameCountWait(int frames, FramePhase phase, CancellationToken token)
      : FrameWait(phase, std::move(token)), _last(GameTime::FrameCount() + frames) {}

 private:
  bool IsOver() override { return GameTime::FrameCount() >= _last; }
  std::int64_t _last;
};

class TimeWait final : public FrameWait {
 public:
  TimeWait(GameTime::Duration (*clock)(), GameTime::Duration duration, FramePhase phase, CancellationToken token)
      : FrameWait(phase, std::move(token)), _clock(clock), _end(clock() + duration) {}

 private:
  bool IsOver() override { return _clock() >= _end; }
  GameTime::Duration (*_clock)();
  GameTime::Duration _end;
};

class PredicateWait final : public FrameWait {
 public:
  PredicateWait(std::function<bool()> predicate, FramePhase phase, CancellationToken token)
      : FrameWait(phase, std::move(token)), _predicate(std::move(predicate)) {}

  bool await_ready() { return _predicate(); }
  void await_resume() const {
    if (_error) std::rethrow_exception(_error);
    FrameWait::await_resume();
  }

 private:
  bool IsOver() override;
  std::function<bool()> _predicate;
  std::exception_ptr _error;
};

}  // namespace detail

// Until the loop next reaches the phase: in this frame when it still lies ahead.
inline detail::FrameCountWait Yield(FramePhase phase = FramePhase::Update, CancellationToken token = {}) {
  return {0, phase, std::move(token)};
}
inline detail::FrameCountWait NextFrame(CancellationToken token = {}) {
  return {1, FramePhase::Update, std::move(token)};
}
inline detail::FrameCountWait DelayFrames(int frames, CancellationToken token = {}) {
  return {frames, FramePhase::Update, std::move(token)};
}
inline detail::TimeWait Delay(GameTime::Duration duration, CancellationToken token = {}) {
  return {&GameTime::SinceStart, duration, FramePhase::Update, std::move(token)};
}
inline detail::TimeWait DelayRealtime(GameTime::Duration duration, CancellationToken token = {}) {
  return {&GameTime::RealSinceStart, duration, FramePhase::Update, std::move(token)};
}
// Asks at once, then once a frame.
inline detail::PredicateWait WaitUntil(std::function<bool()> predicate, CancellationToken token = {}) {
  return {std::move(predicate), FramePhase::Update, std::move(token)};
}

}  // namespace game
