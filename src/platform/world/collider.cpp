/*
 * Casts rays against a flat list of enabled boxes, and moves simple rigid bodies. Raycasts::All
 * asks each box whose layer is in the mask for its entry point and sorts the hits into the
 * caller's buffer; Nearest is the same search with room for one. A RigidBody doesn't test for
 * boxes as it moves: it casts one ray at the terrain when enabled, and OnFrame treats the height
 * found as a level floor.
 */
#include "platform/world/collider.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

constexpr float kGravity = 9.81f;
constexpr float kBounce = 0.3f;
constexpr float kFriction = 6;
constexpr float kTumble = 60;  // degrees for each metre that a body flies sideways

std::vector<BoxCollider*> s_colliders;

}  // namespace

void BoxCollider::OnEnable() {
  _place = s_colliders.size();
  s_colliders.push_back(this);
}

// The last collider fills the gap, which avoids a search but changes the order of the list. Its
// _place must follow it, or its own removal would hit the wrong entry.
void BoxCollider::OnDisable() {
  s_colliders.back()->_place = _place;
  s_colliders[_place] = s_colliders.back();
  s_colliders.pop_back();
}

void BoxCollider::Visit(Fields& fields) {
  fields("center", Center);
  fields("size", Size);
}

std::optional<BoxCollider::Entry> BoxCollider::Enter(const Ray& ray) const {
  const auto& place = GetTransform()->LocalToWorld();
  const auto toOwn = place.InversePlacement();
  if (!toOwn) return std::nullopt;
  const auto origin = toOwn->TransformPoint(ray.origin) - Center;
  // The direction isn't normalized here, so distances along it hold in the world too, whatever the
  // box's scale.
  const auto direction = toOwn->TransformVector(ray.direction);

  Entry entry{-Raycasts::kEndless, {}};
  auto exit = Raycasts::kEndless;
  for (const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
    // Half takes the sign of the direction, so -half is the side where the ray enters. For size 2,
    // origin -5 and direction 1, it enters at 4 and leaves at 6.
    const auto half = std::copysign(Size.*axis / 2, direction.*axis);
    if (direction.*axis == 0) {
      if (std::abs(origin.*axis) > std::abs(half)) return std::nullopt;
      continue;
    }
    if (const auto near = (-half - origin.*axis) / direction.*axis; near > entry.distance) {
      entry = {near, {}};
      entry.normal.*axis = direction.*axis > 0 ? -1 : 1;
    }
    exit = std::min(exit, (half - origin.*axis) / direction.*axis);
  }
  // A negative entry means that the box is behind the ray or that the ray begins inside it.
  if (entry.distance < 0 || entry.distance > exit) return std::nullopt;
  return Entry{entry.distance, Normalized(place.TransformVector(entry.normal))};
}

std::optional<RaycastHit> Raycasts::Nearest(const Ray& ray, LayerMask mask, float maxDistance) {
  RaycastHit hit;
  return All(ray, {&hit, 1}, mask, maxDistance).empty() ? std::nullopt : std::optional(hit);
}

std::span<RaycastHit> Raycasts::All(const Ray& ray, std::span<RaycastHit> buffer, LayerMask mask, float maxDistance) {
  std::size_t count = 0;
  for (auto* const collider : s_colliders) {
    if (!(Layers::MaskOf(collider->GetGameObject()->Layer) & mask)) continue;
    const auto entry = collider->Enter(ray);
    if (!entry || !(entry->distance <= maxDistance)) continue;
    // Equal distances go after those already there, so the collider listed first wins a tie.
    const auto place = std::ranges::upper_bound(buffer.first(count), entry->distance, {}, &RaycastHit::distance);
    // The buffer is full of hits at least as near, or has no room at all.
    if (place == buffer.end()) continue;
    count = std::min(count + 1, buffer.size());
    // In a full buffer the farthest hit drops out: 3 put into {2, 5} leaves {2, 3}.
    std::shift_right(place, buffer.first(count).end(), 1);
    *place = {collider, {}, ray.GetPoint(entry->distance), entry->normal, entry->distance};
  }
  // Bodies are looked up last, so only hits that stay in the buffer cost a walk up the parents.
  for (auto& hit : buffer.first(count)) {
    const auto body = hit.collider->GetComponentInParent<RigidBody>();
    hit.object = body ? body->GetGameObject() : hit.collider->GetGameObject();
  }
  return buffer.first(count);
}

void RigidBody::AddForce(const Vector3& force, ForceMode mode) {
  const auto seconds = mode == ForceMode::Impulse ? 1 : std::chrono::duration<float>(GameTime::kFixedStep).count();
  // An impulse of 10 on mass 2 adds a speed of 5; an acceleration ignores the mass. The lower
  // bound avoids dividing by zero.
  Velocity += force * seconds / (mode == ForceMode::Acceleration ? 1 : std::max(Mass, 0.001f));
}

void RigidBody::Visit(Fields& fields) {
  fields("mass", Mass);
  fields("freeAxes", FreeAxes);
  fields("freezeRotation", IsRotationFrozen);
}

void RigidBody::OnEnable() {
  const auto position = GetTransform()->Position();
  // Starting one unit higher lets a body that stands right on the ground still find it.
  const auto ground = Raycasts::Nearest({position + kVectorUp, -kVectorUp}, Layers::MaskOf(Layers::kTerrain));
  _floor = std::min(position.y, ground ? ground->point.y : 0);
}

void RigidBody::OnFrame() {
  const auto seconds = GameTime::Delta();
  const auto transform = GetTransform();
  Velocity = Scaled(Velocity - kVectorUp * (kGravity * seconds), FreeAxes);
  auto position = transform->Position() + Velocity * seconds;
  if (position.y <= _floor) {
    position.y = _floor;
    // Exponential decay makes the slowdown independent of the frame rate.
    const auto kept = std::exp(-kFriction * seconds);
    // Landing at -5 bounces up at 1.5; at 2 or slower the body stays down.
    Velocity = {Velocity.x * kept, Velocity.y < -2 ? -Velocity.y * kBounce : 0, Velocity.z * kept};
  }
  transform->SetPosition(position);
  // The axis is level and as long as the sideways speed, so 2 metres per second for half a second
  // turn the body 60 degrees.
  const auto axis = Cross(kVectorUp, Velocity);
  if (!IsRotationFrozen && Length(axis) > 0.05f)
    transform->SetRotation(Quaternion::FromAxis(axis, Length(axis) * seconds * kTumble) * transform->Rotation());
}

}  // namespace game
