/*
 * Answers what a shot can meet, from which side and with what luck, and puts finished hits into
 * the frame. Static props that were destroyed still turn up in the answers of physics, so the line
 * checks here compare them with the global list of destroyed props. Both line checks share one
 * scratch list per thread, so a caller must be done with its contents before calling either of
 * them.
 */
#include "simulation/weapons/hits.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/scratch.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/damageable.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"

namespace game::simulation {
namespace {

constexpr FP kTopOfBox = FP::FromRaw(117966);    // about 1.8 halves of its height
constexpr FP kHalfOfSqrt2 = FP::FromRaw(46340);  // the cosine of 45 degrees, rounded down

}  // namespace

bool CanHit(const Frame& frame, const Hit& hit) {
  const auto* const damageable = frame.Get<Damageable>(hit.entity);
  return damageable ? IsAlive(*damageable) : !HasFallen(frame, hit);
}

bool HasFallen(const Frame& frame, const Hit& hit) {
  return frame.Resolve(frame.Globals<Globals>().destroyedProps).Contains(hit.staticCollider);
}

bool IsLineFree(const Frame& frame, FPVector3 from, FPVector3 to, const ColliderFilter& filter, EntityRef ignored) {
  const auto& world = PhysicsSystem::Of(frame).World();
  if (world.IsLineFree(from, to, filter, ignored)) return true;
  // With no fallen props the blocked line is really blocked, which saves the dearer search for all
  // hits.
  if (frame.Resolve(frame.Globals<Globals>().destroyedProps).Count() == 0) return false;
  auto& hits = ScratchHits();
  world.LineCastAll(from, to, filter, hits);
  // The search for all hits wasn't told of the ignored entity, so it is left out here. It must be
  // a real one, or an empty reference would match hits that have no entity.
  return std::ranges::all_of(
      hits, [&](const Hit& hit) { return HasFallen(frame, hit) || (ignored && hit.entity == ignored); });
}

bool FindStandingHit(const Frame& frame, FPVector3 from, FPVector3 to, Hit& nearest) {
  auto& hits = ScratchHits();
  PhysicsSystem::Of(frame).World().LineCastAll(from, to, kShotFilter, hits);
  std::erase_if(hits, [&](const Hit& hit) { return HasFallen(frame, hit); });
  const auto found = std::ranges::min_element(hits, {}, &Hit::distance);
  // When all hits have fallen, the caller's value stays untouched.
  if (found != hits.end()) nearest = *found;
  return found != hits.end();
}

std::vector<Hit>& ScratchHits() {
  thread_local Scratch<Hit> s_hits;
  s_hits.clear();
  return s_hits;
}

void CreateHitEntity(Frame& frame, const CustomHit& hit) { frame.Set(frame.Create(), hit); }

HitSide FindHitSide(const Frame& frame, EntityRef target, FPVector3 hitPosition) {
  const auto* const transform = frame.Get<Transform3D>(target);
  if (!transform) return HitSide::Front;
  const auto* const collider = frame.Get<Collider3D>(target);
  // A box at height 10 with extents.y of 2 has its top from about 10 + 2 / 2 * 1.8 = 11.8 upwards,
  // along the world's y axis.
  if (collider && collider->shape.type == ShapeType::Box &&
      hitPosition.y >= transform->position.y + collider->shape.extents.y / 2 * kTopOfBox)
    return HitSide::Top;
  return FindHitSide(hitPosition, *transform);
}

HitSide FindHitSide(FPVector3 hitPosition, const Transform3D& target) {
  const auto way = hitPosition - target.position;
  // Height is left out, so only the direction on the ground counts. For a target that faces along
  // z, an offset of (1, 0, 3) gives 0.95 and Front, (3, 0, 1) gives 0.32 and Side, (1, 0, -3)
  // gives -0.95 and Back.
  const auto cosine = Dot(FPVector3{way.x, 0, way.z}.Normalized(), target.Forward());
  if (cosine >= kHalfOfSqrt2) return HitSide::Front;
  return cosine > -kHalfOfSqrt2 ? HitSide::Side : HitSide::Back;
}

bool IsChanceTaken(Frame& frame, FP chance) { return chance >= frame.Rng().NextInclusive(); }

bool IsCriticalHit(Frame& frame, EntityRef victim, FP chance) {
  const auto* const data = GetDamageableData(frame, victim);
  // A victim without data counts as not immune.
  return !(data && data->criticalDamageImmune) && IsChanceTaken(frame, chance);
}

PlayerRef OwnerOf(const Frame& frame, EntityRef entity) {
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  return owner ? owner->value : PlayerRef();
}

bool IsInSameTeam(const Frame& frame, EntityRef a, EntityRef b) {
  const auto* const team = frame.Get<TeamComponent>(a);
  const auto* const other = frame.Get<TeamComponent>(b);
  return team && other && team->index == other->index;
}

}  // namespace game::simulation
