/*
 * Books damage and deaths for the player behind a hit, and sends the matching events to the
 * quests. AttackerOf settles who that player is, and the rest builds on its answer, which may be
 * nobody. Damage is then booked for the attacker alone, while deaths are also booked for the side
 * that lost something. A squad counts as lost or killed only with its last unit.
 */
#include "simulation/combat/damage_statistics.h"

#include "platform/lockstep/frame.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_player.h"
#include "simulation/scenario/need_events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_life.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"

namespace game::simulation {
namespace {

EntityType TypeOf(const Frame& frame, EntityRef entity) {
  if (frame.Has<Building>(entity)) return EntityType::Building;
  return frame.Has<Unit>(entity) ? EntityType::Squad : EntityType::None;
}

// Nobody where his own side's gas hurts the victim.
PlayerRef AttackerOf(const Frame& frame, const CustomHit& hit) {
  // The shooter's owner comes first. The player named in the hit stands in only if the shooter has
  // no owner; if he is in the victim's team, the empty shooter is returned.
  const auto shooter = OwnerOf(frame, hit.shooterRef);
  if (shooter || ArePlayersInSameTeam(frame, hit.player, OwnerOf(frame, hit.victimRef))) return shooter;
  return hit.player;
}

// Null if the entity isn't a building.
const BuildingData* BuildingDataOf(const Frame& frame, EntityRef entity) {
  const auto* const building = frame.Get<Building>(entity);
  return building ? frame.Find(building->assetConf) : nullptr;
}

void SendFirstBloodAchievedNeedEvent(Frame& frame, const CustomHit& hit) {
  // A predicted frame may be simulated again, which would repeat the event.
  if (frame.IsPredicted() || frame.Globals<Globals>().killedSquadsCount != 0) return;
  const auto shooter = AttackerOf(frame, hit);
  const auto* const data = frame.PlayerData<RuntimePlayer>(shooter);
  SendNeedEvent(frame, NeedType::FirstBloodAchieved,
                {.value = 1,
                 .value2 = data ? data->nation : 0,
                 .value3 = OwnerOf(frame, hit.victimRef).Index(),
                 .playerRef = shooter});
}

// The squad is lost whoever has killed it.
void CountDeadUnit(Frame& frame, const CustomHit& hit, const Unit& unit, PlayerRef player) {
  const auto* const squad = frame.Get<Squad>(unit.squad);
  if (!squad) return;
  // RecalculateValues works on a copy, so asking whether any unit still lives leaves the squad in
  // the frame as it was.
  auto now = *squad;
  RecalculateValues(frame, now, false);
  if (now.isAlive) return;
  ProcessSquadLostStatistics(frame, unit.squad);
  if (!player) return;
  ProcessSquadKilledStatistics(frame, unit.squad, player);
  SendFirstBloodAchievedNeedEvent(frame, hit);
}

}  // namespace

void WriteStatistic(Frame& frame, const CustomHit& hit) {
  const auto player = AttackerOf(frame, hit);
  // Damage that is nobody's ends here, and sends no event either.
  auto* const statistics = TryGetStatistics(frame, player);
  if (!statistics) return;
  frame.Resolve(statistics->damageByEntityType).GetOrAdd(TypeOf(frame, hit.victimRef)) += hit.finalDamage;

  const auto* const unit = frame.Get<Unit>(hit.shooterRef);
  // Only shooters that are units have a squad, and so a card and tags; other shooters are counted
  // by the victim's type alone, and under key 0 below.
  if (const auto* const card = unit ? frame.Get<MetaInfo>(unit->squad) : nullptr) {
    frame.Resolve(statistics->damageById).GetOrAdd(card->idHashcode) += hit.finalDamage;
    if (const auto tags = TryGetTag(frame, unit->squad))  // their readers know the lower half only
      frame.Resolve(statistics->damageByEntityTags)
          .GetOrAdd(static_cast<EntityTag>(static_cast<std::int32_t>(*tags))) += hit.finalDamage;
  }
  const auto* const coverable = unit ? frame.Get<Coverable>(unit->squad) : nullptr;
  // The key holds the player and the state of the shooter's squad: player 2 gives 2001 in cover
  // and 2000 outside.
  frame.Resolve(statistics->damageByInCover)
      .GetOrAdd(coverable ? player.Index() * 1000 + (coverable->isInCover ? 1 : 0) : 0) += hit.finalDamage;
  SendMadeDamageEvent(frame, hit);
}

void WriteDeadStatistic(Frame& frame, const CustomHit& hit) {
  const auto* const unit = frame.Get<Unit>(hit.victimRef);
  const auto* const building = BuildingDataOf(frame, hit.victimRef);
  const auto player = AttackerOf(frame, hit);
  // Stands outside the check for statistics, since a squad that died of nobody's hit is still
  // lost.
  if (unit) CountDeadUnit(frame, hit, *unit, player);
  if (auto* const statistics = TryGetStatistics(frame, player)) {
    if (unit) ++statistics->unitsKilled;
    if (building) {
      ++statistics->buildingsDestroyed;
      ++frame.Resolve(statistics->buildingsDestroyedByType).GetOrAdd(building->buildingType);
    }
  }
  // The owner's loss is booked apart from the attacker's success, so it counts even where there is
  // no attacker.
  auto* const own = TryGetStatistics(frame, OwnerOf(frame, hit.victimRef));
  if (own && building) ++frame.Resolve(own->ownBuildingsDestroyedByType).GetOrAdd(building->buildingType);
}

void SendCoverDestroyedNeedEvent(Frame& frame, const CustomHit& hit, EntityRef cover) {
  if (frame.IsPredicted()) return;
  const auto shooter = AttackerOf(frame, hit);
  const auto owner = OwnerOf(frame, cover);
  SendNeedEvent(frame, NeedType::CoverDestroyed, {.value = 1, .value2 = owner.Index(), .playerRef = shooter});
  // A cover that belongs to a player is reported in the event only; the statistics count those
  // without an owner.
  if (!owner) ProcessCoverDestroyedStatistics(frame, shooter);
}

}  // namespace game::simulation
