#include "framework/controllers_tree/end_children.h"

#include <algorithm>
#include <chrono>

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestEnd = 5s;

// One in the midst of its end is left to whoever ends it.
bool IsBusy(const RunnerPtr& child) {
  using enum ControllerStatus;
  static constexpr auto kBusy = {Initializing, Starting, Executing, Stopping, Disposing};
  return std::ranges::count(kBusy, child->Status()) > 0;
}

}  // namespace

Task<> EndChildren(ChildrenPtr children, CancellationTokenSource* running) {
  running->Cancel();
  const auto latest = GameTime::RealSinceStart() + kLongestEnd;
  co_await WaitUntil([&] {
    return std::ranges::none_of(children->GetChildrenRunners(), &IsBusy) || GameTime::RealSinceStart() > latest;
  });
}

}  // namespace game
