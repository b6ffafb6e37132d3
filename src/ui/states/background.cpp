/*
 * Keeps a black background behind the states that want it, and fades the separate background view.
 * The decorator hooks itself into a state machine; before a state starts, it judges the runner and
 * sets off a show or a hide without awaiting it. Both take the _changes lock first, so they run
 * one after another and can share _backgroundController. That controller borrows the window
 * service's background when it starts and gives it back when it stops.
 */
#include "ui/states/background.h"

#include <limits>
#include <utility>

#include "framework/assets/view_loader.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/runners/controller_runner_decorators.h"
#include "framework/ui/tween_extensions.h"
#include "platform/core/fields.h"
#include "platform/scene/component_classes.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

constexpr float kFadeTime = 0.4f;  // seconds
constexpr int kOrderWithoutWindows = 10;

bool IsBackgroundState(const IControllerRunner& runner) {
  const auto* const dynamic = dynamic_cast<const IEnableBackgroundView*>(&runner);
  // The mark on the controller's type is enough. Without it the runner itself is asked, and one
  // that doesn't implement IEnableBackgroundView counts as wanting none.
  return runner.ControllerTypes().usesBackground || (dynamic && dynamic->BackgroundEnabled());
}

}  // namespace

Task<> BackgroundAtCustomPlaceController::OnStart(BackgroundAtCustomPlacePayload payload, ResourcesPtr /*resources*/,
                                                  ChildrenPtr /*children*/, CancellationToken /*token*/) {
  const auto background = co_await UIService::ProcessBlackBackground(_uiContainer->GetTransform());
  background->SetActiveBackButton(false);
  if (payload.SortingOrder) background->SetSortingOrder(*payload.SortingOrder);
  co_await background->Show(true);
}

Task<> BackgroundAtCustomPlaceController::OnStop(CancellationToken /*token*/) {
  const auto background = co_await UIService::PreloadWindow<UIBlackBackground>();
  // Windows use this same background. If the current one needs it, it is handed to that window and
  // stays visible; otherwise it is hidden.
  const auto current = UIService::TryGetCurrentWindow();
  if (current && current->NeedBlackBackground())
    co_await UIService::ProcessBlackBackground(current);
  else
    co_await background->Hide(true);
  background->SetActiveBackButton(true);
}

Task<> BackgroundStateMachineDecorator::OnStart(std::shared_ptr<IStateMachineInternalApi> internalApi,
                                                ResourcesPtr /*resources*/, ChildrenPtr /*children*/,
                                                CancellationToken /*token*/) {
  internalApi->AddHooks(SharedOf<IStateMachineHooks>(this));
  return CompletedTask();
}

Task<EmptyPayloadType> BackgroundStateMachineDecorator::Execute(ResourcesPtr /*resources*/, ChildrenPtr children,
                                                                CancellationToken /*token*/) {
  _controllerChildren = std::move(children);
  return FromResult(EmptyPayloadType());
}

Task<> BackgroundStateMachineDecorator::OnBeforeStart(RunnerPtr currentStateRunner) {
  (IsBackgroundState(*currentStateRunner) ? TryShowBackground() : TryHideBackground()).Forget();
  return CompletedTask();
}

Task<> BackgroundStateMachineDecorator::TryShowBackground() {
  const auto turn = co_await _changes.Acquire();
  if (!_backgroundController) {
    _backgroundController = Create<BackgroundAtCustomPlaceController>(_controllerChildren, _objectResolver);
    co_await (*_backgroundController)->Initialize({});
  }
  // Background states in a row share one controller: a later call finds it already started and
  // leaves the background at its first order.
  if ((*_backgroundController)->Status() != ControllerStatus::Initialized) co_return;
  const auto current = UIService::TryGetCurrentWindow();
  // One above the current window: 20 gives 21, and without a window 10 gives 11.
  const auto order = (current ? current->SortingOrder() : kOrderWithoutWindows) + 1;
  co_await _backgroundController->Start({order}, {});
}

Task<> BackgroundStateMachineDecorator::TryHideBackground() {
  const auto turn = co_await _changes.Acquire();
  // The field is emptied before the wait, so the next show creates a new controller. With no
  // controller this does nothing, so OnStop can call it in either case.
  if (const auto background = std::exchange(_backgroundController, std::nullopt))
    co_await TryRunThroughLifecycleToDispose(*background, {});
}

Task<> BackgroundView::Show(float alpha, CancellationToken token) {
  // Transparent before it is activated, so that it doesn't flash. The image holds the dimming and
  // the group the fade: for an alpha of 0.7, a group at 0.5 gives 0.35.
  _canvasGroup->SetAlpha(0);
  GetTransform()->SetSiblingIndex(std::numeric_limits<int>::max());
  GetGameObject()->SetActive(true);
  _backgroundImage->SetColor({0, 0, 0, alpha});
  return AsTask(FadeTo(_canvasGroup, 1, kFadeTime), std::move(token));
}

Task<> BackgroundView::Hide(CancellationToken token) {
  return AsTask(FadeTo(_canvasGroup, 0, kFadeTime), std::move(token));
}

void BackgroundView::Visit(Fields& fields) {
  fields("_backgroundImage", _backgroundImage);
  fields("_canvasGroup", _canvasGroup, ".");
  fields("_canvas", _canvas, ".");
}

void RegisterBackground(ContainerBuilder& builder) {
  ComponentClasses::Register<BackgroundView>();
  RegisterController<BackgroundAtCustomPlaceController>(builder);
  RegisterController<BackgroundStateMachineDecorator>(builder);
  RegisterViewLoader<BackgroundView, IBackgroundView>(builder);
}

}  // namespace game
