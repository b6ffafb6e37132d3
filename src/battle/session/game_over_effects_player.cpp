/*
 * Plays the closing effects one after another, with waits between them taken from the
 * configuration. For a loss by points the camera goes to the strategic point first and the wave
 * runs there; then, as for lost buildings, it goes to the headquarters, which is destroyed. A view
 * that is missing skips its own part and not the rest.
 */
#include "battle/session/game_over_effects_player.h"

#include "battle/camera/camera_extensions.h"
#include "battle/camera/home_camera_controller.h"
#include "battle/views/building_view.h"
#include "battle/views/capture_point_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "platform/lockstep/session.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/buildings/building_systems.h"

namespace game::session {
namespace {

using camera::CameraExtensions;
using simulation::DefeatReason;

// The map's bounds can keep the camera from its target.
constexpr std::chrono::seconds kLongestCameraMove{3};

}  // namespace

Task<> GameOverEffectsPlayer::Show(const lockstep::Session* game, DefeatReason defeatReason, std::uint8_t teamIdx) {
  const bool isOutOfPoints = defeatReason == DefeatReason::OutOfPoints;
  if (!isOutOfPoints && defeatReason != DefeatReason::LostBuildings) co_return;
  const auto& frame = game->VerifiedFrame();
  // Both views are looked up before the first wait, because the game may be gone after it.
  const auto commandCenter =
      _entityViewUpdater->GetView<views::BuildingView>(simulation::GetHeadquarterPosition(frame, teamIdx));

  if (const auto point =
          isOutOfPoints ? _entityViewUpdater->GetView(simulation::GetStrategicPoint(frame, teamIdx)) : nullptr) {
    co_await CameraMovingAt(point->GetTransform()->Position());
    if (const auto capturePoint = point->As<views::CapturePointView>()) capturePoint->OnRadioWave(teamIdx);
    co_await Wait(_endFightConfig.WaitingVfxWaveInMillSec);
  }
  // Without a headquarters view this returns at once, and the last wait still runs.
  co_await DestroyCommandCenter(commandCenter, isOutOfPoints);
  co_await Wait(_endFightConfig.WaitingVfxHeadquarterDeathInMillSec);
}

Task<> GameOverEffectsPlayer::DestroyCommandCenter(Ref<views::BuildingView> commandCenter, bool withRockets) {
  if (!commandCenter) co_return;
  // The destruction starts before the camera moves, so it is already under way when the
  // headquarters comes into sight.
  commandCenter->ShowDestructionAppearance(withRockets);
  co_await CameraMovingAt(commandCenter->GetTransform()->Position());
  co_await Wait(_endFightConfig.CameraShakeDelayInMillSec);
  CameraExtensions::ShakeHq();
}

Task<> GameOverEffectsPlayer::CameraMovingAt(Vector3 targetPosition) {
  camera::HomeCameraController::Instance()->LookAt(targetPosition, false, true);
  // The lambda may hold the position by reference, since the parameter is a copy that lives in the
  // coroutine until the wait is over.
  co_await WaitUntil([&] { return CameraExtensions::IsObjectOnScreen(targetPosition, true); }, kLongestCameraMove,
                     _token);
}

Task<> GameOverEffectsPlayer::Wait(int milliseconds) {
  co_await Delay(std::chrono::milliseconds(milliseconds), _token);
}

}  // namespace game::session
