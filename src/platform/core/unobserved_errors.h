#pragma once

#include <exception>
#include <functional>

namespace game {

// Where failures go that no caller can catch: of tasks that aren't awaited, of posts, of frame listeners.
class UnobservedErrors {
 public:
  using Handler = std::function<void(const std::exception_ptr&)>;
  static Handler SetHandler(Handler handler);  // returns the earlier one
  static void Report(const std::exception_ptr& error) noexcept;
};

}  // namespace game
