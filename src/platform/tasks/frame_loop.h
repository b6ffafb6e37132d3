// The loop that drives the client, and the waits that it ends.
//
//   co_await NextFrame();                      // goes on in the next frame's update
//   co_await Delay(500ms, token);
//   co_await WaitUntil([&] { return _ready; });
//   if (!co_await WaitUntil([&] { return _ready; }, 5s)) ...;   // in vain
//
// A wait with a token ends as cancelled: at once when the token already is, otherwise in the frame after.
#pragma once

#include <algorithm>
#include <array>
#include <chrono>
#include <coroutine>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <functional>
#include <utility>

#include "platform/core/cancellation.h"
#include "platform/core/main_thread.h"
#include "platform/core/subscription.h"

namespace game {

// The points of a frame, in order. At each the loop first calls the listeners, then ends the waits.
enum class FramePhase : std::uint8_t {
  Update,          // tasks go on here unless they say otherwise
  Components,      // scene objects start and are updated
  PostLateUpdate,  // after every component's late update
  Last,            // the frame is complete
};
inline constexpr std::size_t kFramePhases = 4;

class FrameLoop {
 public:
  // One frame. `elapsed` is the time since the one before.
  static void RunFrame(std::chrono::nanoseconds elapsed);

  // Calls the listener once a frame, in the order of their registration.
  static Subscription AddListener(FramePhase phase, std::function<void()> listener);

  // Called when the program ends: ends every open wait as cancelled, frame waits and completion sources alike. A wait
  // that begins meanwhile is cancelled at once.
  static void Shutdown();
};

namespace detail {

class FrameWait;

// The waits of one phase in the order in which they began, linked through the waits themselves.
class FrameWaits {
 public:
  void Add(FrameWait& wait);
  void EndThoseOver();  // waits that begin meanwhile belong to the next frame
  void CancelAll();

 private:
  FrameWait* TakeAll();

  FrameWait* _first = nullptr;
  FrameWait** _end = &_first;
};

// The loop's state, as a wait needs it. Stands here so that beginning one takes no call: thousands begin in every
// frame.
struct LoopState {
  std::int64_t frames = 0;
  std::int64_t time = 0;  // nanoseconds
  std::array<FrameWaits, kFramePhases> waits;
  bool isShuttingDown = false;
};
inline constinit LoopState s_loop;

}  // namespace detail

// Time as the game sees it. All values are those of the current frame.
class GameTime {
 public:
  using Duration = std::chrono::nanoseconds;

  static std::int64_t FrameCount() { return detail::s_loop.frames; }
  static Duration SinceStart() { return Duration(detail::s_loop.time); }
  static Duration FrameDuration();

  // The same two in seconds, for what moves and fades. After days a float would no longer tell one frame's time from
  // the next one's.
  static double Now() { return std::chrono::duration<double>(SinceStart()).count(); }
  static float Delta() { return std::chrono::duration<float>(FrameDuration()).count(); }
  static constexpr Duration kFixedStep = std::chrono::milliseconds(20);
};

namespace detail {

// One wait in the frame loop, until a clock has gone on by so much. Lives in the waiting coroutine's frame.
class FrameWait {
 public:
  FrameWait(const std::int64_t& clock, std::int64_t length, FramePhase phase, CancellationToken token)
      : _clock(&clock), _end(clock + std::min(length, INT64_MAX - clock)), _token(std::move(token)), _phase(phase) {}
  FrameWait(const FrameWait&) = delete;

  bool await_ready() const { return false; }
  bool await_suspend(std::coroutine_handle<> coroutine) {
    AssertMainThread();
    _coroutine = coroutine;
    _cancelled = s_loop.isShuttingDown || _token.IsCancelled();
    if (!_cancelled) s_loop.waits[static_cast<std::size_t>(_phase)].Add(*this);
    return !_cancelled;
  }
  void await_resume() const {
    if (_cancelled) RaiseCancellation();
  }

 private:
  friend class FrameWaits;
  friend class PredicateWait;
  bool IsOver();
  [[noreturn]] static void RaiseCancellation();

  std::coroutine_handle<> _coroutine;
  FrameWait* _next = nullptr;
  const std::int64_t* _clock;
  std::int64_t _end;
  CancellationToken _token;
  FramePhase _phase;
  bool _hasPredicate = false;
  bool _cancelled = false;
};

inline void FrameWaits::Add(FrameWait& wait) { *std::exchange(_end, &wait._next) = &wait; }

class PredicateWait final : public FrameWait {
 public:
  PredicateWait(std::function<bool()> predicate, std::int64_t limit, CancellationToken token)
      : FrameWait(s_loop.time, limit, FramePhase::Update, std::move(token)), _predicate(std::move(predicate)) {
    _hasPredicate = true;
  }

  bool await_ready() {
    _holds = _predicate();
    return _holds || *_clock >= _end;
  }
  bool await_resume() const {
    if (_error) std::rethrow_exception(_error);
    FrameWait::await_resume();
    return _holds;
  }

  bool IsOver();  // a predicate that fails ends the wait too

 private:
  std::function<bool()> _predicate;
  std::exception_ptr _error;
  bool _holds = false;
};

}  // namespace detail

// Until the loop next reaches the phase: in this frame when it still lies ahead.
inline detail::FrameWait Yield(FramePhase phase = FramePhase::Update, CancellationToken token = {}) {
  return {detail::s_loop.frames, 0, phase, std::move(token)};
}
inline detail::FrameWait DelayFrames(int frames, CancellationToken token = {}) {
  return {detail::s_loop.frames, frames, FramePhase::Update, std::move(token)};
}
inline detail::FrameWait NextFrame(CancellationToken token = {}) { return DelayFrames(1, std::move(token)); }
inline detail::FrameWait Delay(GameTime::Duration duration, CancellationToken token = {}) {
  return {detail::s_loop.time, duration.count(), FramePhase::Update, std::move(token)};
}
inline detail::FrameWait DelaySeconds(float seconds, CancellationToken token = {}) {
  return Delay(std::chrono::round<std::chrono::microseconds>(std::chrono::duration<double>(seconds)), std::move(token));
}
// Asks at once, then once a frame. Says whether it has become so within the limit.
inline detail::PredicateWait WaitUntil(std::function<bool()> predicate, GameTime::Duration limit,
                                       CancellationToken token = {}) {
  return {std::move(predicate), limit.count(), std::move(token)};
}
inline detail::PredicateWait WaitUntil(std::function<bool()> predicate, CancellationToken token = {}) {
  return WaitUntil(std::move(predicate), GameTime::Duration::max(), std::move(token));
}

}  // namespace game
