#pragma once

#include <chrono>
#include <filesystem>

namespace game {

// Raises Application::LowMemory when the device runs short of memory, and again only after it has had enough meanwhile.
class MemoryWatch {
 public:
  explicit MemoryWatch(std::filesystem::path facts = "/proc/meminfo") : _facts(std::move(facts)) {}

  void Check();
  void OnFrame();  // checks every few seconds

 private:
  using Clock = std::chrono::steady_clock;

  const std::filesystem::path _facts;
  Clock::time_point _nextCheck;
  bool _isLow = false;
};

}  // namespace game
