#pragma once

#include <algorithm>
#include <chrono>
#include <cstddef>
#include <utility>

namespace game::relay {

// Allows so much a second, and saves up what isn't used to a limit.
class Allowance {
 public:
  Allowance(double perSecond, double atOnce) : _perSecond(perSecond), _atOnce(atOnce), _left(atOnce) {}

  bool Spend(std::size_t amount, std::chrono::nanoseconds now) {
    const std::chrono::duration<double> elapsed = now - std::exchange(_spent, now);
    _left = std::min(_atOnce, _left + elapsed.count() * _perSecond) - static_cast<double>(amount);
    return _left >= 0;
  }

 private:
  double _perSecond;
  double _atOnce;
  double _left;
  std::chrono::nanoseconds _spent{};
};

}  // namespace game::relay
