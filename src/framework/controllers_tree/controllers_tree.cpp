/*
 * Builds the plain runner of a controller and brings runners to their end from whatever status
 * they have. GetRunner calls the factory at once, wraps the controller and hands the same settings
 * on to its children. The functions for the end first give busy children a limited time to finish,
 * then stop and dispose as far as the status allows.
 */
#include "framework/controllers_tree/controllers_tree.h"

#include <algorithm>
#include <chrono>

#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestEnd = 5s;  // a child that ignores its cancellation is left behind then

// Both ends count, in the order of the enum: Started to Executed also covers Executing and
// FailedAtExecution.
bool IsBetween(const RunnerPtr& runner, ControllerStatus first, ControllerStatus last) {
  return runner->Status() >= first && runner->Status() <= last;
}

// Looks through the whole tree below the runner for a phase in progress, but not at the runner
// itself.
bool HasBusyChild(const IControllerRunner& runner) {
  using enum ControllerStatus;
  static constexpr ControllerStatus kBusy[] = {Initializing, Starting, Executing, Stopping, Disposing};
  return std::ranges::any_of(runner.GetControllerChildren()->GetChildrenRunners(), [](const RunnerPtr& child) {
    return std::ranges::find(kBusy, child->Status()) != std::end(kBusy) || HasBusyChild(*child);
  });
}

bool HasExecutingChild(const RunnerPtr& runner) {
  return std::ranges::any_of(runner->GetControllerChildren()->GetChildrenRunners(),
                             [](const RunnerPtr& child) { return child->Status() == ControllerStatus::Executing; });
}

// What runs on top was cancelled with it, and can't be stopped before it has taken its windows away.
Task<> AwaitCancelledChildren(RunnerPtr runner) {
  co_await WaitUntil([&] { return !HasExecutingChild(runner); }, kLongestEnd);
}

}  // namespace

RunnerPtr DefaultControllerSettings::GetRunner(RunnerPtr parent, const ControllerType& type,
                                               const ControllerFactory& factory) {
  return MakeControllerRunner(parent, type, MakeController(type, factory), SharedOf<IControllerSettings>(this));
}

std::shared_ptr<AnyController> MakeController(const ControllerType& type, const ControllerFactory& factory) {
  auto controller = factory();
  if (!controller) throw ControllerException(type.controller.FullName() + " factory invoking returned null");
  return controller;
}

RunnerPtr MakeControllerRunner(const RunnerPtr& parent, const ControllerType& type,
                               std::shared_ptr<AnyController> controller,
                               std::shared_ptr<IControllerSettings> settings) {
  // The lambda may move settings out because the constructor of ControllerRunner calls it just
  // once, before New returns.
  return New<ControllerRunner>(
      parent ? parent->PathInTree() : "", type, std::move(controller),
      [&](const RunnerPtr& runner) { return New<ControllerChildren>(runner, std::move(settings)); },
      New<ControllerResources>());
}

Task<> EndBusyChildren(RunnerPtr controllerRunner, CancellationTokenSource* running) {
  // With nothing busy the source isn't cancelled, and `running` isn't touched.
  if (!HasBusyChild(*controllerRunner)) co_return;
  running->Cancel();
  co_await WaitUntil([&] { return !HasBusyChild(*controllerRunner); }, kLongestEnd);
}

Task<> TryRunThroughLifecycleToStop(RunnerPtr controllerRunner, CancellationToken token) {
  if (IsBetween(controllerRunner, ControllerStatus::Started, ControllerStatus::Executed))
    co_await controllerRunner->Stop(token);
}

Task<> TryRunThroughLifecycleToDispose(RunnerPtr controllerRunner, CancellationToken token) {
  if (token.IsCancelled() && HasExecutingChild(controllerRunner)) {
    co_await AwaitCancelledChildren(controllerRunner);
    // Read anew, since the parent may have begun to stop this runner during the wait.
    if (controllerRunner->Status() == ControllerStatus::Stopping)
      co_return;  // Its parent came first, and disposes of it.
  }
  const auto stop = TryRunThroughLifecycleToStop(controllerRunner, token);
  // Ended doesn't throw, so a failed stop still lets the disposal run: FailedAtStop lies within
  // its range. The last line then raises the error of the stop, unless Dispose has thrown its own
  // before.
  co_await stop.Ended();
  // Also when it can't be stopped: otherwise its window would stay.
  if (controllerRunner->Status() != ControllerStatus::Executing &&
      IsBetween(controllerRunner, ControllerStatus::Initialized, ControllerStatus::Stopped))
    co_await controllerRunner->Dispose(token);
  co_await stop;
}

}  // namespace game
