/*
 * Takes one controller through its phases and ends its children with it. Each phase calls Enter to
 * check and set the status, awaits the controller while collecting exceptions in _exceptions, then
 * calls Leave to settle the status and wrap what was collected. Stop and Dispose go through the
 * children first, so a child's failure also fails its parent's phase. ControllerChildren keeps the
 * list of child runners that these two walk through.
 */
#include "framework/controllers_tree/controller_runner.h"

#include <algorithm>
#include <utility>

#include "platform/core/format.h"
#include "platform/tasks/combine.h"

namespace game {
namespace {

using enum ControllerStatus;

void RaiseIfAny(const std::exception_ptr& error) {
  if (error) std::rethrow_exception(error);
}

}  // namespace

// The new runner is recorded only once GetRunner has returned, so a factory that throws leaves no
// child behind. Disposed runners stay in the list until the next call here.
RunnerPtr ControllerChildren::Create(const ControllerType& type, ControllerFactory factory) {
  if (!factory) throw ControllerException("Factory of " + type.controller.FullName() + " is null");
  std::erase_if(_childRunners, [](const RunnerPtr& child) { return child->Status() == Disposed; });
  auto runner = _controllerSettings->GetRunner(_parentRunner.lock(), type, factory);
  _childRunners.push_back(runner);
  return runner;
}

// The path can use _controller because members are initialised in the order of their declaration.
// Under the parent "/A" a controller B gets "/A/B"; with an empty parent path it gets "/B".
ControllerRunner::ControllerRunner(const std::string& parentPathInTree, const ControllerType& type,
                                   std::shared_ptr<AnyController> controller, const MakeChildren& controllerChildren,
                                   ResourcesPtr controllerResources)
    : _type(type),
      _controller(std::move(controller)),
      _controllerChildren(controllerChildren(SharedOf<IControllerRunner>(this))),
      _controllerResources(std::move(controllerResources)),
      _pathInTree(parentPathInTree + "/" + ClassNameOf(_controller->Controller())) {}

Task<> ControllerRunner::Initialize(CancellationToken token) {
  // Enter stands outside the try: a phase out of order throws without changing the status or
  // _exceptions.
  Enter(Initializing, {Created});
  try {
    co_await _controller->Controller().OnInitialize(_controllerResources, token);
  } catch (...) {
    _exceptions.push_back(std::current_exception());
  }
  RaiseIfAny(Leave(Initialized, FailedAtInitialize));
}

Task<> ControllerRunner::Start(std::any payload, CancellationToken token) {
  Enter(Starting, {Initialized});
  try {
    co_await _controller->OnStart(std::move(payload), _controllerResources, _controllerChildren, token);
  } catch (...) {
    _exceptions.push_back(std::current_exception());
  }
  RaiseIfAny(Leave(Started, FailedAtStart));
}

Task<std::any> ControllerRunner::Execute(CancellationToken token) {
  Enter(Executing, {Started});
  std::any result;
  try {
    result = co_await _controller->Execute(_controllerResources, _controllerChildren, token);
  } catch (...) {
    _exceptions.push_back(std::current_exception());
  }
  RaiseIfAny(Leave(Executed, FailedAtExecution));
  co_return result;
}

Task<> ControllerRunner::Stop(CancellationToken token) {
  // A controller can't be stopped while it executes, and one whose start failed goes straight to
  // Dispose.
  Enter(Stopping, {Started, FailedAtExecution, Executed});
  co_await StopChildren(token);
  try {
    co_await _controller->Controller().OnStop(token);
  } catch (...) {
    _exceptions.push_back(std::current_exception());
  }
  const auto error = Leave(Stopped, FailedAtStop);
  _stoppedStatusCallback.TrySetResult();  // also after a failure: a parent may be waiting for this child
  RaiseIfAny(error);
}

Task<> ControllerRunner::Dispose(CancellationToken token) {
  Enter(Disposing, {Initialized, FailedAtStart, Started, FailedAtExecution, Executed, FailedAtStop, Stopped});
  // Dispose may come without a Stop, for example after FailedAtStart, when OnStart may already
  // have started children.
  co_await StopChildren(token);
  co_await DisposeChildren(token);
  try {
    co_await _controller->Controller().OnDispose(token);
  } catch (...) {
    _exceptions.push_back(std::current_exception());
  }
  try {
    _controllerResources->Dispose();
  } catch (...) {
    _exceptions.push_back(std::current_exception());
  }
  // A failed disposal ends in Disposed too, which no phase accepts as its beginning, so it can't
  // be repeated. Leave names the controller in its message and must come before the reset.
  const auto error = Leave(Disposed, Disposed);
  _controller = nullptr;  // the parent keeps this runner for a while, but not what it ran
  _disposedStatusCallback.TrySetResult();
  RaiseIfAny(error);
}

// The token isn't used: the wait ends only with the phase. A runner disposed without a Stop never
// completes the wait for Stopped.
Task<> ControllerRunner::AwaitControllerStatus(ControllerStatus status, CancellationToken) {
  switch (status) {
    case Stopped: return _stoppedStatusCallback.Task();
    case Disposed: return _disposedStatusCallback.Task();
    default:
      throw NotSupportedException(
          Format("{0} is not supported. Need to add this support. I didn't implement it for now to not make more "
                 "overhead for every controller run",
                 status));
  }
}

void ControllerRunner::Enter(ControllerStatus next, std::initializer_list<ControllerStatus> allowed) {
  if (std::ranges::find(allowed, _status) == allowed.end()) {
    std::string names;
    for (const auto status : allowed) names += (names.empty() ? "" : ", ") + ToString(status);
    throw ControllerException(
        Format("{0} lifecycle violation. You should be at one of the next statuses {1}. Current is {2}",
               _pathInTree.substr(_pathInTree.rfind('/') + 1), names, _status));
  }
  _status = next;
}

// Ends the phase, and gives the error to raise when something in it failed.
std::exception_ptr ControllerRunner::Leave(ControllerStatus succeeded, ControllerStatus failed) {
  const auto phase = std::exchange(_status, _exceptions.empty() ? succeeded : failed);
  if (_exceptions.empty()) return nullptr;
  // Emptied here, so that a failure in Execute isn't reported again by the Stop that follows.
  auto exceptions = std::exchange(_exceptions, {});
  const auto inner =
      exceptions.size() == 1 ? exceptions.front() : std::make_exception_ptr(AggregateException(std::move(exceptions)));
  return std::make_exception_ptr(ControllerException(
      Format("Exception in controller {0} during state {1}", FullClassNameOf(_controller->Controller()), phase),
      inner));
}

Task<> ControllerRunner::StopChildren(CancellationToken token) {
  // The range also holds Executing: such a child refuses Stop, and its exception is noted as a
  // failure of this phase. A child in Stopping is already being stopped by another caller and
  // would refuse a second Stop, so it is only waited for.
  co_await ForChildren(Started, Executed, [token](IControllerRunner& child) { return child.Stop(token); });
  co_await ForChildren(Stopping, Stopping,
                       [token](IControllerRunner& child) { return child.AwaitControllerStatus(Stopped, token); });
}

Task<> ControllerRunner::DisposeChildren(CancellationToken token) {
  co_await ForChildren(Initialized, Stopped, [token](IControllerRunner& child) { return child.Dispose(token); });
  co_await ForChildren(Disposing, Disposing,
                       [token](IControllerRunner& child) { return child.AwaitControllerStatus(Disposed, token); });
}

// Starts the operation on every child whose status lies in the range, then waits for all of them and notes each
// failure.
Task<> ControllerRunner::ForChildren(ControllerStatus first, ControllerStatus last,
                                     std::function<Task<>(IControllerRunner&)> operation) {
  std::vector<RunnerPtr> selected;
  // GetChildrenRunners gives a copy, so moving out of it leaves the real list whole, and children
  // created meanwhile don't disturb this pass.
  for (auto& child : _controllerChildren->GetChildrenRunners())
    if (child->Status() >= first && child->Status() <= last) selected.push_back(std::move(child));

  const auto operations = StartAll(selected, [&](const RunnerPtr& child) { return operation(*child); });
  for (const auto& running : operations) {
    // Ended waits without throwing, so one failed child doesn't cut short the wait for the others.
    co_await running.Ended();
    if (auto error = running.Error()) _exceptions.push_back(std::move(error));
  }
}

}  // namespace game
