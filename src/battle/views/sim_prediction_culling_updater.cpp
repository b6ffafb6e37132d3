#include "battle/views/sim_prediction_culling_updater.h"

#include <algorithm>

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
  const auto corner = [this](int index) { return _cameraController->GetProjectedOnGroundCorner(index); };
  const auto centre = Lerp(corner(0), corner(2), 0.5f);
  // The ground in view is wider far away than near by, so that not all corners are equally far from there.
  float radius = 0;
  for (int i = 0; i < camera::FrustumCornersProjector::kCornersCount; ++i)
    radius = std::max(radius, Distance(corner(i), centre));
  lockstep::CullingSystem::Of(runner->Game().VerifiedFrame())
      .SetPredictionArea(lockstep::ToFPVector3(centre).XZ(), lockstep::ToFP(radius));
}

}  // namespace game::views
