/*
 * Applies the map part of a tutorial step to the running battle and takes it back afterwards.
 * Activation sets blockers, locks the squad controls, moves the camera, limits move orders to a
 * box and starts a pulse on the minimap; finishing undoes all of this except the camera's place
 * and zoom. What has to be undone is remembered in members, because finishing gets no step data. A
 * second activation would overwrite them, so each step has to be finished before the next one is
 * activated.
 */
#include "tutorial/steps/map_controller.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "battle/camera/home_camera_controller.h"
#include "battle/input/input_controller.h"
#include "battle/input/standalone_input_controller.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "battle/notifications/ui_minimap_notifications.h"
#include "battle/views/view_helpers.h"
#include "platform/lockstep/session.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/combat/entity_filter_checker.h"
#include "tutorial/nodes/blockers.h"
#include "tutorial/steps/entity_position_finder.h"
#include "ui/windows/ui_service.h"

namespace game::tutorial {
namespace {

// Pairs a flag of the step data with the blocker made for it. A flag without a row here gets no
// blocker.
constexpr std::pair<BlockElements, BlockerType> kBlockers[] = {
    {BlockElements::Camera, BlockerType::Camera},
    {BlockElements::SquadSelection, BlockerType::SquadSelection},
    {BlockElements::BuildingSelectionThroughScene, BlockerType::BuildingSelection},
    {BlockElements::GroundClicking, BlockerType::GroundClicking},
    {BlockElements::BotLogic, BlockerType::Bot},
    {BlockElements::VictoryPoints, BlockerType::VictoryPoints},
    {BlockElements::MisclickClose, BlockerType::MisclickClose},
    {BlockElements::TapOfTapHoldTrigger, BlockerType::TapOfTapHoldTrigger},
    {BlockElements::HoldOfTapHoldTrigger, BlockerType::HoldOfTapHoldTrigger},
    {BlockElements::Notifications, BlockerType::Notifications},
    {BlockElements::HideTooltipSquad, BlockerType::HideTooltipSquad},
    {BlockElements::SquadSelectionEnemy, BlockerType::SquadSelectionEnemy},
    {BlockElements::BuildingSelectionEnemy, BlockerType::BuildingSelectionEnemy},
};

// The full height of the box for orders: a point may lie up to 5 above or below the centre.
constexpr float kRegionHeight = 10;

// Whether the battle waits for the player, who needs his squads.
bool IsHeldFor(const TutorialMapData& data) {
  return HasFlagNoBoxing(data.blockElements, BlockElements::VictoryPoints) || data.fingerType == FingerType::RightMouse;
}

// Neither a key nor the button for dismissing them takes them from him.
void LockSquads(bool areLocked) {
  static constexpr UIElementId kButtons[] = {UIElementId::TroopsFeatureDisband};
  UIService::SetInteractUIElements(kButtons, !areLocked);
  static const std::string kKeys[] = {"DeselectAll", "DisbandUnit", "Retreat"};
  const auto input = input::StandaloneInputController::Find();
  // The button above is switched in any case; only the keys depend on this controller.
  if (!input) return;
  areLocked ? input->Blocker().BlockActions(kKeys) : input->Blocker().UnblockActions(kKeys);
}

// Groups are alternatives, while the filters within a group must all pass: with {A, B} or {C}, an
// entity needs both A and B, or just C. A target without groups accepts any entity.
bool PassesFilters(const TutorialMapData::Target& target, lockstep::EntityRef entity) {
  const auto& frame = views::RunningGame()->PredictedFrame();
  const auto passes = [&](const auto& filter) {
    // A filter that the frame doesn't have counts as failed, and its whole group with it.
    const auto* const data = frame.Find(filter);
    return data && simulation::CheckFilter(frame, entity, *data);
  };
  return target.filtersOr.empty() || std::ranges::any_of(target.filtersOr, [&](const auto& group) {
           return std::ranges::all_of(group.filtersAnd, passes);
         });
}

}  // namespace

void TutorialMapController::ActivateMapTutorialStep(Ref<TutorialMapData> data) {
  if (!data) return;
  for (const auto& [element, type] : kBlockers) {
    if (!HasFlagNoBoxing(data->blockElements, element)) continue;
    const auto blocker = MakeBlocker(type);
    blocker->SetBlocked(true);
    _blocked[element] = blocker;
  }
  _areSquadsLocked = IsHeldFor(*data);
  if (_areSquadsLocked) LockSquads(true);
  SetLookCameraAt(*data);
  // A zoom of 0 means that the step leaves the zoom as it is. The movement isn't waited for.
  if (const auto camera = camera::HomeCameraController::Instance(); camera && data->zoom != 0)
    camera->SetCameraZoomSmoothly(data->zoom).Forget();
  LimitOrders(*data);
  if (data->minimapPosition != Vector3() || !data->minimapTarget.MetaConnector.IsNone()) PulseOnMinimap(data).Forget();
}

// The members are emptied as they are undone, so a second call, or one after a step without map
// data, releases nothing twice.
void TutorialMapController::FinishMapTutorialStep() {
  if (std::exchange(_areSquadsLocked, false)) LockSquads(false);
  for (const auto& [element, blocker] : std::exchange(_blocked, {})) blocker->SetBlocked(false);
  _allowMoveTo.End();
  _pulses.Cancel();
}

// A point that rounds to the map's origin stands for none.
void TutorialMapController::SetLookCameraAt(const TutorialMapData& data) const {
  const auto camera = camera::HomeCameraController::Instance();
  if (!camera) return;
  const auto& point = data.cameraPosition;
  // For example (0.4, 0, -0.3) gives way to the target, while (0.6, 0, 0) is looked at.
  if (std::nearbyint(point.x) != 0 || std::nearbyint(point.y) != 0 || std::nearbyint(point.z) != 0)
    return camera->LookAt(point, false, true);
  if (data.cameraTarget.MetaConnector.IsNone()) return;
  EntityPositionFinder finder(data.cameraTarget, {});
  const auto position = finder.GetPosition();
  // Tried just once: if the entity has no position now or fails the filters, the camera stays
  // where it is.
  if (position && PassesFilters(data.cameraTarget, finder.Find()))
    camera->LookAt(*position + data.cameraTarget.mapFingerOffset, false, true);
}

void TutorialMapController::LimitOrders(const TutorialMapData& data) {
  const auto input = input::InputController::Find();
  if (!input || data.blockPosition == Vector3() || data.blockBound == Vector2()) return;
  // The values are copied into the check, which outlives this call. The size is a full extent and
  // its y runs along the map's z: with centre.x 20 and size.x 8, x may go from 16 to 24.
  _allowMoveTo = input->componentsBlocker->allowMoveTo.Subscribe(
      [centre = data.blockPosition, size = data.blockBound, allowed = data.allowMoveMode](const Vector3& point,
                                                                                          input::MoveMode mode) {
        return input::MoveModeExtension::IsAllowed(mode, static_cast<int>(allowed)) &&
               std::abs(point.x - centre.x) <= size.x / 2 && std::abs(point.z - centre.z) <= size.y / 2 &&
               std::abs(point.y - centre.y) <= kRegionHeight / 2;
      });
}

Task<> TutorialMapController::PulseOnMinimap(Ref<TutorialMapData> data) {
  const auto token = _pulses.Begin();
  EntityPositionFinder finder(data->minimapTarget, data->minimapPosition);
  notifications::Notification ping;
  ping.data.minimapColor = data->minimapColor;
  // Ends when the battle's notifications are gone, or at the wait below once FinishMapTutorialStep
  // has cancelled the token.
  while (const auto widget = notifications::UIGameplayNotificationsController::Instance()) {
    // Asked anew in each round, so the ping follows a target that moves. A round without a
    // position shows nothing, but the loop goes on.
    if (const auto position = finder.GetPosition()) {
      ping.position = *position;
      widget->MinimapNotification()->ShowNotification(ping);
    }
    co_await DelaySeconds(data->minimapPeriod, token);
  }
}

}  // namespace game::tutorial
