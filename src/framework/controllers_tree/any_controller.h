// A controller of any payload and result type behind one interface, for the runners.
#pragma once

#include <any>
#include <concepts>
#include <functional>
#include <memory>
#include <type_traits>

#include "framework/controllers_tree/controller.h"
#include "platform/core/type.h"

namespace game {

// May decline to run when it is about to start, and gives its result then.
template <class TResult>
class IOnDemandController : public virtual Object {
 public:
  virtual bool ShouldControllerRun() = 0;
  virtual TResult GetDefaultResult() = 0;
};

// A controller that runs beside every run of a main controller of type T, and may end it with a result of its own.
template <class T, class TPayload, class TResult>
class ISubController : public Implements<IControllerWithPayloadAndReturn<TPayload, TResult>> {};

// Marks on controller classes; they count for derived classes too.
class UseBackgroundAttribute {};            // a screen in front of the dimming background
class DontAwaitStopAndDisposeAttribute {};  // a state whose end the next one doesn't wait for

class AnyController : public virtual Object {
 public:
  virtual IBaseController& Controller() const = 0;
  virtual Task<> OnStart(std::any payload, ResourcesPtr resources, ChildrenPtr children, CancellationToken token) = 0;
  virtual Task<std::any> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) = 0;

  // Whether an on-demand controller has something to do; any other always has. Only the former have a GetDefaultResult.
  virtual bool ShouldRun() const = 0;
  virtual std::any GetDefaultResult() const = 0;
};
using ControllerFactory = std::function<std::shared_ptr<AnyController>()>;

// The types of a controller, for code that only has its runner.
struct ControllerType {
  Type controller;  // as it was asked for: a class or a contract
  Type payload;
  Type result;
  bool (*isDefaultResult)(const std::any& result);
  bool usesBackground;
  bool dontAwaitStopAndDispose;

  // The contract of its sub-controllers, and how to drive what is found under it.
  Type subController = {};
  const ControllerType* (*subControllerType)() = nullptr;
  std::shared_ptr<AnyController> (*eraseSubController)(std::shared_ptr<void> subController) = nullptr;

  template <class TController>
  static const ControllerType& Of();
};

namespace detail {

// One for each type of result, whatever the payload.
template <class TResult>
Task<std::any> ExecuteAny(std::shared_ptr<IControllerResult<TResult>> controller, ResourcesPtr resources,
                          ChildrenPtr children, CancellationToken token) {
  co_return co_await controller->Execute(std::move(resources), std::move(children), std::move(token));
}

template <class TPayload, class TResult>
class ErasedController final : public Implements<AnyController> {
 public:
  using Typed = IControllerWithPayloadAndReturn<TPayload, TResult>;
  explicit ErasedController(std::shared_ptr<Typed> controller) : _controller(std::move(controller)) {}

  IBaseController& Controller() const override { return *_controller; }
  Task<> OnStart(std::any payload, ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override {
    auto* const typed = std::any_cast<TPayload>(&payload);
    if (!typed) throw InvalidCastException("The controller takes another payload: " + Type::Of<TPayload>().FullName());
    return _controller->OnStart(std::move(*typed), std::move(resources), std::move(children), std::move(token));
  }
  Task<std::any> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override {
    return ExecuteAny<TResult>(_controller, std::move(resources), std::move(children), std::move(token));
  }
  bool ShouldRun() const override {
    auto* const onDemand = dynamic_cast<IOnDemandController<TResult>*>(_controller.get());
    return !onDemand || onDemand->ShouldControllerRun();
  }
  std::any GetDefaultResult() const override {
    return dynamic_cast<IOnDemandController<TResult>&>(*_controller).GetDefaultResult();
  }

 private:
  std::shared_ptr<Typed> _controller;
};

template <class TController>
std::shared_ptr<AnyController> EraseController(std::shared_ptr<TController> controller) {
  if (!controller) return nullptr;
  return New<ErasedController<typename TController::Payload, typename TController::Result>>(std::move(controller));
}

template <class TResult>
bool IsDefaultResult(const std::any& result) {
  if constexpr (std::default_initializable<TResult> && std::equality_comparable<TResult>)
    return std::any_cast<const TResult&>(result) == TResult();
  else
    return false;
}

template <class T>
constexpr bool kIsSubController = false;
template <class T, class TPayload, class TResult>
constexpr bool kIsSubController<ISubController<T, TPayload, TResult>> = true;

}  // namespace detail

template <class TController>
ControllerFactory EraseFactory(std::function<std::shared_ptr<TController>()> factory) {
  if (!factory) return nullptr;
  return [factory = std::move(factory)] { return detail::EraseController(factory()); };
}

template <class TController>
const ControllerType& ControllerType::Of() {
  using TPayload = typename TController::Payload;
  using TResult = typename TController::Result;
  static const ControllerType type = [] {
    ControllerType result{.controller = Type::Of<TController>(),
                          .payload = Type::Of<TPayload>(),
                          .result = Type::Of<TResult>(),
                          .isDefaultResult = &detail::IsDefaultResult<TResult>,
                          .usesBackground = std::is_base_of_v<UseBackgroundAttribute, TController>,
                          .dontAwaitStopAndDispose = std::is_base_of_v<DontAwaitStopAndDisposeAttribute, TController>};
    if constexpr (!detail::kIsSubController<TController>) {  // sub-controllers have none of their own
      using Sub = ISubController<TController, TPayload, TResult>;
      result.subController = Type::Of<Sub>();
      result.subControllerType = [] { return &ControllerType::Of<Sub>(); };
      result.eraseSubController = [](std::shared_ptr<void> sub) {
        return detail::EraseController(std::static_pointer_cast<Sub>(std::move(sub)));
      };
    }
    return result;
  }();
  return type;
}

}  // namespace game
