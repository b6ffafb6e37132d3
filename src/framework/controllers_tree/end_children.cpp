#include "framework/controllers_tree/end_children.h"

#include <algorithm>
#include <chrono>

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestEnd = 5s;

bool IsAtWork(const RunnerPtr& child) {
  const auto status = child->Status();
  return status == ControllerStatus::Starting || status == ControllerStatus::Executing;
}

}  // namespace

Task<> EndChildren(ChildrenPtr children, CancellationTokenSource* running) {
  running->Cancel();
  const auto latest = GameTime::RealSinceStart() + kLongestEnd;
  co_await WaitUntil([&] {
    return std::ranges::none_of(children->GetChildrenRunners(), &IsAtWork) || GameTime::RealSinceStart() > latest;
  });
}

}  // namespace game
