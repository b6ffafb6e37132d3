/*
 * Puts a step's guidance on the screen: the character's dialogue, finger, ring, selection area,
 * arrow and hint. Show first clears the old elements, then shows at once what needs no control and
 * starts a task for each element that hangs on one. These tasks wait in FindElement under the
 * token of the current showing, which a new Show or SetFinger replaces, so that a control that
 * turns up late doesn't bring back old guidance. The window around the widget chooses its sorting
 * order anew whenever it is shown.
 */
#include "tutorial/steps/tutorial_ui_window.h"

#include <algorithm>

#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "meta/needs/need_checker.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/class_reference.h"
#include "platform/tasks/frame_loop.h"
#include "tutorial/steps/entity_position_finder.h"
#include "tutorial/steps/finger_hints.h"
#include "ui/windows/ui_service.h"

namespace game::tutorial {
namespace {

using notifications::UIGameplayNotificationsController;

// A control whose window is shown; it has its place one frame later.
Task<Ref<UIObject>> FindElement(UIElementId id, CancellationToken token) {
  const auto find = [id]() -> Ref<UIObject> {
    const auto element = UIService::TryGetUIObject(id);
    // A control counts as missing while its window isn't shown, so the wait goes on.
    return element && element->IsParentWindowShown() ? element : nullptr;
  };
  try {
    co_await WaitUntil([find] { return static_cast<bool>(find()); }, token);
    co_await NextFrame(token);
  } catch (const OperationCancelledException&) {
    // A cancelled wait ends in null, which the callers take as nothing to show, so the exception
    // goes no further.
    co_return nullptr;
  }
  // Looked up again, because the control may have gone or its window been hidden during the extra
  // frame.
  co_return find();
}

// Fades out what any of the needs hides, judged by this event.
template <class Element>
void FadeByNeeds(Element& element, const std::vector<simulation::Need>& hideNeedsOr, simulation::NeedType type,
                 const NeedParam* param) {
  // An element that isn't enabled is left alone, so that an event can't fade in what the step
  // doesn't show.
  if (!element.IsEnabled() || hideNeedsOr.empty()) return;
  NeedParamsCollection event;
  if (param) event.insert_or_assign(type, *param);
  // One need that holds is enough to fade it out. Since just this event counts, the next one that
  // meets none of them fades it in again.
  element.FadeTo(EngineNeedChecker::CheckNeed(hideNeedsOr, &event, false) ? 0 : 1);
}

bool IsTapOnCharacter(const Ref<NeedAsset>& need) {
  return need->Settings.needType == simulation::NeedType::ButtonClicked &&
         UIElementId{need->Settings.elementId} == UIElementId::WidgetTutorial_Close;
}

}  // namespace

bool UITutorialWidget::Show(Ref<TutorialStepData> data, Ref<TutorialStepData> prevData) {
  // Replaced before anything else, so that tasks started below wait under the new token and not
  // under the old one.
  _step = _showing.Begin(DestroyToken());
  HideTutorialElements();
  // The clearing above leaves the character alone, so it goes here, and stays if the new step has
  // character data as well.
  if (!data || !data->characterData) _tutorialWindow->Disable();
  const bool hadHint = prevData && prevData->uiData && !prevData->uiData->hintText.empty();
  if (const auto notifications = UIGameplayNotificationsController::Instance(); notifications && hadHint)
    notifications->HideMissionHint();
  if (!data) return false;

  // Counts what is asked for, not what is visible yet: a finger whose control is still missing
  // makes this true, because its task shows it later and the window has to be there by then.
  bool isSeen = ShowCharacter(*data);
  if (const auto ui = data->uiData) {
    if (ui->selectionArea.type != TutorialUIData::SelectionType::None) {
      ShowSelectionArea(ui->selectionArea).Forget();
      isSeen = true;
    }
    if (ui->fingerElement != UIElementId::None) {
      ShowFinger(ui).Forget();
      isSeen = true;
    }
    if (ui->ringElement != UIElementId::None) {
      ShowRing(ui).Forget();
      isSeen = true;
    }
    if (ui->enableInvisibleBackground) {
      _invisibleBackground->Activate(false);
      isSeen = true;
    }
    // The call stands on the left of the ||, as otherwise a hint would be left out whenever
    // something else is already seen. The same goes for the arrow below.
    isSeen = ShowHint(*ui) || isSeen;
  }
  if (data->mapData) isSeen = ShowNavigationArrow(*data->mapData) || isSeen;
  return isSeen;
}

// What the last step has shown is still there, behind the window that was closed.
void UITutorialWidget::SetFinger(Ref<TutorialUIData> data) {
  _step = _showing.Begin(DestroyToken());
  HideTutorialElements();
  ShowFinger(data).Forget();
}

bool UITutorialWidget::ShowCharacter(const TutorialStepData& data) {
  if (!data.characterData || data.characterReplica.empty()) return false;
  const auto text = Translate(data.characterReplica);
  // A replica whose translation is empty is shown as it is written in the data.
  _tutorialWindow->Show(data.characterData, 0, text.empty() ? data.characterReplica : text, CharacterPose::Default);
  // The dialogue waits for a click if the step has no needs of its own, or if one of them is a tap
  // on the character.
  _tutorialWindow->SetWaitsForClick(data.needDisableAssets.empty() ||
                                    std::ranges::any_of(data.needDisableAssets, &IsTapOnCharacter));
  return true;
}

// In a battle a hint without a control stands on the HUD's own plate.
bool UITutorialWidget::ShowHint(const TutorialUIData& data) {
  if (data.hintText.empty()) return false;
  const auto notifications = UIGameplayNotificationsController::Instance();
  if (notifications && data.hintAnchoredTo == UIElementId::None)
    notifications->ShowMissionHint(data.hintText, data.bigHint);
  else
    ShowBubble({data.hintPivot, data.hintPosition, data.hintText}, data.hintAnchoredTo).Forget();
  return true;
}

bool UITutorialWidget::ShowNavigationArrow(const TutorialMapData& data) {
  if (data.target.MetaConnector.IsNone() && data.mapFingerPosition == Vector3()) return false;
  // Shared with the function below, which the arrow keeps after this call has returned and which
  // asks for the position anew, so that a moving entity can be followed.
  const auto finder = std::make_shared<EntityPositionFinder>(data.target, data.mapFingerPosition);
  _navigationArrow->Show([finder] { return finder->GetPosition(); }, data.fingerType, data.target.mapFingerOffset,
                         data.overrideFingerOrderSorting);
  return true;
}

Task<> UITutorialWidget::ShowFinger(Ref<TutorialUIData> data) {
  if (const auto element = co_await FindElement(data->fingerElement, _step)) _finger->SetAsTold(data, element);
}

Task<> UITutorialWidget::ShowBubble(TutorialHintElement::Data data, UIElementId anchor) {
  if (anchor == UIElementId::None) {
    // Without a control the bubble stands at the widget's own position, read once.
    const auto middle = GetTransform()->Position();
    co_return _tutorialBubble->Set(std::move(data), [middle] { return std::optional(middle); });
  }
  const auto element = co_await FindElement(anchor, _step);
  if (!element) co_return;
  _tutorialBubble->Set(std::move(data), [element]() -> std::optional<Vector3> {
    // Checked on each call, because the bubble may ask long after the control was found. Without
    // it there is no position.
    if (!element) return std::nullopt;
    return CentreOf(*element);
  });
}

Task<> UITutorialWidget::ShowSelectionArea(TutorialUIData::SelectionAreaData data) {
  const auto element =
      data.elementId == UIElementId::None ? Ref<UIObject>() : co_await FindElement(data.elementId, _step);
  // An area without a control is set at once from its own position and size. One that names a
  // control is left out if the wait for it was cancelled or the control has gone.
  if (element || data.elementId == UIElementId::None)
    _selectionArea->Set(data.type, data.localPosition, data.size, element, data.elementId);
}

Task<> UITutorialWidget::ShowRing(Ref<TutorialUIData> data) {
  if (const auto element = co_await FindElement(data->ringElement, _step)) _ring->Set(data, element);
}

void UITutorialWidget::HideTutorialElements() {
  _finger->Disable();
  _ring->Disable();
  _navigationArrow->Hide();
  _selectionArea->Disable();
  _invisibleBackground->Disable();
  _tutorialBubble->Disable();
}

void UITutorialWidget::CheckNeedEvent(const TutorialStepData& step, simulation::NeedType type, const NeedParam* param) {
  // The arrow and the finger have separate lists of needs, so one event may fade one and leave the
  // other.
  if (step.mapData) FadeByNeeds(*_navigationArrow, step.mapData->fingerHideNeedsOr, type, param);
  if (step.uiData) FadeByNeeds(*_finger, step.uiData->fingerHideNeedsOr, type, param);
}

void UITutorialWidget::Visit(Fields& fields) {
  fields("_finger", _finger);
  fields("_tutorialWindow", _tutorialWindow);
  fields("_navigationArrow", _navigationArrow);
  fields("_ring", _ring);
  fields("_selectionArea", _selectionArea);
  fields("_tutorialBubble", _tutorialBubble);
  fields("_invisibleBackground", _invisibleBackground);
}

Ref<UITutorialWidget> TutorialUIWindow::Widget() {
  const auto window = UIServiceCritical::Initialized() ? UIServiceCritical::Get<TutorialUIWindow>() : nullptr;
  return window ? window->_tutorialWidget : nullptr;
}

bool TutorialUIWindow::TakesKeys() const {
  const auto hints = FingerShowController::Instance();
  return !hints || !hints->IsTutorialActive();
}

void TutorialUIWindow::OnShow() {
  // Taken at the first showing, before the order is changed below; later it may already be the
  // raised one. With a HUD at 10 the window goes to 11, and without a shown HUD it returns to the
  // order remembered here.
  if (!_usualOrder) _usualOrder = SortingOrder();
  const auto hud = UIService::TryGetLoadedWindow(ClassReference("BattleHUD").Get());
  SetSortingOrder(hud && hud->Shown() ? hud->SortingOrder() + 1 : *_usualOrder);
}

void TutorialUIWindow::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_tutorialWidget", _tutorialWidget);
}

}  // namespace game::tutorial
