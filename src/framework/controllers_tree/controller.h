// Controllers, in which features are written: five phases, driven by a runner in a tree of controllers.
//
//   class BuyPopup : public Implements<IControllerWithPayloadAndReturn<Offer, bool>> {
//     Task<bool> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
//   };
//   const bool bought = co_await RunToDispose(children->Create<BuyPopup>(factory), offer, token);
#pragma once

#include <cstdint>
#include <memory>

#include "platform/core/cancellation.h"
#include "platform/core/errors.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {

class IControllerChildren;
class IControllerResources;
using ChildrenPtr = std::shared_ptr<IControllerChildren>;
using ResourcesPtr = std::shared_ptr<IControllerResources>;

// Where a controller is in its life. The order counts: runners select their children by it.
enum class ControllerStatus : std::uint8_t {
  Created,
  Initializing,
  FailedAtInitialize,
  Initialized,
  Starting,
  FailedAtStart,
  Started,
  Executing,
  FailedAtExecution,
  Executed,
  Stopping,
  FailedAtStop,
  Stopped,
  Disposing,
  Disposed,
};

// A failure in the tree of controllers: a phase out of order, or one that failed, with its failures inside.
class ControllerException : public Exception {
  using Exception::Exception;
};

// Stands for the payload or result of a controller that has none.
struct EmptyPayloadType {
  bool operator==(const EmptyPayloadType&) const = default;
};

// The phases in their order. What is attached to the resources is released behind OnDispose; children end with their
// parent. Phases that a controller doesn't need it leaves out.
class IBaseController : public virtual Object {
 public:
  virtual Task<> OnInitialize(ResourcesPtr, CancellationToken) { return CompletedTask(); }
  virtual Task<> OnStop(CancellationToken) { return CompletedTask(); }
  virtual Task<> OnDispose(CancellationToken) { return CompletedTask(); }
};

template <class TPayload>
class IControllerPayload : public virtual Object {
 public:
  virtual Task<> OnStart(TPayload, ResourcesPtr, ChildrenPtr, CancellationToken) { return CompletedTask(); }
};

template <class TResult>
class IControllerResult : public virtual Object {
 public:
  virtual Task<TResult> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) = 0;
};

// The controller, as runners know it.
template <class TPayload, class TResult>
class IControllerWithPayloadAndReturn
    : public Implements<IBaseController, IControllerPayload<TPayload>, IControllerResult<TResult>> {
 public:
  using Payload = TPayload;
  using Result = TResult;
};

template <class TPayload>
using IControllerWithPayload = IControllerWithPayloadAndReturn<TPayload, EmptyPayloadType>;
template <class TResult>
using IControllerWithResult = IControllerWithPayloadAndReturn<EmptyPayloadType, TResult>;
using ISimpleController = IControllerWithPayloadAndReturn<EmptyPayloadType, EmptyPayloadType>;

}  // namespace game
