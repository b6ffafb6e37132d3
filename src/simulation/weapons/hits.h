// The making of hits.
#pragma once

#include <vector>

#include "platform/lockstep/physics/collision_world.h"
#include "simulation/combat/detection.h"
#include "simulation/weapons/custom_hit.h"

namespace game::lockstep {
struct Transform3D;
}

namespace game::simulation {

// The colliders that shots can meet.
inline constexpr ColliderFilter kShotFilter{.layers = LayerMask(EngineLayers::Default, EngineLayers::Water,
                                                                EngineLayers::Terrain, EngineLayers::Interactive,
                                                                EngineLayers::ViewObstacle)};

// The colliders that hide others.
inline constexpr ColliderFilter kSightFilter{.layers = LayerMask(EngineLayers::Default, EngineLayers::ViewObstacle),
                                             .triggers = false};

bool CanHit(const Frame& frame, const Hit& hit);     // neither the dead nor props that have fallen
bool HasFallen(const Frame& frame, const Hit& hit);  // a prop: it is in nobody's way any more
// Whether nothing that still stands is between two places.
bool IsLineFree(const Frame& frame, FPVector3 from, FPVector3 to, const ColliderFilter& filter, EntityRef ignored = {});
// The first thing on a shot's way that still stands. Says whether there is one.
bool FindStandingHit(const Frame& frame, FPVector3 from, FPVector3 to, Hit& nearest);

// An empty list for the answers of physics; the next call empties it again.
std::vector<Hit>& ScratchHits();

// Later in this tick the hit is applied, or in the next one.
void CreateHitEntity(Frame& frame, const CustomHit& hit);

// The side of the target that faces a position. Only what has the form of a box can be hit from above.
HitSide FindHitSide(const Frame& frame, EntityRef target, FPVector3 hitPosition);
HitSide FindHitSide(FPVector3 hitPosition, const Transform3D& target);

// Draws a number. Even a chance of 0 comes true when that is 0.
bool IsChanceTaken(Frame& frame, FP chance);
// Draws nothing for a victim that is immune.
bool IsCriticalHit(Frame& frame, EntityRef victim, FP chance);

PlayerRef OwnerOf(const Frame& frame, EntityRef entity);          // empty when the entity has no player
bool IsInSameTeam(const Frame& frame, EntityRef a, EntityRef b);  // false when one of them has no team

}  // namespace game::simulation
