#include "battle/views/sim_prediction_culling_updater.h"

#include "battle/camera/home_camera_controller.h"
#include "platform/lockstep/culling_system.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/lockstep_view/session_runner.h"

namespace game::views {

void SimPredictionCullingUpdater::Visit(Fields& fields) { fields("_cameraController", _cameraController, "."); }

void SimPredictionCullingUpdater::OnLateFrame() {
  const auto runner = lockstep::SessionRunner::Default();
  if (!runner || !runner->IsRunning()) return;
  _cameraController->ProjectFrustumOnGround();
  const auto corner = _cameraController->GetProjectedOnGroundCorner(0);
  const auto centre = Lerp(corner, _cameraController->GetProjectedOnGroundCorner(2), 0.5f);
  lockstep::CullingSystem::Of(runner->Game().VerifiedFrame())
      .SetPredictionArea(lockstep::ToFPVector3(centre).XZ(), lockstep::ToFP(Distance(corner, centre)));
}

}  // namespace game::views
