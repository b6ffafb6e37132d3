/*
 * Turns touches and the left mouse button on the minimap into camera moves. Listen subscribes to
 * both sources, and they feed the same three steps: StartDrag decides whether a drag begins,
 * ProcessDrag moves the camera while it lasts, and EndDrag counts it. `_isDrag` ties them
 * together, so moves and releases that began elsewhere do nothing. Mouse moves have no
 * subscription and are polled in OnFrame.
 */
#include "battle/minimap/ui_minimap_input_controller.h"

#include <utility>

#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/desktop_input.h"
#include "battle/contracts/map_settings_holder.h"
#include "battle/widgets/battle_frame.h"
#include "framework/locators/find_service.h"
#include "platform/input/touches.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/space_math.h"
#include "platform/ui/canvas.h"
#include "services/guidance/game_triggers.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::minimap {
namespace {

using widgets::LocalBattle;

int FingerCount() { return static_cast<int>(Touches::Fingers().size()); }

}  // namespace

void UiMinimapInputController::Visit(Fields& fields) { fields("_uiObjectForClick", _uiObjectForClick, ""); }

void UiMinimapInputController::OnWake() {
  // Listen runs again when a session starts, and so looks up the desktop input anew, which may not
  // have been there when the object was enabled.
  lockstep::SessionRunner::Events()->started.Subscribe(this, &UiMinimapInputController::OnGameStarted);
}

void UiMinimapInputController::OnEnable() { Listen(); }

// Drops the subscriptions and the drag. A drag cut off here isn't counted, as it doesn't pass
// through EndDrag.
void UiMinimapInputController::OnDisable() {
  _pointers.clear();
  _isDrag = false;
}

void UiMinimapInputController::Listen() {
  // Listen may run twice, on enabling and on the game's start. Without clearing, one press would
  // be handled twice. An inactive object is left with no subscriptions.
  _pointers.clear();
  if (!IsActiveAndEnabled()) return;
  _pointers.push_back(Touches::FingerDowns().Subscribe([this](Finger& finger) {
    // A finger that went down on the battlefield can't start a drag by sliding over the minimap.
    if (finger.StartedOverGui) StartDrag(finger.ScreenPosition, FingerCount());
  }));
  _pointers.push_back(Touches::FingerUpdates().Subscribe(
      [this](Finger& finger) { ProcessDrag(finger.ScreenPosition, FingerCount()); }));
  _pointers.push_back(Touches::FingerUps().Subscribe([this](Finger&) { EndDrag(); }));

  auto* const desktop = FindService<battle::IDesktopInput>().get();
  if (!desktop || !desktop->IsMouseAvailable()) return;
  // The mouse passes as one finger, so it goes through the same checks as a touch.
  _pointers.push_back(
      desktop->OnMouseLeftButtonClickStarted.Subscribe([this, desktop] { StartDrag(desktop->MousePosition(), 1); }));
  _pointers.push_back(desktop->OnMouseLeftButtonClickCanceled.Subscribe([this, desktop] {
    ProcessDrag(desktop->MousePosition(), 1);  // The mouse may have moved since the last frame.
    EndDrag();
  }));
}

void UiMinimapInputController::OnFrame() {
  // The service is looked up only during a drag.
  if (const auto desktop = _isDrag ? FindService<battle::IDesktopInput>() : nullptr)
    ProcessDrag(desktop->MousePosition(), 1);
}

// Finds where the point lies in the rectangle as a fraction and takes the same fraction of the
// map's bounds; the rectangle's y becomes the world's z. A point at a quarter of the width, with
// bounds from -100 to 100 in x, gives x = -50. Without map settings the answer is nullopt as well.
std::optional<Vector3> UiMinimapInputController::TryConvertToWorldPosition(Vector2 screenPosition) const {
  const auto map = FindService<battle::IMapSettingsHolder>();
  const auto point = GetRect()->ToLocal(screenPosition);
  const auto area = GetRect()->LocalRect();
  if (!map || !point || !area.Contains(*point)) return std::nullopt;
  const auto bounds = map->GetBounds();
  return Vector3{Lerp(bounds.Min().x, bounds.Max().x, InverseLerp(area.Min().x, area.Max().x, point->x)),
                 bounds.center.y,
                 Lerp(bounds.Min().z, bounds.Max().z, InverseLerp(area.Min().y, area.Max().y, point->y))};
}

// A tutorial may have locked the minimap, and a key may have hidden the whole HUD.
bool UiMinimapInputController::IsInteractable() const {
  // Checks this object and its parents up to the root: one group that isn't interactable or lets
  // pointers through is enough to lock the minimap.
  for (auto object = GetTransform(); object; object = object->Parent())
    if (const auto group = object->GetComponent<CanvasGroup>();
        group && !(group->IsInteractable() && group->BlocksPointers()))
      return false;
  return true;
}

// Refuses a point beside the map, a second finger, a time without a fought battle and a locked
// minimap. The camera moves on the press itself, so a tap without any movement works too.
void UiMinimapInputController::StartDrag(Vector2 screenPosition, int fingerCount) {
  const auto place = TryConvertToWorldPosition(screenPosition);
  if (!place || fingerCount > 1 || !LocalBattle::FindFought() || !IsInteractable()) return;
  UIService::RaiseNew<MissClicked>([&](MissClicked& event) { event.position = screenPosition; });
  LookAt(*place);
  _isDrag = true;
}

// Does nothing while two fingers are down. Off the map the camera stays where it is, but the drag
// lives on and resumes when the pointer comes back.
void UiMinimapInputController::ProcessDrag(Vector2 screenPosition, int fingerCount) const {
  if (!_isDrag || fingerCount != 1 || !LocalBattle::FindFought()) return;
  if (const auto place = TryConvertToWorldPosition(screenPosition)) LookAt(*place);
}

// Runs when any finger is lifted, even one that never touched the minimap; the exchange makes it
// count a drag once and ignore the rest.
void UiMinimapInputController::EndDrag() {
  if (std::exchange(_isDrag, false)) ++BattleAnalytics::BattleStats().buttonClicked.miniMap;
}

void UiMinimapInputController::LookAt(const Vector3& place) const {
  if (const auto camera = camera::HomeCameraController::Instance()) camera->LookAt(place, true, false);
  // Fires with every camera move, so one drag may fire it many times.
  if (_uiObjectForClick) GameTriggersManager::Fire(ButtonClicked{_uiObjectForClick->Id()});
}

}  // namespace game::minimap
