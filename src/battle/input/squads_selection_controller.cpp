/*
 * Turns a two-finger or mouse gesture into a selection of squads by rectangle. The first gesture
 * event in the default state starts it, remembers the squads to keep and may hold the camera
 * still; this event and the later ones recompute the rectangle and pass the squads inside to the
 * selector. The end of the gesture returns the camera's input and the default state. The input's
 * state machine decides whether events are taken, while _isSelecting remembers that there is
 * something to undo.
 */
#include "battle/input/squads_selection_controller.h"

#include <algorithm>

#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/battle_hud.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/input/input_components.h"
#include "battle/input/standalone_input_controller.h"
#include "battle/views/squad_view.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "platform/world/camera.h"
#include "services/app/taptic_manager.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/visual/visual_config.h"

namespace game::input {
namespace {

using battle::Gesture;
using battle::GestureProcessEvent;

Vector2 MidpointOf(const GestureProcessEvent& event) {
  return Lerp(event.fingerPosition1, event.fingerPosition2, 0.5f);
}

// The mouse's rectangle is told from a real pinch only by the standalone controller being enabled;
// the gesture is the same for both.
bool IsMouseRectangle(const GestureProcessEvent& event) {
  return event.gesture == Gesture::TwoFingerPinchSelection && StandaloneInputController::IsEnabled();
}

// The corners may come in any order, as a rectangle can be drawn in any direction: with x from 300
// to 100, a point at 200 is inside. Points on the edges count too.
bool Contains(const SelectionRect& rect, Vector2 point) {
  const auto isBetween = [](float a, float value, float b) {
    return value >= std::min(a, b) && value <= std::max(a, b);
  };
  return isBetween(rect.first.x, point.x, rect.second.x) && isBetween(rect.first.y, point.y, rect.second.y);
}

// A click on a squad's plate or feet must not select it twice.
bool IsTremblingClick(const SelectionRect& rect) {
  const auto desktop = StandaloneInputController::Find();
  return desktop && desktop->IsWithinClick(rect.first, rect.second);
}

// A squad counts by its plate or by its place on the ground.
std::vector<SquadRef> SquadsInside(const SelectionRect& rect, const battle::BattleObjectsContainer& objects) {
  const auto hud = battle::IBattleHud::Find();
  const auto camera = Camera::Main();
  std::vector<SquadRef> squads;
  for (const auto squad : objects.SquadViews()) {
    // Squads that are still to appear or sit in a carrier are left out, although the selector
    // itself would accept them.
    if (!Selector::CanSelect(squad, false) || squad->IsDelayedAppearing() || squad->IsInCarrier()) continue;
    const auto plate = hud ? hud->TryGetPlatePosition(*squad) : std::nullopt;
    const auto position = squad->GetTransform()->Position();
    // The height is set to zero, so what is tested is the point at ground level below the squad.
    const auto ground = camera->WorldToScreenPoint({position.x, 0, position.z});
    if ((plate && Contains(rect, *plate)) || Contains(rect, {ground.x, ground.y})) squads.push_back(squad);
  }
  return squads;
}

// Only the mouse can leave the camera free, and then only if the feature is active or there is no
// flag service to ask. Fingers always hold it still.
bool MayCameraMoveDuring(const GestureProcessEvent& event) {
  std::shared_ptr<IFeatureFlags> flags;
  return IsMouseRectangle(event) &&
         (!GlobalServices::TryGet(flags) || flags->IsActive(FeatureNames::standaloneCameraMovementOnSelectionRect));
}

void SetCameraInput(bool isActive) {
  if (const auto camera = camera::HomeCameraController::Instance()) camera->SetActiveInput(isActive);
}

}  // namespace

SquadsSelectionController::SquadsSelectionController(InputComponents& input) : _input(input) {
  input.dispatcher.Subscribe<GestureProcessEvent>(this, &SquadsSelectionController::OnGesture);
  input.dispatcher.Subscribe<battle::GestureEndEvent>(this, &SquadsSelectionController::OnGestureEnd);
}

void SquadsSelectionController::OnGesture(const GestureProcessEvent& event) {
  if (event.gesture == Gesture::Zoom || !_input.blocker.allowRectangleSelection.Invoke()) return;
  // The state is read again on the next line, so the event that starts a selection is also its
  // first step. In other states, such as setting a rally point, the gesture is ignored.
  if (_input.stateChanger.CurrentState() == InputState::Default) StartSelection(event);
  if (_input.stateChanger.CurrentState() == InputState::RectSquadsSelection) ProcessSelection(event);
}

// Whatever has happened to the input's state or its conditions meanwhile, the camera gets its input back.
void SquadsSelectionController::OnGestureEnd(const battle::GestureEndEvent& /*event*/) {
  // Gestures that never started a selection end here, so they can't switch on a camera input that
  // something else has switched off.
  if (!std::exchange(_isSelecting, false)) return;
  SetCameraInput(true);
  if (_input.stateChanger.CurrentState() == InputState::RectSquadsSelection)
    _input.stateChanger.ChangeState(InputState::Default);
  ++BattleAnalytics::BattleStats().buttonClicked.selectFrame;
}

void SquadsSelectionController::StartSelection(const GestureProcessEvent& event) {
  _isSelecting = true;
  _dragStart = MidpointOf(event);
  // A copy taken at the start, because each step replaces the selector's own list.
  _joined = _input.selector.AdditiveSelection ? _input.selector.SelectedSquads() : std::vector<SquadRef>();
  _input.stateChanger.ChangeState(InputState::RectSquadsSelection);
  if (!MayCameraMoveDuring(event)) SetCameraInput(false);
  TapticManager::PlayTaptic(VisualConfigProvider::TapticConfig().rectangleSelectionTapticConfig);
  ++BattleAnalytics::BattleStats().buttonClicked.selectFrame;
}

// An empty rectangle of the mouse keeps the selection: every click that trembles draws one.
void SquadsSelectionController::ProcessSelection(const GestureProcessEvent& event) {
  // Two fingers dragged from a midpoint of (200, 300) to one of (500, 600) span exactly these two
  // points, however far apart the fingers are. The rectangle is stored before the return below, so
  // it can be drawn even when it selects nothing.
  _rect = event.gesture == Gesture::TwoFingerDragSelection
              ? SelectionRect(_dragStart, MidpointOf(event))
              : SelectionRect(event.fingerPosition1, event.fingerPosition2);
  const auto inside = SquadsInside(_rect, *_input.objects);
  if (IsMouseRectangle(event) && (inside.empty() || IsTremblingClick(_rect))) return;
  // The drag may last long enough for a kept squad to die, so they are checked at each step;
  // retreating ones stay.
  std::erase_if(_joined, [](SquadRef squad) { return !Selector::CanSelect(squad, true); });
  auto squads = _joined;
  for (const auto squad : inside)
    if (std::ranges::count(squads, squad) == 0) squads.push_back(squad);
  // Not additive, since the kept squads are already in the list. That lets squads drop out as the
  // rectangle shrinks: with A kept, covering B gives A and B, and leaving B again by touch gives A
  // alone.
  _input.selector.SelectUnits(squads, false, true);
  // Ending the additive mode at the first step doesn't hurt the later ones, which rely on the kept
  // squads and not on the flag.
  _input.selector.EndAdditiveSelection();
  _input.groupDispatcher.SelectGroup(GroupDispatcher::kNoGroup);
}

}  // namespace game::input
