/*
 * Puts a tutorial's guidance over the screen, from finger, arrow and bubbles to dialogue and
 * hints. Finger, bubble, selection area and iris shot can be asked for before their control
 * exists: FindUIObject waits for it, and hiding the finger, the area or the iris shot also stops
 * one still on its way. Guidance for a squad gets a lookup by tag instead. Finger and arrow
 * displace each other, and disabling the window takes the guidance down.
 */
#include "tutorial/ui/tutorial_window.h"

#include <algorithm>

#include "battle/input/input_helper.h"
#include "battle/input/standalone_input_controller.h"
#include "framework/assets/view_loader.h"
#include "framework/scene/view_extensions.h"
#include "platform/assets/asset_types.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/camera.h"
#include "tutorial/ui/mission_hub_element.h"
#include "ui/windows/ui_service.h"

namespace game::tutorial {
namespace {

// The reference is tested at each call, so the anchor yields no place once the control is gone.
TutorialHintElement::Anchor AtElement(Ref<UIObject> element) {
  return [element]() -> std::optional<Vector3> {
    if (!element) return std::nullopt;
    return CentreOf(*element);
  };
}

// The closure shares ownership of the finder, which therefore lives as long as the anchor does.
// The squad's world position becomes a screen point with its depth dropped; with no squad or no
// main camera there is no place.
TutorialHintElement::Anchor AboveSquad(std::string tag) {
  const auto finder = std::make_shared<EntityPositionFinderByTag>();
  finder->Set(std::move(tag));
  return [finder]() -> std::optional<Vector3> {
    const auto position = finder->SearchPosition();
    const auto camera = Camera::Main();
    if (!position || !camera) return std::nullopt;
    const auto point = camera->WorldToScreenPoint(*position);
    return Vector3{point.x, point.y, 0};
  };
}

}  // namespace

void NewSelectionAreaData::Visit(Fields& fields) {
  fields("SelectionType", SelectionType);
  fields("Element", Element);
  fields("Size", Size);
  fields("LocalPosition", LocalPosition);
}

void StandaloneHintElement::Show(std::string term, std::string doubleTapTerm) {
  _term = std::move(term);
  _doubleTapTerm = std::move(doubleTapTerm);
  OnFrame();
}

void StandaloneHintElement::OnFrame() {
  // The tap mode is read at each call, so a change of it swaps the text of a hint that is already
  // up. While the chosen term stays the same, the return below keeps the animation from starting
  // again.
  const auto& term = input::InputHelper::HasTapMode(TapModeType::DoubleTapOnly) ? _doubleTapTerm : _term;
  if (term == _shownTerm) return;
  _shownTerm = term;
  const auto rect = GetComponent<RectTransform>();
  // Kept from the first showing only: later the hint may stand at _placeWithoutScore, and reading
  // it then would lose the usual place.
  if (!_place) _place = rect->AnchoredPosition();
  const bool hidesScore = UIService::IsUIElementHidden(UIElementId::WidgetVictoryPoints);
  rect->SetAnchoredPosition(hidesScore ? _placeWithoutScore : *_place);
  _hintText->SetTerm(term);
  _animator->SetTrigger("Show");
}

void StandaloneHintElement::Visit(Fields& fields) {
  fields("_placeWithoutScore", _placeWithoutScore);
  fields("_hintText", _hintText);
  fields("_animator", _animator, ".");
}

void TutorialWindow::SetSortingOrder(int sortingOrder) { GetComponent<Canvas>()->SetSortingOrder(sortingOrder); }

void TutorialWindow::InitMissionHubElement(Ref<MissionHub> missionHub) { _missionHubElement->Init(missionHub); }

void TutorialWindow::SetMissionNotification(NotificationType type, bool enable) {
  _missionHubElement->SetNotification(type, enable);
}

bool TutorialWindow::IsObjectOnScreen(Ref<GameObject> objectForDetection) {
  const auto camera = Camera::Main();
  if (!camera) return false;
  const auto point = camera->WorldToScreenPoint(objectForDetection->GetTransform()->Position());
  return _panelForObjectDetection->Contains({point.x, point.y});
}

void TutorialWindow::SetGesture(Ref<GameObject> touch, Ref<GameObject> desktop, bool isShown) {
  // The desktop gesture is taken only when standalone input is on and the window has such an
  // object; otherwise the touch one serves.
  const auto gesture = input::StandaloneInputController::IsEnabled() && desktop ? desktop : touch;
  gesture->SetActive(isShown);
}

void TutorialWindow::ShowDialogue(Ref<CharacterData> characterData, std::string text, CharacterPose pose) {
  _dialogueWindow->Show(characterData, 0, std::move(text), pose);
}

Task<> TutorialWindow::ShowDialogueAndWaitForClick(Ref<CharacterData> characterData, std::string text,
                                                   float disableClickForSeconds, CancellationToken token,
                                                   CharacterPose pose, bool closeOnClick) {
  return _dialogueWindow->ShowAndWaitForClick(characterData, std::move(text), disableClickForSeconds, std::move(token),
                                              pose, closeOnClick);
}

// The control may be there already; it has its place one frame later. Null when the token is cancelled first.
Task<Ref<UIObject>> TutorialWindow::FindUIObject(UIElementId elementId, CancellationToken token) {
  try {
    co_await WaitUntil([elementId] { return static_cast<bool>(UIService::TryGetUIObject(elementId)); }, token);
    co_await NextFrame(token);
  } catch (const OperationCancelledException&) {
    co_return nullptr;
  }
  // Looked up again, since the control can vanish during the extra frame. Callers must therefore
  // expect null even when nothing was cancelled.
  co_return UIService::TryGetUIObject(elementId);
}

Task<> TutorialWindow::SetTutorialFingerAsync(Ref<TutorialUIData> data) {
  const auto token = _setFinger.Begin(DisableToken());
  const auto element = co_await FindUIObject(data->fingerElement, token);
  if (!element) co_return;
  // The arrow goes only now, so it keeps pointing while the finger's control is awaited, and stays
  // if the wait comes to nothing.
  HideNavigationArrow();
  _finger->Set(data, element);
}

void TutorialWindow::ShowFinger(FingerType fingerType, int angle, Vector2 pivotOffset, Ref<UIObject> uiObject) {
  HideNavigationArrow();
  _finger->Set(fingerType, angle, pivotOffset, uiObject);
}

void TutorialWindow::HideFinger() {
  // Without this, a finger still waiting for its control would appear after it was hidden.
  _setFinger.Cancel();
  _finger->Disable();
}

void TutorialWindow::ShowBubble(std::string text, TutorialUIData::Pivot pivot, Vector2 position,
                                UIElementId elementId) {
  SetBubbleAsync({pivot, position, std::move(text)}, elementId).Forget();
}

void TutorialWindow::ShowBubble(std::string text, TutorialUIData::Pivot pivot, Vector2 position, std::string squadTag) {
  // A squad needs no waiting, so the bubble is added at once, in place of one that still waits for
  // a control. A disabled window adds none, because OnDisable has already cleaned up and the
  // bubble would be left over.
  _setBubble.Cancel();
  if (IsActiveAndEnabled()) AddBubble({pivot, position, std::move(text)}, AboveSquad(std::move(squadTag)));
}

Task<> TutorialWindow::SetBubbleAsync(TutorialHintElement::Data data, UIElementId elementId) {
  const auto token = _setBubble.Begin(DisableToken());
  // Bubbles already on screen stay, so several can stand side by side. If the control isn't found,
  // the text is dropped.
  if (const auto element = co_await FindUIObject(elementId, token)) AddBubble(std::move(data), AtElement(element));
}

void TutorialWindow::AddBubble(TutorialHintElement::Data data, TutorialHintElement::Anchor anchor) {
  const auto bubble = Instantiate(_tutorialBubble, GetTransform());
  // Listed and subscribed before Set, so that a target lost as early as in Set would still find
  // the bubble in the list and remove it.
  _bubbles.push_back(bubble);
  bubble->TargetLost.Subscribe(this, &TutorialWindow::OnTargetLost);
  bubble->Set(std::move(data), std::move(anchor));
}

void TutorialWindow::OnTargetLost(TutorialHintElement& bubble) {
  // Taken off the list before it is destroyed, so that CleanBubbles doesn't meet it again.
  std::erase(_bubbles, Ref<TutorialHintElement>(&bubble));
  Destroy(bubble.GetGameObject());
}

void TutorialWindow::CleanBubbles() {
  // The list is emptied before the first bubble is destroyed, so nothing that runs during the loop
  // finds a bubble that is going away.
  for (const auto& bubble : std::exchange(_bubbles, {})) Destroy(bubble->GetGameObject());
}

Task<> TutorialWindow::ShowSelectionArea(NewSelectionAreaData data) {
  HideSelectionArea();
  const auto token = _setSelectionArea.Begin(DisableToken());
  // With None there is nothing to wait for: the area is set at once with a null control and its
  // own position and size. With a named control that isn't found, nothing is shown, which is why
  // the check below tells the two nulls apart.
  const auto element = data.Element == UIElementId::None ? Ref<UIObject>() : co_await FindUIObject(data.Element, token);
  if (element || data.Element == UIElementId::None)
    _selectionArea->Set(data.SelectionType, data.LocalPosition, data.Size, element);
}

void TutorialWindow::HideSelectionArea() {
  _setSelectionArea.Cancel();
  _selectionArea->Disable();
}

void TutorialWindow::ShowRing(Ref<TutorialUIData> data) {
  // The ring doesn't wait: if its control isn't there at this moment, the call changes nothing.
  if (const auto element = UIService::TryGetUIObject(data->ringElement)) _ring->Set(data, element);
}

void TutorialWindow::ShowNavigationArrow(Vector3 position, FingerType fingerType) {
  // This also cancels a finger that still waits, which would otherwise turn up later and hide the
  // arrow.
  HideFinger();
  _navigationArrowElement->Show([position] { return std::optional(position); }, fingerType, {});
}

void TutorialWindow::ShowNavigationArrow(std::string squadTag, FingerType fingerType, Vector3 targetMapFingerOffset) {
  HideFinger();
  const auto finder = std::make_shared<EntityPositionFinderByTag>();
  finder->Set(std::move(squadTag));
  // The arrow gets a search instead of a fixed position, so it can follow a squad that moves.
  _navigationArrowElement->Show([finder] { return finder->SearchPosition(); }, fingerType, targetMapFingerOffset);
}

void TutorialWindow::ShowStandaloneHint(std::string term, std::string doubleTapTerm) {
  // Activated before Show, so that the animation's trigger reaches an active object.
  _standaloneHintElement->GetGameObject()->SetActive(true);
  _standaloneHintElement->Show(std::move(term), std::move(doubleTapTerm));
}

Task<> TutorialWindow::EnableIrisShot(UIElementId elementId, CancellationToken token) {
  DisableIrisShot();
  const auto own = _setIrisShot.Begin(DisableToken());
  // The wait listens to its own token, and the caller's is passed on to it, so either can end it.
  // Cancelling touches only the wait: an iris shot already on screen stays until DisableIrisShot.
  const auto cancel = token.Register([this] { _setIrisShot.Cancel(); });
  if (const auto element = co_await FindUIObject(elementId, own)) _cutOut->SetTarget(element);
}

void TutorialWindow::DisableIrisShot() {
  _setIrisShot.Cancel();
  _cutOut->GetGameObject()->SetActive(false);
}

void TutorialWindow::OnDisable() {
  _finger->Disable();
  _dialogueWindow->HideImmediately();
  _navigationArrowElement->Hide();
  _ring->Disable();
  _selectionArea->Disable();
  _invisibleBackground->Disable();
  _cutOut->GetGameObject()->SetActive(false);
  HideStandaloneHint();
  CleanBubbles();
  // Both variants are hidden, whichever of them SetGesture had chosen.
  for (const auto& gesture :
       {_gestureMoveCamera, _gestureZoomInOut, _gestureMoveCameraStandalone, _gestureZoomInOutStandalone})
    SetVisible(gesture, false);
}

void TutorialWindow::Visit(Fields& fields) {
  fields("_cutOut", _cutOut);
  fields("_finger", _finger);
  fields("_dialogueWindow", _dialogueWindow);
  fields("_navigationArrowElement", _navigationArrowElement);
  fields("_ring", _ring);
  fields("_selectionArea", _selectionArea);
  fields("_tutorialBubble", _tutorialBubble);
  fields("_invisibleBackground", _invisibleBackground);
  fields("_panelForObjectDetection", _panelForObjectDetection);
  fields("_gestureMoveCamera", _gestureMoveCamera);
  fields("_gestureZoomInOut", _gestureZoomInOut);
  fields("_gestureMoveCameraStandalone", _gestureMoveCameraStandalone, "");
  fields("_gestureZoomInOutStandalone", _gestureZoomInOutStandalone, "");
  fields("_standaloneHintElement", _standaloneHintElement);
  fields("_missionHubElement", _missionHubElement);
}

void RegisterTutorialWindow(ContainerBuilder& builder) {
  RegisterGuidanceElementClasses();
  ComponentClasses::Register<TutorialWindow, DialogueWindow, StandaloneHintElement, MissionHubElement>();
  AssetTypes::Register<MissionData>();
  RegisterSharedViewLoader<TutorialWindow, ITutorialWindow>(builder, "Tutorial/Window");
}

}  // namespace game::tutorial
