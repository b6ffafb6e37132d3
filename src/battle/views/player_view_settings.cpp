/*
 * Turns the home camera, moves it to the view that the map gives for this session and then sets up
 * its zoom; without a camera it does nothing.
 */
#include "battle/views/player_view_settings.h"

#include "battle/camera/home_camera_controller.h"
#include "ui/visual/map_looks.h"

namespace game::views {

void PlayerViewSettings::InitializeCameraView(const lockstep::Session& game) {
  const auto camera = camera::HomeCameraController::Instance();
  if (!camera) return;
  const auto view = MapViewDataResolver::GetCameraViewData(game);
  camera->Rotate(view.Rotation);
  camera->LookAt(view.Position, true, true);
  camera->InitializeZoom();
}

}  // namespace game::views
