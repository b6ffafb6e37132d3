// Decorators around the plain runner of every controller.
#pragma once

#include <any>
#include <memory>
#include <string_view>
#include <vector>

#include "framework/controllers_tree/controller_runner.h"
#include "platform/core/container.h"
#include "platform/logging/logger.h"

namespace game {

// Passes everything on; each decorator changes the phases that it is about.
class ControllerRunnerDecorator : public Implements<IControllerRunner> {
 public:
  ControllerStatus Status() const override { return _decorator->Status(); }
  const std::string& PathInTree() const override { return _decorator->PathInTree(); }
  const ControllerType& ControllerTypes() const override { return _decorator->ControllerTypes(); }
  ChildrenPtr GetControllerChildren() const override { return _decorator->GetControllerChildren(); }

  Task<> Initialize(CancellationToken token) override { return _decorator->Initialize(std::move(token)); }
  Task<> Start(std::any payload, CancellationToken token) override {
    return _decorator->Start(std::move(payload), std::move(token));
  }
  Task<std::any> Execute(CancellationToken token) override { return _decorator->Execute(std::move(token)); }
  Task<> Stop(CancellationToken token) override { return _decorator->Stop(std::move(token)); }
  Task<> Dispose(CancellationToken token) override { return _decorator->Dispose(std::move(token)); }
  Task<> AwaitControllerStatus(ControllerStatus status, CancellationToken token) override {
    return _decorator->AwaitControllerStatus(status, std::move(token));
  }

 protected:
  explicit ControllerRunnerDecorator(RunnerPtr decorator) : _decorator(std::move(decorator)) {}

 private:
  RunnerPtr _decorator;
};

// Writes a line before and after each phase. A failure is reported once, where it arose, and goes on unchanged; a phase
// that was cancelled is only a warning.
class LoggerControllerRunner final : public ControllerRunnerDecorator {
 public:
  LoggerControllerRunner(Logger logger, RunnerPtr decorator)
      : ControllerRunnerDecorator(std::move(decorator)), _logger(std::move(logger)) {}

  Task<> Initialize(CancellationToken token) override;
  Task<> Start(std::any payload, CancellationToken token) override;
  Task<std::any> Execute(CancellationToken token) override;
  Task<> Stop(CancellationToken token) override;
  Task<> Dispose(CancellationToken token) override;

 private:
  void LogStart(std::string_view phase) const;
  template <class T>
  Task<T> LogEnd(std::string_view phase, Task<T> running);
  void LogFailure(std::string_view phase, const std::exception_ptr& error) const;

  Logger _logger;
};

// Asks an IOnDemandController at its start whether it has anything to do. If not, its start, execution and stop are
// left out, and the default result stands for its own.
class OnDemandControllerRunner final : public ControllerRunnerDecorator {
 public:
  OnDemandControllerRunner(const std::shared_ptr<AnyController>& controller, RunnerPtr decorator)
      : ControllerRunnerDecorator(std::move(decorator)), _controller(controller) {}

  Task<> Start(std::any payload, CancellationToken token) override;
  Task<std::any> Execute(CancellationToken token) override;
  Task<> Stop(CancellationToken token) override;

 private:
  std::weak_ptr<AnyController> _controller;  // the plain runner lets go of it when it is disposed
  bool _skipController = false;
  std::any _defaultValueForResult;
};

// Runs every registered ISubController of the controller beside it, a little ahead in each phase. While they execute,
// the first to give something other than the default result decides the result, and the others are cancelled. Failures
// of sub-controllers don't reach the controller. With or without them, the token of an execution is cancelled when it
// has ended, and with it whatever the controller has left running.
class ExtensionPointsControllerRunner final : public ControllerRunnerDecorator {
 public:
  ExtensionPointsControllerRunner(std::shared_ptr<Resolver> objectResolver, RunnerPtr decorator)
      : ControllerRunnerDecorator(std::move(decorator)), _objectResolver(std::move(objectResolver)) {}

  Task<> Initialize(CancellationToken token) override;
  Task<> Start(std::any payload, CancellationToken token) override;
  Task<std::any> Execute(CancellationToken token) override;
  Task<> Stop(CancellationToken token) override;
  Task<> Dispose(CancellationToken token) override;

 private:
  void CreateSubControllers();

  std::shared_ptr<Resolver> _objectResolver;
  std::vector<RunnerPtr> _subControllerRunners;
};

// Asked of a state's runner: whether the state wants the dimming background though its class doesn't say so.
class IEnableBackgroundView : public virtual Object {
 public:
  virtual bool BackgroundEnabled() const = 0;
};

class ControllerRunnerDynamicBackgroundViewSupport final : public ControllerRunnerDecorator,
                                                           public Implements<IEnableBackgroundView> {
 public:
  explicit ControllerRunnerDynamicBackgroundViewSupport(const RunnerPtr& decorator)
      : ControllerRunnerDecorator(decorator), _inner(dynamic_cast<IEnableBackgroundView*>(decorator.get())) {}

  bool BackgroundEnabled() const override { return _inner && _inner->BackgroundEnabled(); }

 private:
  IEnableBackgroundView* _inner;  // the runner within, when it knows
};

// Registered as a function, it adds a link to every chain, outside the extension points.
using DecorateRunner = std::function<RunnerPtr(Resolver& services, RunnerPtr runner)>;

// Gives every controller of a tree the whole chain.
class CustomControllerSettings final : public Implements<IControllerSettings> {
 public:
  explicit CustomControllerSettings(std::shared_ptr<Resolver> resolver);
  RunnerPtr GetRunner(RunnerPtr parent, const ControllerType& type, const ControllerFactory& factory) override;

 private:
  std::shared_ptr<Resolver> _resolver;
  Logger _logger;
};

}  // namespace game
