// Subscriptions, which last as long as their holder wants them to.
#pragma once

#include <functional>
#include <utility>

namespace game {

// Ends a registration, such as a handler's on an event, when it is destroyed.
class [[nodiscard]] Subscription {
 public:
  Subscription() = default;
  explicit Subscription(std::function<void()> end) : _end(std::move(end)) {}
  Subscription(Subscription&& other) noexcept : _end(std::exchange(other._end, nullptr)) {}
  Subscription& operator=(Subscription&& other) noexcept {
    End();
    _end = std::exchange(other._end, nullptr);
    return *this;
  }
  ~Subscription() { End(); }

  void End() {
    if (auto end = std::exchange(_end, nullptr)) end();
  }

 private:
  std::function<void()> _end;
};

}  // namespace game
