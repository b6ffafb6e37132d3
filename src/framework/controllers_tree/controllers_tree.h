// The root of a tree of controllers, and how runners are walked through their phases.
#pragma once

#include <memory>
#include <utility>

#include "framework/controllers_tree/controller_runner.h"

namespace game {

// Gives every controller a plain runner.
class DefaultControllerSettings final : public Implements<IControllerSettings> {
 public:
  RunnerPtr GetRunner(RunnerPtr parent, const ControllerType& type, const ControllerFactory& factory) override;
};

// The plain runner with its children handle and resources: the innermost link of any chain. The children's runners come
// from the same settings.
RunnerPtr MakeControllerRunner(const RunnerPtr& parent, const ControllerType& type,
                               std::shared_ptr<AnyController> controller,
                               std::shared_ptr<IControllerSettings> settings);

// Calls the factory; a factory that gives nothing is an error that names the controller.
std::shared_ptr<AnyController> MakeController(const ControllerType& type, const ControllerFactory& factory);

// Stands at the top of a tree and passes every phase on to the initial controller, whose children hang right below.
template <class TPayload, class TResult>
class RootController final : public Implements<IControllerWithPayloadAndReturn<TPayload, TResult>> {
 public:
  using Initial = IControllerWithPayloadAndReturn<TPayload, TResult>;
  explicit RootController(std::shared_ptr<Initial> controllerToRun) : _controllerToRun(std::move(controllerToRun)) {}

  Task<> OnInitialize(ResourcesPtr resources, CancellationToken token) override {
    return _controllerToRun->OnInitialize(std::move(resources), std::move(token));
  }
  Task<> OnStart(TPayload payload, ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override {
    return _controllerToRun->OnStart(std::move(payload), std::move(resources), std::move(children), std::move(token));
  }
  Task<TResult> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override {
    return _controllerToRun->Execute(std::move(resources), std::move(children), std::move(token));
  }
  Task<> OnStop(CancellationToken token) override { return _controllerToRun->OnStop(std::move(token)); }
  Task<> OnDispose(CancellationToken token) override { return _controllerToRun->OnDispose(std::move(token)); }

 private:
  std::shared_ptr<Initial> _controllerToRun;
};

class ControllersTreeBootstrap {
 public:
  // The root runner of a new tree, not yet initialised. Its caller runs, stops and disposes it.
  template <class TPayload, class TResult>
  static TypedRunner<TPayload, TResult> Create(
      std::shared_ptr<IControllerWithPayloadAndReturn<TPayload, TResult>> initialController,
      std::shared_ptr<IControllerSettings> controllerSettings = nullptr) {
    if (!controllerSettings) controllerSettings = New<DefaultControllerSettings>();
    using Root = RootController<TPayload, TResult>;
    return New<ControllerChildren>(nullptr, std::move(controllerSettings))->template Create<Root>([initialController] {
      return New<Root>(initialController);
    });
  }
};

// Initialises, starts and executes; the controller then stays as it is, with its children.
template <class TPayload, class TResult>
Task<TResult> Run(TypedRunner<TPayload, TResult> controllerRunner, std::type_identity_t<TPayload> payload,
                  CancellationToken token) {
  co_await controllerRunner->Initialize(token);
  co_await controllerRunner.Start(std::move(payload), token);
  co_return co_await controllerRunner.Execute(token);
}

// A controller may have its result while a popup or another screen still runs on top of it. That has to end before the
// controller is stopped, since none can be stopped while it executes. `running` is the source of the token with which
// the controller runs.
Task<> EndBusyChildren(RunnerPtr controllerRunner, CancellationTokenSource* running);

// Stops, or stops and disposes, a runner of whatever status as far as that status calls for it.
Task<> TryRunThroughLifecycleToStop(RunnerPtr controllerRunner, CancellationToken token);
Task<> TryRunThroughLifecycleToDispose(RunnerPtr controllerRunner, CancellationToken token);

// Runs a controller from its beginning to its end. However that comes, the controller is stopped and disposed then.
template <class TPayload, class TResult>
Task<TResult> RunToDispose(TypedRunner<TPayload, TResult> controllerRunner, std::type_identity_t<TPayload> payload,
                           CancellationToken token) {
  const auto run = Run(controllerRunner, std::move(payload), token);
  co_await run.Ended();
  co_await TryRunThroughLifecycleToDispose(controllerRunner, token);
  co_return co_await run;
}

}  // namespace game
