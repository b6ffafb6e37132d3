/*
 * Reads the total and the available memory from a text file and raises an event when less than a
 * twentieth is left. OnFrame limits how often Check runs.
 */
#include "platform/device/memory_watch.h"

#include <fstream>
#include <string>

#include "platform/device/application.h"

namespace game {

void MemoryWatch::Check() {
  constexpr double kLow = 0.05;
  constexpr double kEnough = 0.1;
  std::ifstream file(_facts);
  double total = 0;
  double available = 0;
  std::string unit;
  // Each turn takes a line's first word, and getline then drops the rest of it.
  for (std::string key; file >> key && available == 0; std::getline(file, unit)) {
    if (key == "MemTotal:") file >> total;
    if (key == "MemAvailable:") file >> available;
  }
  if (total == 0 || available == 0) return;  // unknown on this system
  // Between 5 and 10 percent the flag keeps its value, so memory that hovers around one limit
  // doesn't raise the event again and again.
  if (available > total * kEnough) _isLow = false;
  if (available < total * kLow && !std::exchange(_isLow, true)) Application::LowMemory().Raise();
}

void MemoryWatch::OnFrame() {
  constexpr std::chrono::seconds kPeriod{5};
  const auto now = Clock::now();
  if (now < _nextCheck) return;
  _nextCheck = now + kPeriod;
  Check();
}

}  // namespace game
