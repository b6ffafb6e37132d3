/*
 * Carries a cancellation from a source to the callbacks registered on its tokens. Source and
 * tokens share one state object; cancelling sets its flag first and then empties its list from the
 * back. A source with parents leaves a callback with them that cancels its own state, so a
 * cancellation travels down a chain of sources within the outermost Cancel call. Adding to the
 * list and cancelling assert the main thread.
 */
#include "platform/core/cancellation.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/main_thread.h"

namespace game {
namespace {

void CancelState(const std::shared_ptr<detail::CancellationState>& state) {
  AssertMainThread();
  if (state->cancelled.exchange(true)) return;
  std::vector<std::exception_ptr> errors;
  while (!state->callbacks.empty()) {
    // Taken off the list before it runs, because the callback may end other subscriptions, which
    // erases from this same vector.
    const auto callback = std::move(state->callbacks.back().second);
    state->callbacks.pop_back();
    try {
      callback();
    } catch (...) {
      errors.push_back(std::current_exception());
    }
  }
  if (!errors.empty()) throw AggregateException(std::move(errors));
}

}  // namespace

CancellationTokenSource::CancellationTokenSource() : _state(std::make_shared<detail::CancellationState>()) {}

CancellationTokenSource::CancellationTokenSource(const CancellationToken& parent)
    : CancellationTokenSource(parent, {}) {}

CancellationTokenSource::CancellationTokenSource(const CancellationToken& parent, const CancellationToken& otherParent)
    : CancellationTokenSource() {
  const auto cancel = [state = std::weak_ptr(_state)] {
    if (const auto alive = state.lock()) CancelState(alive);
  };
  // A parent that is already cancelled calls back within Register, so the new source starts out
  // cancelled. With two such parents the second call finds the flag set and returns.
  _parents = {parent.Register(cancel), otherParent.Register(cancel)};
}

CancellationTokenSource::~CancellationTokenSource() = default;

CancellationToken CancellationTokenSource::Token() const { return CancellationToken(_state); }

bool CancellationTokenSource::IsCancelled() const { return _state->cancelled; }

void CancellationTokenSource::Cancel() {
  const auto state = _state;  // a callback may end this source
  CancelState(state);
}

void CancellationToken::ThrowIfCancelled() const {
  if (IsCancelled()) throw OperationCancelledException();
}

Subscription CancellationToken::Register(std::function<void()> callback) const {
  if (!_state) return {};
  if (_state->cancelled) {
    callback();
    return {};
  }
  AssertMainThread();
  const auto id = ++_state->lastId;
  _state->callbacks.emplace_back(id, std::move(callback));
  return Subscription([state = std::weak_ptr(_state), id] {
    if (const auto alive = state.lock())
      std::erase_if(alive->callbacks, [id](const auto& callback) { return callback.first == id; });
  });
}

}  // namespace game
