/*
 * Raises events for two things on the map: tagged squads that move, polled on every update, and
 * props that are hit, reported by the callers of TrySendPropDamagedEvent. Each keeps a memory in
 * the frame so as not to repeat itself: the last position of a squad, and the list of destroyed
 * props in the globals.
 */
#include "simulation/scenario/trigger_events.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/events.h"
#include "simulation/flow/globals.h"
#include "simulation/model/map.h"
#include "simulation/model/math.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/events.h"
#include "simulation/scenario/tags.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

// False when the entity has no Weapon or the setup names no list, so that any hit then counts.
bool IsBlocked(const Frame& frame, EntityRef weapon) {
  const auto* const component = frame.Get<Weapon>(weapon);
  const auto* const blocked = frame.Find(frame.Setup<RuntimeConfig>().blockedWeaponsData);
  return component && blocked && std::ranges::count(blocked->blockedWeapons, component->assetConfId) > 0;
}

}  // namespace

void TaggedSquadMovementEventSender::Update(Frame& frame) {
  for (auto [entity, transform, tag, last] : frame.Filter<Transform3D, TutorialStringTag, LastCheckedSquadPosition>()) {
    // Compares the ground plane only: a change of height alone raises nothing.
    if (transform.position.XZ() == last.position.XZ()) continue;
    last.position = transform.position;
    frame.Raise<EventSquadMovedTriggerEvent>(last.position, tag.tag);
  }
}

void TrySendPropDamagedEvent(Frame& frame, const Hit& hit, FPVector3 shooterPosition, EntityRef weapon) {
  const auto* const map = frame.Find(frame.Setup<RuntimeConfig>().Map);
  // A predicted frame may be simulated again, so only a verified one may mark a prop. A negative
  // index means that no static collider was hit.
  if (frame.IsPredicted() || !map || hit.staticCollider < 0) return;
  const auto& collider = map->geometry.colliders.at(static_cast<std::size_t>(hit.staticCollider));
  if (collider.tag != "DamageableProp" && collider.tag != "HideableProp") return;
  const auto destroyed = frame.Allocate(frame.Globals<Globals>().destroyedProps);
  // A blocked weapon leaves the prop unmarked, and a later hit by another weapon still counts.
  if (destroyed.Contains(hit.staticCollider) || IsBlocked(frame, weapon)) return;
  frame.Raise<EventOnHitProp>(weapon, hit.staticCollider, shooterPosition);
  destroyed.Add(hit.staticCollider, true);
  // The collider's name chooses the region to open.
  NavigationSystem::Of(frame).OpenRegion(frame, collider.name);
}

void TrySendPropDamagedEvent(Frame& frame, const Hit& hit, EntityRef shooter, EntityRef weapon) {
  TrySendPropDamagedEvent(frame, hit, PositionOf(frame, shooter), weapon);
}

}  // namespace game::simulation
