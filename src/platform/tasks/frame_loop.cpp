#include "platform/tasks/frame_loop.h"

#include <algorithm>
#include <array>
#include <deque>
#include <exception>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/main_thread.h"
#include "platform/core/posts.h"
#include "platform/tasks/completion_source.h"

namespace game {

namespace detail {

class FrameWaits {
 public:
  void Add(FrameWait& wait) { _waits.push_back(&wait); }
  bool IsEmpty() const { return _waits.empty(); }

  // Ends those that are over. Waits that begin meanwhile belong to the next frame.
  void End() {
    std::swap(_waits, _now);
    for (auto* const wait : _now) {
      wait->_cancelled = wait->_token.IsCancelled();
      if (wait->_cancelled || wait->IsOver())
        Resume(wait->_coroutine);
      else
        _waits.push_back(wait);
    }
    _now.clear();
  }

  void CancelAll() {
    for (auto* const wait : std::exchange(_waits, {})) {
      wait->_cancelled = true;
      Resume(wait->_coroutine);
    }
  }

 private:
  std::vector<FrameWait*> _waits;
  std::vector<FrameWait*> _now;
};

}  // namespace detail

namespace {

struct Listener {
  int id;
  std::function<void()> call;
  bool hasEnded = false;
};

struct Phase {
  detail::FrameWaits waits;
  std::deque<Listener> listeners;  // stay where they are when a listener adds another
};

struct Loop {
  std::array<Phase, 4> phases;
  int lastListener = 0;
  bool isOver = false;

  std::int64_t frameCount = 0;
  GameTime::Duration sinceStart{};
  GameTime::Duration realSinceStart{};
  GameTime::Duration frameDuration{};
  GameTime::Duration realFrameDuration{};
  double scale = 1;

  Phase& At(FramePhase phase) { return phases[static_cast<std::size_t>(phase)]; }
};

Loop s_loop;

// What they held goes last: it may have listeners of its own.
void DropEndedListeners(Phase& phase) {
  std::vector<std::function<void()>> ended;
  for (auto& listener : phase.listeners)
    if (listener.hasEnded) ended.push_back(std::move(listener.call));
  std::erase_if(phase.listeners, [](const Listener& listener) { return listener.hasEnded; });
}

void CallListeners(Phase& phase) {
  for (std::size_t i = 0; i < phase.listeners.size(); ++i) {
    if (phase.listeners[i].hasEnded) continue;
    try {
      phase.listeners[i].call();
    } catch (...) {
      UnobservedErrors::Report(std::current_exception());
    }
  }
  DropEndedListeners(phase);
}

}  // namespace

void FrameLoop::RunFrame(std::chrono::nanoseconds elapsed) {
  AssertMainThread();
  ++s_loop.frameCount;
  s_loop.realFrameDuration = elapsed;
  s_loop.realSinceStart += elapsed;
  s_loop.frameDuration = std::chrono::duration_cast<GameTime::Duration>(elapsed * s_loop.scale);
  s_loop.sinceStart += s_loop.frameDuration;
  detail::RunPosts();
  for (auto& phase : s_loop.phases) {
    CallListeners(phase);
    phase.waits.End();
  }
}

Subscription FrameLoop::AddListener(FramePhase phase, std::function<void()> listener) {
  const auto id = ++s_loop.lastListener;
  s_loop.At(phase).listeners.push_back({id, std::move(listener)});
  return Subscription([phase, id] {
    for (auto& listener : s_loop.At(phase).listeners)
      if (listener.id == id) listener.hasEnded = true;
  });
}

void FrameLoop::Shutdown() {
  s_loop.isOver = true;
  detail::RunPosts();
  for (auto& phase : s_loop.phases) phase.waits.CancelAll();
  detail::OpenSource::CancelAll();
  detail::RunPosts();  // what let go of its sources meanwhile
  for (auto& phase : s_loop.phases) DropEndedListeners(phase);
  s_loop.isOver = false;
}

std::int64_t GameTime::FrameCount() { return s_loop.frameCount; }
GameTime::Duration GameTime::SinceStart() { return s_loop.sinceStart; }
GameTime::Duration GameTime::RealSinceStart() { return s_loop.realSinceStart; }
GameTime::Duration GameTime::FrameDuration() { return s_loop.frameDuration; }
GameTime::Duration GameTime::RealFrameDuration() { return s_loop.realFrameDuration; }
double GameTime::Scale() { return s_loop.scale; }
void GameTime::SetScale(double scale) { s_loop.scale = std::max(scale, 0.0); }

namespace detail {

bool FrameWait::await_suspend(std::coroutine_handle<> coroutine) {
  AssertMainThread();
  _coroutine = coroutine;
  _cancelled = s_loop.isOver || _token.IsCancelled();
  if (_cancelled) return false;
  s_loop.At(_phase).waits.Add(*this);
  return true;
}

void FrameWait::await_resume() const {
  if (_cancelled) throw OperationCancelledException();
}

bool PredicateWait::IsOver() {
  try {
    return _predicate();
  } catch (...) {
    _error = std::current_exception();
    return true;
  }
}

}  // namespace detail
}  // namespace game
