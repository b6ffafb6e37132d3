// Colliders for rays, to pick with the pointer and to find the ground. The battle's rules have physics of their own.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <span>

#include "platform/scene/component.h"
#include "platform/scene/space_math.h"
#include "platform/world/layers.h"

namespace game {

// Is hit while it is on, but not by a ray that begins inside it.
class BoxCollider final : public Component {
 public:
  Vector3 Center;
  Vector3 Size{1, 1, 1};

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  friend struct Raycasts;
  struct Entry {
    float distance;
    Vector3 normal;
  };
  std::optional<Entry> Enter(const Ray& ray) const;

  std::size_t _place = 0;  // in the list of all
};

struct RaycastHit {
  Ref<BoxCollider> collider;
  Ref<GameObject> object;  // that of the nearest rigid body at or above the collider, or else the collider's own
  Vector3 point;
  Vector3 normal;
  float distance = 0;
};

struct Raycasts {
  static constexpr float kEndless = std::numeric_limits<float>::infinity();

  static std::optional<RaycastHit> Nearest(const Ray& ray, LayerMask mask = Layers::kDefaultRaycast,
                                           float maxDistance = kEndless);
  // Fills the buffer with the nearest hits, nearest first, and returns the part of it that is filled.
  static std::span<RaycastHit> All(const Ray& ray, std::span<RaycastHit> buffer,
                                   LayerMask mask = Layers::kDefaultRaycast, float maxDistance = kEndless);
};

// An impulse acts at once; a force or an acceleration acts for one fixed step.
enum class ForceMode : std::uint8_t { Force, Acceleration, Impulse };

// Lets its object fly, tumble and come to rest on the terrain. Bodies don't meet each other.
class RigidBody final : public Component {
 public:
  float Mass = 1;
  Vector3 Velocity;
  Vector3 FreeAxes{1, 1, 1};  // 0 for an axis along which it doesn't move
  bool IsRotationFrozen = false;

  void AddForce(const Vector3& force, ForceMode mode = ForceMode::Force);
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;

 private:
  float _floor = 0;
};

}  // namespace game
