// Cooperative cancellation.
#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "platform/core/subscription.h"

namespace game {

class CancellationToken;

namespace detail {

struct CancellationState {
  std::atomic<bool> cancelled = false;
  int lastId = 0;
  std::vector<std::pair<int, std::function<void()>>> callbacks;
};

}  // namespace detail

// Cancels the tokens that it gives out, once.
class CancellationTokenSource final {
 public:
  CancellationTokenSource();
  // Is cancelled with its parents too: with any of them.
  explicit CancellationTokenSource(const CancellationToken& parent);
  CancellationTokenSource(const CancellationToken& parent, const CancellationToken& otherParent);
  CancellationTokenSource(CancellationTokenSource&&) noexcept = default;
  CancellationTokenSource& operator=(CancellationTokenSource&&) noexcept = default;
  ~CancellationTokenSource();

  CancellationToken Token() const;
  bool IsCancelled() const;

  // Runs what was registered on the tokens, last registered first, before it returns. A failure among them doesn't keep
  // the others from running; all are raised together at the end.
  void Cancel();

 private:
  std::shared_ptr<detail::CancellationState> _state;
  std::array<Subscription, 2> _parents;
};

// Tells a task that its result isn't needed any more. May be read on any thread. A token made by itself is never
// cancelled.
class CancellationToken {
 public:
  CancellationToken() = default;

  bool CanBeCancelled() const { return _state != nullptr; }
  bool IsCancelled() const { return _state && _state->cancelled; }
  void ThrowIfCancelled() const;

  // Calls back on cancellation for as long as the subscription lives; at once when the token is already cancelled.
  Subscription Register(std::function<void()> callback) const;

  bool operator==(const CancellationToken&) const = default;

 private:
  friend class CancellationTokenSource;
  explicit CancellationToken(std::shared_ptr<detail::CancellationState> state) : _state(std::move(state)) {}

  std::shared_ptr<detail::CancellationState> _state;
};

}  // namespace game
