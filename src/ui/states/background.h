// The dimming background behind states that want it: those marked with UseBackgroundAttribute, and those whose runner
// says so.
#pragma once

#include <memory>
#include <optional>

#include "framework/state_machine/state_machine.h"
#include "platform/core/container.h"
#include "platform/tasks/async_lock.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "ui/windows/ui_service_starter.h"

namespace game {

struct BackgroundAtCustomPlacePayload {
  static constexpr float DefaultAlpha = 179.f / 255;

  std::optional<int> SortingOrder;  // absent: the place that the window service has given it
  float Alpha = DefaultAlpha;       // a wish: the window service's background keeps its own look
};

// Has the window service's background at a place of its own while it runs. Clicks on it do nothing.
class BackgroundAtCustomPlaceController final
    : public Implements<IControllerWithPayload<BackgroundAtCustomPlacePayload>> {
 public:
  explicit BackgroundAtCustomPlaceController(std::shared_ptr<IUIContainer> uiContainer)
      : _uiContainer(std::move(uiContainer)) {}

  Task<> OnStart(BackgroundAtCustomPlacePayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(EmptyPayloadType());
  }
  Task<> OnStop(CancellationToken token) override;

 private:
  const std::shared_ptr<IUIContainer> _uiContainer;
};

// Shows and hides the background as a state machine moves on. No state waits for it.
class BackgroundStateMachineDecorator final : public Implements<IStateMachineDecorator, IStateMachineHooks> {
 public:
  using Interfaces = void(IStateMachineDecorator);

  explicit BackgroundStateMachineDecorator(std::shared_ptr<Resolver> objectResolver)
      : _objectResolver(std::move(objectResolver)) {}

  Task<> OnStart(std::shared_ptr<IStateMachineInternalApi> internalApi, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<EmptyPayloadType> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
  Task<> OnStop(CancellationToken) override { return TryHideBackground(); }
  Task<> OnBeforeStart(RunnerPtr currentStateRunner) override;

 private:
  Task<> TryShowBackground();
  Task<> TryHideBackground();

  const std::shared_ptr<Resolver> _objectResolver;
  std::optional<RunnerOf<BackgroundAtCustomPlaceController>> _backgroundController;
  ChildrenPtr _controllerChildren;
  AsyncLock _changes;  // a controller that is still starting can't be ended: each change waits for the one before
};

// A separate background, for screens that want one beside the window service's.
class IBackgroundView : public virtual Object {
 public:
  virtual void SetSortingOrder(int sortingOrder) = 0;
  virtual Task<> Show(float alpha, CancellationToken token) = 0;
  virtual Task<> Hide(CancellationToken token) = 0;
};

class BackgroundView final : public UIBehaviour, public Implements<IBackgroundView> {
 public:
  using Needs = Components<Canvas>;

  void SetSortingOrder(int sortingOrder) override { _canvas->SetSortingOrder(sortingOrder); }
  Task<> Show(float alpha, CancellationToken token) override;
  Task<> Hide(CancellationToken token) override;
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _backgroundImage;
  Ref<CanvasGroup> _canvasGroup;
  Ref<Canvas> _canvas;
};

void RegisterBackground(ContainerBuilder& builder);

}  // namespace game
