/*
 * Finds points of the ground under the middle of the view or under the mouse, and shows the former
 * with a marker that can be switched on and off. The marker follows the camera from frame to frame
 * and turns to the mouse while R is held. Its place and rotation can be read from outside, and the
 * camera can be moved to look at a given point. At most one marker exists at a time, held in
 * s_marker.
 */
#include "tools/pathfinding/pathfinding_cheat_utils.h"

#include <array>
#include <cmath>
#include <numbers>

#include "platform/input/mouse.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/game_object.h"
#include "platform/ui/keyboard.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"
#include "platform/world/mesh_renderer.h"

namespace game {
namespace {

using lockstep::FPVector3;
using lockstep::ToVector3;

// The last of the nearest hits that is ground.
FPVector3 RayToGround(const Ray& ray) {
  // Takes in at most 10 hits. If none of them is ground, the point keeps its default value, and
  // callers can't tell this from a real hit.
  std::array<RaycastHit, 10> hits;
  Vector3 point;
  for (const auto& hit : Raycasts::All(ray, hits))
    if (hit.collider->GetGameObject()->Tag == "Ground") point = hit.point;
  return lockstep::ToFPVector3(point);
}

// A blue capsule of the diameter 1 along y, whose caps lie so far apart. At 0 it is a sphere.
Geometry MakeCapsule(float length) {
  constexpr int kSteps = 12;
  const auto at = [length](int ring, int step) {
    // The rings 6 and 7 both lie on the equator, one for each cap, and the quads between them form
    // the straight side. At length 0 that strip has no height.
    const bool isTop = ring <= kSteps / 2;
    const auto down = std::numbers::pi_v<float> * static_cast<float>(isTop ? ring : ring - 1) / kSteps;
    const auto around = 2 * std::numbers::pi_v<float> * static_cast<float>(step) / kSteps;
    const Vector3 normal{std::sin(down) * std::cos(around), std::cos(down), std::sin(down) * std::sin(around)};
    return MeshVertex{normal * 0.5f + kVectorUp * (isTop ? length / 2 : -length / 2), normal, {0, 0, 255, 0}};
  };
  Geometry geometry;
  for (int ring = 0; ring <= kSteps; ++ring)
    for (int step = 0; step < kSteps; ++step)
      geometry.AddQuad(at(ring, step), at(ring, step + 1), at(ring + 1, step + 1), at(ring + 1, step));
  return geometry;
}

class Marker final : public Component {
 protected:
  void OnWake() override {
    AddPart("Sphere", 0)->SetLocalScale({5, 5, 5});
    const auto nose = AddPart("Capsule", 1);
    // The capsule is 2 long before scaling, so it becomes 8 long and 3 wide. Laid along z and
    // moved by 2 it reaches from -2 to 6, and sticks out 3.5 from the sphere, whose radius is 2.5.
    nose->SetLocalScale({3, 4, 3});
    nose->SetLocalPosition({0, 0, 2});
    nose->SetLocalAngles({90, 0, 0});
    // Puts the marker in its place at once, without waiting for the next frame.
    OnFrame();
  }

  void OnFrame() override {
    const auto position = ToVector3(PathfindingCheatUtils::GetMapPointFromCamera());
    GetTransform()->SetPosition(position);
    if (!Keyboard::IsPressed(Key::R)) return;
    const auto mouse = ToVector3(PathfindingCheatUtils::GetMouseGroundPoint());
    // Looks at the mouse's point at the marker's own height, so that it turns without tilting on
    // slopes.
    GetTransform()->LookAt({mouse.x, position.y, mouse.z});
  }

 private:
  Ref<Transform> AddPart(const std::string& name, float length) {
    const auto part = GameObject::Create(name, GetTransform());
    part->AddComponent<MeshRenderer>()->SetMesh(New<Mesh>(name, MakeCapsule(length)));
    return part->GetTransform();
  }
};

Ref<GameObject> s_marker;

}  // namespace

void PathfindingCheatUtils::ToggleMarker() {
  // s_marker is emptied in the same step, so the next call makes a new marker.
  if (s_marker) return Destroy(std::exchange(s_marker, nullptr));
  s_marker = GameObject::Create("Marker");
  s_marker->AddComponent<Marker>();
}

std::pair<Vector3, Quaternion> PathfindingCheatUtils::GetMarkerPosition() {
  // Without a marker the point under the middle of the view serves, with a default rotation.
  if (!s_marker) return {ToVector3(GetMapPointFromCamera()), {}};
  return {s_marker->GetTransform()->Position(), s_marker->GetTransform()->Rotation()};
}

FPVector3 PathfindingCheatUtils::GetMapPointFromCamera() {
  const auto camera = Camera::Main();
  return camera ? RayToGround(camera->ViewportPointToRay({0.5f, 0.5f})) : FPVector3();
}

FPVector3 PathfindingCheatUtils::GetMouseGroundPoint() {
  const auto camera = Camera::Main();
  return camera ? RayToGround(camera->ScreenPointToRay(Mouse::Position())) : FPVector3();
}

void PathfindingCheatUtils::MoveCameraToMapPoint(FPVector3 mapPoint) {
  const auto camera = Camera::Main();
  if (!camera) return;
  const auto transform = camera->GetTransform();
  // Shifts the camera by the way from the point it looks at to the wanted one, and keeps its
  // angles. If it looks at x 10 and 30 is wanted, it moves by 20. A difference in height is added
  // too.
  transform->SetPosition(transform->Position() + ToVector3(mapPoint - GetMapPointFromCamera()));
}

}  // namespace game
