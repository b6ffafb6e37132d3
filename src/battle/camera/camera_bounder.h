// The bounds of the battle camera, and the ground that it sees.
#pragma once

#include <array>
#include <optional>

#include "platform/scene/ref.h"
#include "platform/scene/space_math.h"

namespace game {
class Camera;
class Transform;
}  // namespace game

namespace game::camera {

class ZoomProcessorStrategy;

class FrustumCornersProjector {
 public:
  static constexpr int kCornersCount = 4;

  FrustumCornersProjector(Ref<Camera> camera, float groundHeight) : _camera(camera), _groundHeight(groundHeight) {}

  // The ray must not be level.
  static Vector3 GetPointAtHeight(const Ray& ray, float height);
  Vector3 GetPointAtGround(const Ray& ray) const { return GetPointAtHeight(ray, _groundHeight); }

  // Corners count from the bottom left, anticlockwise. On the ground they lie as of the last projection.
  void ProjectFrustumOnGround();
  Vector3 GetCorner(int index) const { return _projectedCorners.at(static_cast<std::size_t>(index)); }
  static Vector2 GetViewportCorner(int index);

 private:
  Ref<Camera> _camera;
  float _groundHeight;
  std::array<Vector3, kCornersCount> _projectedCorners;
};

// Keeps the rig where the middle of the ground in view lies on the map.
class CameraBounder {
 public:
  CameraBounder(Ref<Transform> rig, const ZoomProcessorStrategy& zoom, FrustumCornersProjector& projector,
                const Bounds& mapBounds)
      : _rig(rig), _zoom(zoom), _projector(projector), _mapBounds(mapBounds) {}

  Vector3 ClampByBorders(const Vector3& rigPosition);
  const Bounds& GetCameraBounds();  // follows the zoom by itself
  void UpdateCameraBounds();        // after the rig was turned

 private:
  Ref<Transform> _rig;
  const ZoomProcessorStrategy& _zoom;
  FrustumCornersProjector& _projector;
  Bounds _mapBounds;
  Bounds _cameraBounds;
  std::optional<float> _zoomOfBounds;
};

}  // namespace game::camera
