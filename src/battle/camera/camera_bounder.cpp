/*
 * Limits the rig so that the middle of the visible ground stays on the map. The projector finds
 * where the view's corners meet the ground, and the bounder turns that into shifted map bounds,
 * which it keeps until the zoom changes.
 */
#include "battle/camera/camera_bounder.h"

#include "battle/camera/zoom_processor_strategy.h"
#include "platform/scene/transform.h"
#include "platform/world/camera.h"

namespace game::camera {

Vector3 FrustumCornersProjector::GetPointAtHeight(const Ray& ray, float height) {
  // From height 10 with a direction.y of -0.5, the ground at 0 is 10 / 0.5 = 20 along the ray.
  return ray.GetPoint((ray.origin.y - height) / -ray.direction.y);
}

void FrustumCornersProjector::ProjectFrustumOnGround() {
  for (int index = 0; auto& corner : _projectedCorners)
    corner = GetPointAtGround(_camera->ViewportPointToRay(GetViewportCorner(index++)));
}

Vector2 FrustumCornersProjector::GetViewportCorner(int index) {
  constexpr std::array<Vector2, kCornersCount> kCorners{{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
  return kCorners.at(static_cast<std::size_t>(index));
}

Vector3 CameraBounder::ClampByBorders(const Vector3& rigPosition) {
  const auto& bounds = GetCameraBounds();
  return {std::clamp(rigPosition.x, bounds.Min().x, bounds.Max().x), rigPosition.y,
          std::clamp(rigPosition.z, bounds.Min().z, bounds.Max().z)};
}

const Bounds& CameraBounder::GetCameraBounds() {
  if (!_zoomOfBounds || std::abs(*_zoomOfBounds - _zoom.GetCurrentValue()) >= 0.01f) UpdateCameraBounds();
  return _cameraBounds;
}

void CameraBounder::UpdateCameraBounds() {
  _projector.ProjectFrustumOnGround();
  Vector3 middle;
  for (int corner = 0; corner < FrustumCornersProjector::kCornersCount; ++corner)
    middle += _projector.GetCorner(corner) / FrustumCornersProjector::kCornersCount;
  // If the middle lies 15 ahead of the rig, the bounds move 15 back; only then does clamping the
  // rig clamp the middle.
  const auto shift = _rig->Position() - middle;
  _cameraBounds = {_mapBounds.center + Vector3{shift.x, 0, shift.z}, _mapBounds.extents};
  _zoomOfBounds = _zoom.GetCurrentValue();
}

}  // namespace game::camera
