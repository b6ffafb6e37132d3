/*
 * Keeps account of who is inside a cover and whom it belongs to. A squad enters through
 * PassiveAIAction_InCover, which lists it, gives its units slots and hands the cover to its
 * player, and leaves through PassiveAIAction_OutOfCover, which undoes this at a door. The cover's
 * squad list, its slots and the squad's Coverable describe the same fact and must change together.
 * CoverSystem drops squads that no longer exist, frees empty covers and destroys those that are
 * dead.
 */
#include "simulation/covers/cover_systems.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/cover_behaviour.h"
#include "simulation/covers/cover_data.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/own_place.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_life.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/custom_hit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon.h"

namespace game::simulation {
namespace {

// Carriers stay with their player.
bool TryFree(Frame& frame, EntityRef entity, const Cover& cover) {
  auto* const owner = frame.Get<PlayerComponent>(entity);
  // Nothing to do for a cover without a player, for a carrier, or while a squad is still listed.
  // Callers must therefore take squads off the list first.
  if (!owner || !owner->value || frame.Has<Unit>(entity) || frame.Resolve(cover.squad).Count() > 0) return false;
  owner->value = {};
  frame.Raise<EventOnCoverOwnerChanged>(entity, PlayerRef());
  return true;
}

// The door nearest to where the squad is ordered to go.
FPVector3 ChooseDoor(const Frame& frame, const Cover& cover, const Transform3D& place, const Squad& squad) {
  // Other orders, attacks among them, lead out through the main door.
  const bool isMoving =
      squad.activeCommand == UnitCommand::MoveDefensive || squad.activeCommand == UnitCommand::MoveAggressive;
  return isMoving ? FindNearestDoor(frame, cover, place, squad.activeCommandPosition)
                  : GetMainDoor(frame, cover, place);
}

// Clears the slots of this squad's units and puts those units at the given position. A unit
// without a slot isn't moved.
void LeaveSlots(Frame& frame, const Cover& cover, const Squad& squad, FPVector3 position) {
  const auto slots = frame.Resolve(cover.slots);
  for (const auto unit : frame.Resolve(squad.units)) {
    const auto slot = std::ranges::find(slots.begin(), slots.end(), unit, &CoverSlot::unitRef);
    if (slot == slots.end()) continue;
    slot->unitRef = {};
    if (auto* const transform = frame.Get<Transform3D>(unit)) transform->position = position;
  }
}

// It has left by itself, and not in order to go somewhere.
bool StaysOutside(const Squad& squad) {
  using enum UnitCommand;
  // An attack without a target entity counts as no reason to go far; one with a target does, and
  // the squad is left to follow it.
  return squad.activeCommand == InCover || squad.activeCommand == Stop ||
         (squad.activeCommand == Attack && !squad.activeCommandTarget);
}

}  // namespace

void CoverSystemAdd::OnAdded(Frame& frame, EntityRef entity, Cover& cover) {
  frame.Allocate(cover.squad);
  frame.Raise<EventOnCoverCreated>(entity);
}

// Leaves the ruin in the cover's place and disbands the squads still inside, so they don't outlive
// it.
void CoverSystemAdd::OnRemoved(Frame& frame, EntityRef entity, Cover& cover) {
  frame.Raise<EventOnCoverDestroyed>(entity);
  const auto* const data = frame.Find(cover.coverData);
  const auto ruin = data ? frame.Create(data->brokenCover) : EntityRef();
  if (const auto* const place = frame.Get<Transform3D>(entity); ruin && place) frame.Set(ruin, *place);
  for (const auto squad : frame.Resolve(cover.squad)) Disband(frame, squad);
}

void CoverSystem::Update(Frame& frame) {
  for (auto [entity, cover, damageable, owner, team] :
       frame.Filter<Cover, Damageable, PlayerComponent, TeamComponent>()) {
    if (!IsAlive(damageable)) {
      // Destroyed only in a verified frame, since a predicted one may be rolled back. Until then a
      // dead cover is just skipped.
      if (frame.IsVerified()) frame.Destroy(entity);
      continue;
    }
    const auto squads = frame.Resolve(cover.squad);
    // Runs backwards, because removing an entry shifts those behind it and a forward loop would
    // skip one.
    for (auto i = squads.Count() - 1; i >= 0; --i)
      if (!frame.IsValid(squads[i])) squads.RemoveAt(i);
    // Comes after the clean-up, so that squads which no longer exist don't keep the cover
    // occupied. The team is reset along with the player.
    if (TryFree(frame, entity, cover)) team.index = 0;
  }
}

FPVector3 GetMainDoor(const Frame& frame, const Cover& cover, const Transform3D& place) {
  const auto doors = frame.Resolve(cover.entryPoints);
  // A cover without doors is entered and left at its own position.
  return doors.Count() == 0 ? place.position : place.ToWorld(doors[0]);
}

FPVector3 FindNearestDoor(const Frame& frame, const Cover& cover, const Transform3D& place, FPVector3 point) {
  auto nearest = GetMainDoor(frame, cover, place);
  // Doors are compared in world space by squared distance, so one 3 away (9) beats one 4 away
  // (16). On a tie the earlier door stays.
  for (const auto door : frame.Resolve(cover.entryPoints))
    if (const auto other = place.ToWorld(door); SquaredDistance(other, point) < SquaredDistance(nearest, point))
      nearest = other;
  return nearest;
}

bool IsFull(const Frame& frame, const Cover& cover) {
  // Counts squads, not units. A capacity of 0 makes the cover full from the start.
  return frame.Resolve(cover.squad).Count() >= cover.squadCapacity;
}

// The weapon is taken from the shooter's Damager, not from the hit. A shooter without a weapon to
// look up, or a weapon without a row of its own, gets the default share; a cover without
// configuration keeps nothing off.
FP GetDamageAbsorption(const Frame& frame, const Cover& cover, const CustomHit& hit) {
  const auto* const data = frame.Find(cover.coverData);
  if (!data) return 0;
  const auto* const damager = frame.Get<Damager>(hit.shooterRef);
  const auto* const weapon = damager ? frame.Get<Weapon>(damager->mainWeaponEntity) : nullptr;
  if (!weapon) return data->defaultDamageAbsorption;
  const auto row = std::ranges::find(data->damageAbsorption, weapon->assetConfId, &CoverData::Kvp::Key);
  return row == data->damageAbsorption.end() ? data->defaultDamageAbsorption : row->Value;
}

void PassiveAIAction_InCover::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  const auto squadRef = self.unit.squad;
  auto* const coverable = self.GetOfSquad<Coverable>();
  const auto* const player = self.GetOfSquad<PlayerComponent>();
  // The first unit to arrive brings in the whole squad, so the rest stop here.
  if (!coverable || coverable->isInCover || !player) return;
  const auto coverRef = self.squad.activeCommandTarget;
  auto* const cover = frame.IsValid(coverRef) ? frame.Get<Cover>(coverRef) : nullptr;
  // Others may have come in since this unit saw that there is room.
  if (!cover || IsCoverFool().Holds(self) || IsCoverCapturedByEnemies().Holds(self)) return;

  frame.Allocate(cover->squad).Add(squadRef);
  *coverable = {.cover = coverRef, .isInCover = true};
  // Needs the Coverable filled in just before, as the slots are assigned from it.
  ReassignUnitsInCoverSlots(frame, self.squad, *coverable);
  // Can't be null here: IsCoverCapturedByEnemies holds for a cover without a PlayerComponent and
  // has ended the action above.
  auto* const owner = frame.Get<PlayerComponent>(coverRef);
  // The event is raised only on a real change of player, so a second squad of the same player
  // causes none. A carrier keeps its player.
  if (owner->value != player->value && !frame.Has<Unit>(coverRef)) {
    frame.Raise<EventOnCoverOwnerChanged>(coverRef, player->value);
    *owner = *player;
  }
  frame.GetOrAdd<TeamComponent>(coverRef)->index = GetPlayerTeamIdx(frame, player->value);
  frame.Raise<EventOnSquadCoverIn>(squadRef, coverRef);
}

void PassiveAIAction_OutOfCover::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  const auto squadRef = self.unit.squad;
  auto& squad = self.squad;
  auto* const coverable = self.GetOfSquad<Coverable>();
  if (!coverable || !coverable->isInCover) return;
  if (auto* const damager = self.Get<Damager>()) damager->lineOfSightCheckFromSelf = false;
  const auto coverRef = coverable->cover;
  const auto* const cover = frame.IsValid(coverRef) ? frame.Get<Cover>(coverRef) : nullptr;
  const auto* const place = frame.Get<Transform3D>(coverRef);
  // Also ends the action if the squad wasn't on the cover's list, before slots or positions are
  // changed.
  if (!cover || !place || !frame.Resolve(cover->squad).Remove(squadRef)) return;

  // Chosen while the squad still has its order, which may be replaced by Stop below.
  const auto door = ChooseDoor(frame, *cover, *place, squad);
  LeaveSlots(frame, *cover, squad, door);
  if (auto* const transform = self.GetOfSquad<Transform3D>()) transform->position = door;
  *coverable = {};
  // Must follow the removal from the list, or the cover would still look occupied and keep its
  // player.
  TryFree(frame, coverRef, *cover);
  frame.Raise<EventOnSquadCoverOut>(squadRef, coverRef);
  // A squad with somewhere to go keeps its order and needs no place beside the door.
  if (!StaysOutside(squad)) return;
  // The old order is done with; an InCover left standing would still name the cover just left.
  squad.activeCommand = UnitCommand::Stop;
  if (frame.Has<Unit>(coverRef)) return;  // Beside a carrier no place would pass for free.
  // Another squad may have come out before.
  if (const auto free = FindOwnPlace(frame, squadRef, door); free != door) MoveTo(frame, squadRef, {.target = free});
}

}  // namespace game::simulation
