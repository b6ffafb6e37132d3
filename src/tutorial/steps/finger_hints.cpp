/*
 * Both controllers load their config in Initialize and subscribe to need events after that, so
 * their handlers can rely on it. The first keeps at most one finger current: an event tries to
 * show one when there is none, and otherwise may remove it. The second works out anew whether
 * configured elements are hidden, on need events of the types it uses, when an element is enabled
 * and when a window opens.
 */
#include "tutorial/steps/finger_hints.h"

#include <algorithm>

#include "platform/assets/asset_types.h"
#include "platform/core/container.h"
#include "services/guidance/tutorial_controller.h"
#include "tutorial/steps/tutorial_ui_window.h"
#include "ui/guidance/ui_object_decorator.h"
#include "ui/windows/ui_service.h"

namespace game::tutorial {
namespace {

// Weak, so this does not keep the controller alive; Instance gives null again once it is gone.
std::weak_ptr<FingerShowController> s_instance;

}  // namespace

void FingerHintsConfig::FingerActivationData::Visit(Fields& fields) {
  fields("showNeedsAnd", showNeedsAnd);
  fields("hideNeedsOr", hideNeedsOr);
  fields("uiData", uiData);
}

void FingerHintsConfig::Visit(Fields& fields) {
  fields("_activateNeedsAnd", activateNeedsAnd);
  fields("_deactivateNeedsOr", deactivateNeedsOr);
  fields("data", data);
}

std::shared_ptr<FingerShowController> FingerShowController::Instance() { return s_instance.lock(); }

Task<> FingerShowController::Initialize() {
  const auto load = _reference.Load();
  _config = co_await load;
  s_instance = SharedOf(this);
  NeedEventSender::Subscribe(this);
}

void FingerShowController::CheckNeedEvent(simulation::NeedType type, const NeedParam* param) {
  const auto steps = TutorialController::Instance();
  // While a step tutorial runs, events neither show nor remove a finger.
  if (*_tutorialCompleted || (steps && steps->CurrentTutorial)) return;
  // One or the other for each event: after a removal, the next finger waits for a later event.
  _current ? TryRemove(type, param) : TryShow();
}

void FingerShowController::TryShow() {
  const auto widget = TutorialUIWindow::Widget();
  if (!widget || _config->data.empty() || !EngineNeedChecker::CheckNeed(_config->activateNeedsAnd, nullptr, true))
    return;
  for (const auto& hint : _config->data) {
    // Fingers are remembered by element, so two hints for the same element count as one.
    if (_showedElements->contains(hint.uiData->fingerElement) ||
        !EngineNeedChecker::CheckNeed(hint.showNeedsAnd, nullptr, true))
      continue;
    // Points into the config's own list, which must stay unchanged while a finger is current.
    _current = &hint;
    widget->SetFinger(hint.uiData);
    UIServiceCritical::Show<TutorialUIWindow>(true).Forget();
    return;
  }
}

void FingerShowController::TryRemove(simulation::NeedType type, const NeedParam* param) {
  const auto isOfType = [type](const auto& need) { return need->Settings.needType == type; };
  // An event of a type that no hiding need names cannot remove the finger, even if those needs
  // hold by now.
  if (std::ranges::none_of(_current->hideNeedsOr, isOfType)) return;
  NeedParamsCollection event;
  if (param) event.insert_or_assign(type, *param);
  if (!EngineNeedChecker::CheckNeed(_current->hideNeedsOr, &event, false)) return;
  // Has to come before ResetFinger, which clears _current.
  _showedElements->insert(_current->uiData->fingerElement);
  ResetFinger();
  *_tutorialCompleted =
      !_config->deactivateNeedsOr.empty() && EngineNeedChecker::CheckNeed(_config->deactivateNeedsOr, &event, false);
}

// Does nothing without a current finger. It does not mark the element as shown, so a finger reset
// from outside can come back.
void FingerShowController::ResetFinger() {
  if (!std::exchange(_current, nullptr)) return;
  if (const auto widget = TutorialUIWindow::Widget()) widget->HideTutorialElements();
  UIServiceCritical::Hide<TutorialUIWindow>(true).Forget();
}

Task<> UIElementsActivityByNeedsController::Initialize() {
  const auto load = _reference.Load();
  _config = co_await load;
  // Collects the need types in use, so that events of other types cost no check.
  for (const auto& element : _config->elements)
    for (const auto& group : element.hideNeedsOr)
      for (const auto& need : group.needsAnd) _usingNeeds.insert(need.needType);
  _enabled = _decorator->ElementEnabled.Subscribe([this](UIElementId id) { CheckElement(id); });
  NeedEventSender::Subscribe(this);
  _uiEvents->Subscribe<game::OnWindowOpened>(this, &UIElementsActivityByNeedsController::OnWindowOpened);
}

void UIElementsActivityByNeedsController::CheckNeedEvent(simulation::NeedType type, const NeedParam* /*param*/) {
  if (_usingNeeds.contains(type)) CheckElements();
}

void UIElementsActivityByNeedsController::CheckElements() const {
  for (const auto& element : _config->elements) Check(element);
}

void UIElementsActivityByNeedsController::CheckElement(UIElementId id) const {
  for (const auto& element : _config->elements)
    if (element.elementId == id) Check(element);
}

// One group that passes is enough to hide the element; with no groups it is shown.
void UIElementsActivityByNeedsController::Check(const Element& element) {
  const bool isHidden = std::ranges::any_of(element.hideNeedsOr, [](const auto& group) {
    return EngineNeedChecker::CheckNeed(group.needsAnd, nullptr, true);
  });
  isHidden ? UIService::HideUIElement(element.elementId) : UIService::ShowUIElement(element.elementId);
}

void RegisterFingerHints(ContainerBuilder& builder) {
  AssetTypes::Register<FingerHintsConfig>();
  builder.Register<FingerShowController>(Lifetime::Singleton);
  builder.Register<UIElementsActivityByNeedsController>(Lifetime::Singleton);
}

}  // namespace game::tutorial
