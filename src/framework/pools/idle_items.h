// Idle objects and prewarming, which the pools of scene objects share.
#pragma once

#include <chrono>

#include "platform/scene/ref.h"

namespace game::detail {

// The item that has been idle for longest; null when all are in use. Those that were destroyed elsewhere are dropped.
template <class Queue>
auto TakeIdle(Queue& idle) {
  typename Queue::value_type item;
  while (!item && !idle.empty()) {
    item = idle.front();
    idle.erase(idle.begin());
  }
  return item;
}

// How long a pool may fill itself before the frame goes on.
class PrewarmBudget {
 public:
  // Returns true once for each second of work: then the rest is left to the next frame.
  bool IsSpent() {
    const auto now = std::chrono::steady_clock::now();
    if (now - _start < std::chrono::seconds(1)) return false;
    _start = now;
    return true;
  }

 private:
  std::chrono::steady_clock::time_point _start = std::chrono::steady_clock::now();
};

}  // namespace game::detail
