/*
 * Drives a frame: moves the clocks on, runs the posts, then in each phase calls the listeners and
 * resumes the coroutines whose waits are over. Waits are linked through themselves and need no
 * storage here; one that isn't over is added again for the next frame. Shutdown takes the same
 * lists but ends each wait as cancelled, then does so with the open completion sources.
 */
#include "platform/tasks/frame_loop.h"

#include <deque>
#include <vector>

#include "platform/core/call_safely.h"
#include "platform/core/errors.h"
#include "platform/core/posts.h"
#include "platform/tasks/completion_source.h"

namespace game {
namespace {

using detail::s_loop;

struct Listener {
  int id;
  std::function<void()> call;
  bool hasEnded = false;
};
using Listeners = std::deque<Listener>;  // stay where they are when a listener adds another

auto& s_listeners = *new std::array<Listeners, kFramePhases>;  // never destroyed: some end with the program itself
int s_lastListener = 0;

GameTime::Duration s_frameDuration{};

// What they held goes last: it may have listeners of its own.
void DropEnded(Listeners& listeners) {
  std::vector<std::function<void()>> ended;
  for (auto& listener : listeners)
    if (listener.hasEnded) ended.push_back(std::move(listener.call));
  std::erase_if(listeners, [](const Listener& listener) { return listener.hasEnded; });
}

void Call(Listeners& listeners) {
  // Goes by index and asks for the size each time: a listener added during the pass is still
  // called in it.
  for (std::size_t i = 0; i < listeners.size(); ++i)
    if (!listeners[i].hasEnded) CallSafely(listeners[i].call);
  DropEnded(listeners);
}

}  // namespace

void FrameLoop::RunFrame(std::chrono::nanoseconds elapsed) {
  AssertMainThread();
  s_frameDuration = elapsed;
  ++s_loop.frames;
  s_loop.time += elapsed.count();
  detail::RunPosts();
  for (std::size_t phase = 0; phase < kFramePhases; ++phase) {
    Call(s_listeners[phase]);
    s_loop.waits[phase].EndThoseOver();
  }
}

Subscription FrameLoop::AddListener(FramePhase phase, std::function<void()> listener) {
  auto& listeners = s_listeners[static_cast<std::size_t>(phase)];
  const auto id = ++s_lastListener;
  listeners.push_back({id, std::move(listener)});
  // Only marks the listener, which may be the one running now; DropEnded erases it after the pass.
  return Subscription([&listeners, id] {
    for (auto& listener : listeners)
      if (listener.id == id) listener.hasEnded = true;
  });
}

void FrameLoop::Shutdown() {
  s_loop.isShuttingDown = true;
  detail::RunPosts();
  for (auto& waits : s_loop.waits) waits.CancelAll();
  detail::OpenSource::CancelAll();
  detail::RunPosts();  // what let go of its sources meanwhile
  for (auto& listeners : s_listeners) DropEnded(listeners);
  s_loop.isShuttingDown = false;
}

GameTime::Duration GameTime::FrameDuration() { return s_frameDuration; }

namespace detail {

void FrameWaits::EndThoseOver() {
  for (auto* next = TakeAll(); next;) {
    auto& wait = *next;
    // Read before the resume, which may destroy the wait with its coroutine's frame. Cleared
    // because Add makes the wait the last of the new list.
    next = std::exchange(wait._next, nullptr);
    wait._cancelled = wait._token.IsCancelled();
    if (wait._cancelled || wait.IsOver())
      Resume(wait._coroutine);
    else
      Add(wait);
  }
}

void FrameWaits::CancelAll() {
  for (auto* next = TakeAll(); next;) {
    auto& wait = *next;
    next = wait._next;
    wait._cancelled = true;
    Resume(wait._coroutine);
  }
}

FrameWait* FrameWaits::TakeAll() {
  _end = &_first;
  return std::exchange(_first, nullptr);
}

// NextFrame begun in frame 7 has _end 8 and is over once the frame count is 8; Yield has _end 7
// and is over when its phase is next reached.
bool FrameWait::IsOver() { return _hasPredicate ? static_cast<PredicateWait*>(this)->IsOver() : *_clock >= _end; }

void FrameWait::RaiseCancellation() { throw OperationCancelledException(); }

bool PredicateWait::IsOver() {
  try {
    return await_ready();
  } catch (...) {
    // Kept for await_resume, which rethrows it in the waiting coroutine rather than here in the
    // loop.
    _error = std::current_exception();
    return true;
  }
}

}  // namespace detail
}  // namespace game
