#pragma once

#include <chrono>
#include <cstdint>

namespace game {

// Runs from its making on, in real time.
class Stopwatch {
 public:
  std::int64_t ElapsedMilliseconds() const {
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - _start).count();
  }

 private:
  std::chrono::steady_clock::time_point _start = std::chrono::steady_clock::now();
};

}  // namespace game
