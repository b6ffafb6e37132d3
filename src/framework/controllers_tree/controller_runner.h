// Runners, which drive controllers through their phases and form a tree.
#pragma once

#include <any>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "framework/controllers_tree/any_controller.h"
#include "framework/controllers_tree/controller.h"
#include "framework/controllers_tree/disposables.h"
#include "platform/tasks/completion_source.h"

namespace game {

// Drives one controller once: Initialize, Start, Execute, Stop, Dispose. A phase out of order is refused; a failed one
// ends in a ControllerException that holds its failures. Payload and result go through untyped, so that every runner of
// the chain around a controller is one class; TypedRunner gives callers the types back.
class IControllerRunner : public virtual Object {
 public:
  virtual ControllerStatus Status() const = 0;
  virtual const std::string& PathInTree() const = 0;
  virtual const ControllerType& ControllerTypes() const = 0;
  virtual ChildrenPtr GetControllerChildren() const = 0;

  virtual Task<> Initialize(CancellationToken token) = 0;
  virtual Task<> Start(std::any payload, CancellationToken token) = 0;
  virtual Task<std::any> Execute(CancellationToken token) = 0;
  virtual Task<> Stop(CancellationToken token) = 0;
  virtual Task<> Dispose(CancellationToken token) = 0;

  // Until the controller has been stopped or disposed, successfully or not. Other statuses aren't supported.
  virtual Task<> AwaitControllerStatus(ControllerStatus status, CancellationToken token) = 0;
};
using RunnerPtr = std::shared_ptr<IControllerRunner>;

template <class TPayload, class TResult>
class TypedRunner {
 public:
  explicit TypedRunner(RunnerPtr runner) : _runner(std::move(runner)) {}

  Task<> Start(TPayload payload, CancellationToken token) const {
    return _runner->Start(std::move(payload), std::move(token));
  }
  Task<TResult> Execute(CancellationToken token) const { return Typed(_runner->Execute(std::move(token))); }

  operator const RunnerPtr&() const { return _runner; }  // NOLINT: it is one
  IControllerRunner* operator->() const { return _runner.get(); }

 private:
  static Task<TResult> Typed(Task<std::any> result) { co_return std::any_cast<TResult>(co_await std::move(result)); }

  RunnerPtr _runner;
};

template <class TController>
using RunnerOf = TypedRunner<typename TController::Payload, typename TController::Result>;

// Decides which chain of runners a new controller gets.
class IControllerSettings : public virtual Object {
 public:
  // `parent` is null for the root of a tree.
  virtual RunnerPtr GetRunner(RunnerPtr parent, const ControllerType& type, const ControllerFactory& factory) = 0;
};

// Through this a controller makes its children. It runs them itself; its runner takes them along when it ends.
class IControllerChildren : public virtual Object {
 public:
  template <class TController>
  RunnerOf<TController> Create(std::function<std::shared_ptr<TController>()> factory) {
    return RunnerOf<TController>(Create(ControllerType::Of<TController>(), EraseFactory(std::move(factory))));
  }

  virtual RunnerPtr Create(const ControllerType& type, ControllerFactory factory) = 0;
  virtual std::vector<RunnerPtr> GetChildrenRunners() const = 0;  // in the order of their creation
};

class ControllerChildren final : public Implements<IControllerChildren> {
 public:
  ControllerChildren(const RunnerPtr& parentRunner, std::shared_ptr<IControllerSettings> controllerSettings)
      : _parentRunner(parentRunner), _controllerSettings(std::move(controllerSettings)) {}

  using IControllerChildren::Create;
  RunnerPtr Create(const ControllerType& type, ControllerFactory factory) override;
  std::vector<RunnerPtr> GetChildrenRunners() const override { return _childRunners; }

 private:
  std::weak_ptr<IControllerRunner> _parentRunner;
  std::shared_ptr<IControllerSettings> _controllerSettings;
  std::vector<RunnerPtr> _childRunners;
};

// Resources that a controller must release: windows, assets, subscriptions.
class IControllerResources : public virtual Implements<IDisposable> {
 public:
  virtual void Attach(std::shared_ptr<IDisposable> disposable) = 0;
  void Attach(std::function<void()> release) { Attach(New<ActionDisposable>(std::move(release))); }
};

class ControllerResources final : public CompositeDisposable, public Implements<IControllerResources> {
 public:
  using IControllerResources::Attach;
  void Attach(std::shared_ptr<IDisposable> disposable) override { Add(std::move(disposable)); }
  void Dispose() override { CompositeDisposable::Dispose(); }
};

// The innermost runner of every chain: the one that calls the controller.
class ControllerRunner final : public Implements<IControllerRunner> {
 public:
  using MakeChildren = std::function<ChildrenPtr(RunnerPtr)>;
  ControllerRunner(const std::string& parentPathInTree, const ControllerType& type,
                   std::shared_ptr<AnyController> controller, const MakeChildren& controllerChildren,
                   ResourcesPtr controllerResources);

  ControllerStatus Status() const override { return _status; }
  const std::string& PathInTree() const override { return _pathInTree; }
  const ControllerType& ControllerTypes() const override { return _type; }
  ChildrenPtr GetControllerChildren() const override { return _controllerChildren; }

  Task<> Initialize(CancellationToken token) override;
  Task<> Start(std::any payload, CancellationToken token) override;
  Task<std::any> Execute(CancellationToken token) override;
  Task<> Stop(CancellationToken token) override;
  Task<> Dispose(CancellationToken token) override;
  Task<> AwaitControllerStatus(ControllerStatus status, CancellationToken token) override;

 private:
  void Enter(ControllerStatus next, std::initializer_list<ControllerStatus> allowed);
  std::exception_ptr Leave(ControllerStatus succeeded, ControllerStatus failed);
  Task<> StopChildren(CancellationToken token);
  Task<> DisposeChildren(CancellationToken token);
  Task<> ForChildren(ControllerStatus first, ControllerStatus last,
                     std::function<Task<>(IControllerRunner&)> operation);

  const ControllerType& _type;
  std::shared_ptr<AnyController> _controller;  // let go of when disposed
  ChildrenPtr _controllerChildren;
  ResourcesPtr _controllerResources;
  TaskCompletionSource<> _stoppedStatusCallback;
  TaskCompletionSource<> _disposedStatusCallback;
  std::vector<std::exception_ptr> _exceptions;
  ControllerStatus _status = ControllerStatus::Created;
  std::string _pathInTree;
};

}  // namespace game
