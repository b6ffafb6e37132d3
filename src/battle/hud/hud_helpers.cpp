/*
 * Connects the HUD's controls with the battle, the input controller, the camera and the tooltips.
 * These are looked up anew at each call and nothing is kept between calls, so a control may ask at
 * a time when one of them is absent: the call then does nothing or returns an empty result.
 */
#include "battle/hud/hud_helpers.h"

#include "battle/camera/camera_extensions.h"
#include "battle/camera/plane_targeting_util.h"
#include "battle/input/input_helper.h"
#include "platform/ui/pointer.h"
#include "platform/world/camera.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::hud {

void Send(const lockstep::Command& command) {
  if (const auto battle = LocalBattle::Find()) battle->game.SendCommand(command);
}

std::vector<input::SquadRef> SelectedSquads() {
  const auto input = InputController::Find();
  if (!input) return {};
  auto squads = input->SelectedSquads();
  // Leaves no null behind, so callers may dereference each entry.
  std::erase(squads, nullptr);
  return squads;
}

std::optional<Vector3> GroundUnder(Vector2 screenPoint) {
  const auto camera = camera::CameraExtensions::GetCamera();
  return camera ? camera::PlaneTargetingUtil::RaycastPlane(screenPoint, *camera) : std::nullopt;
}

void PlaceAbove(const SceneObject& element, const SceneObject& object) {
  const auto camera = camera::CameraExtensions::GetCamera();
  if (!camera) return;
  const auto transform = object.GetTransform();
  // The offset follows the object's own up axis, so it tilts with the object.
  const auto point = camera->WorldToScreenPoint(transform->Position() + transform->Up());
  element.GetTransform()->SetPosition({point.x, point.y, 0});
}

void SendButtonNeed(UIElementId id) { input::InputHelper::SendButtonClicked(id); }

void AnnounceSelected(Ref<Component> button) {
  UIService::RaiseNew<BattleDoubleStateButtonSelected>([&](auto& event) { event.sender = button; });
}

bool MayUnselect(const SceneObject& button) {
  const auto input = InputController::Find();
  if (input && !input->componentsBlocker->allowHideTooltipSquad.Invoke()) return false;
  const auto pressed = PointerInput::Selected();
  // With nothing pressed the answer is yes. A press on a child of the button, such as its icon,
  // counts as one on the button itself.
  return !pressed || (pressed != button.GetGameObject() && !pressed->GetTransform()->IsBelow(button.GetTransform()));
}

Vector3 TooltipPosition(const SceneObject& element, const Vector3& offset) {
  return element.GetTransform()->TransformPoint(offset);
}

void HideHoverTooltips() {
  std::shared_ptr<ITooltipSystem> tooltips;
  if (GlobalServices::TryGet(tooltips) && StandaloneInputController::IsEnabled()) tooltips->HideTooltips();
}

}  // namespace game::hud
