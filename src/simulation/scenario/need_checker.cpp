/*
 * Decides whether a configured condition holds in a frame for a given player. CheckNeed picks the
 * test by needType; the tests only read the frame, and those that measure a number compare it by
 * the operator and limit from the configuration. A list of needs goes through the same function
 * one by one. Whom a need concerns often depends on myPlayer, and when this is false the tests
 * differ: statistics are taken from the other teams, buildings and squads from teammates.
 */
#include "simulation/scenario/need_checker.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/frame.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/entity_filter_checker.h"
#include "simulation/economy/capture_points.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_player.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

template <class T>
bool Compare(T measured, Comparison comparison, T configured, const char* field) {
  // The operator comes from configuration, so a number outside the enum is reported with its
  // field's name instead of being compared.
  if (!IsDefined(comparison)) throw ArgumentOutOfRangeException(Format("{0} = {1}", field, comparison));
  return simulation::Compare(measured, comparison, configured);
}

// The player's own avatar, or those of the other teams.
template <class Visitor>
void ForEachAvatar(const Frame& frame, const Need& need, PlayerRef me, Visitor visit) {
  // Without myPlayer this leaves teammates out, unlike IsMeant, which then takes only them.
  const auto myTeam = GetPlayerTeamIdx(frame, me);
  for (const auto [entity, owner, avatar, statistics, team] :
       frame.Filter<PlayerComponent, PlayerAvatar, PlayerStatistics, TeamComponent>())
    if (need.myPlayer ? owner.value == me : team.index != myTeam) visit(owner.value, statistics);
}

// What belongs to the player, or what belongs to others of his team.
bool IsMeant(const Frame& frame, const Need& need, PlayerRef me, PlayerRef owner) {
  // With players 0 and 1 in one team and 0 asking, the flag admits only 0 when set and only 1 when
  // cleared; opponents never count.
  return need.myPlayer ? owner == me : owner != me && ArePlayersInSameTeam(frame, owner, me);
}

template <class Key>
std::int32_t CountOf(const Frame& frame, DictionaryRef<Key, std::int32_t> counts, Key key) {
  // A key without an entry counts as 0.
  const auto* const found = frame.Resolve(counts).Find(key);
  return found ? *found : 0;
}

// The battle

bool CheckVictoryPoints(const Frame& frame, const Need& need, PlayerRef me) {
  const auto* const team = TryGetTeam(frame, GetPlayerTeamIdx(frame, me));
  // Compared as FP, so 99.5 points don't pass for 100.
  return team && simulation::Compare<FP>(team->state.victoryPoints, need.comparison, need.value);
}

bool CheckSupplyPointsDiff(const Frame& frame, const Need& need, PlayerRef me) {
  FP difference;
  // Own supply is added and everybody else's, teammates included, subtracted: own generators of 3
  // and 2 against one of 4 leave 1. Those without an owner are on no side and are skipped.
  for (const auto [entity, generator, owner] : frame.Filter<ResourceGenerator, PlayerComponent>()) {
    if (!owner.value) continue;
    const auto supply = GetSupplyPerSecond(frame, generator, owner.value);
    difference += owner.value == me ? supply : -supply;
  }
  return simulation::Compare<FP>(difference, need.comparison, need.value);
}

// What players have

bool CheckAvailableBuilding(const Frame& frame, const Need& need, PlayerRef me) {
  std::int32_t count = 0;
  for (const auto [entity, building, owner] : frame.Filter<Building, PlayerComponent>()) {
    const auto* const data = frame.Find(building.assetConf);
    // The increment stands last so that it runs only for buildings that fit. The search ends once
    // need.count is reached and ignores countComparison; with a count of 0 one building is still
    // needed.
    if (data && data->buildingType == need.constructionType && IsMeant(frame, need, me, owner.value) &&
        ++count >= need.count)
      return true;
  }
  return false;
}

std::int32_t CountUnits(const Frame& frame, const Need& need, PlayerRef me) {
  std::int32_t count = 0;
  // myPlayer plays no part here: only the player's own units count.
  for (const auto [entity, unit, owner] : frame.Filter<Unit, PlayerComponent>())
    count += owner.value == me && unit.assetConf == need.unitData;
  return count;
}

std::int32_t CountSquadsOfType(const Frame& frame, const Need& need, PlayerRef me) {
  std::int32_t count = 0;
  for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>()) {
    const auto* const data = frame.Find(squad.assetConf);
    count += data && data->UnitType == need.unitType && IsMeant(frame, need, me, owner.value);
  }
  return count;
}

// Capture points

CapturePointId IdFor(const CapturePoint& point, bool isFirst) {
  // A point has one id for each side, so an id from the configuration finds its point only
  // together with a side.
  return isFirst ? point.idForFirstPlayer : point.idForSecondPlayer;
}

std::int32_t CountPointsInState(const Frame& frame, const Need& need, PlayerRef me) {
  const bool isFirst = IsPlayerInTeam(frame, me, 1);
  std::int32_t count = 0;
  // An id listed twice in need.points still counts its point once, and an empty list gives 0.
  for (const auto [entity, point, owner] : frame.Filter<CapturePoint, PlayerComponent>())
    count += std::ranges::count(need.points, IdFor(point, isFirst)) > 0 &&
             GetExtendedCaptureState(frame, point, owner.value, me) == need.state;
  return count;
}

bool CheckPointState(const Frame& frame, const Need& need, PlayerRef me) {
  for (const auto [entity, point, owner] : frame.Filter<CapturePoint, PlayerComponent>()) {
    if (IdFor(point, me == PlayerRef(0)) != need.pointId) continue;
    return IdFor(point, IsPlayerInTeam(frame, owner.value, 1)) == need.pointId &&
           GetExtendedCaptureState(frame, point, owner.value, me) == need.state;
  }
  return false;
}

// What players did

bool CheckSquadCreated(const Frame& frame, const Need& need, PlayerRef me) {
  std::int32_t sum = 0;
  // Only the first criterion that is set counts: with both a card and a unit type configured, the
  // type is ignored. The unsupported ones throw, but only once an avatar is visited; with nothing
  // set the sum stays 0.
  ForEachAvatar(frame, need, me, [&](PlayerRef, const PlayerStatistics& statistics) {
    if (!need.metaConnector.IsNone())
      sum += CountOf(frame, statistics.createdUnitsById, need.metaConnector.idHashcode);
    else if (need.unitType != UnitType::NoType)
      sum += CountOf(frame, statistics.unitsBuiltByType, need.unitType);
    else if (need.rarity != 0)
      throw NotImplementedException("The squad-created need does not support rarity in the simulation.");
    else if (need.tier != 0)
      throw NotImplementedException("The squad-created need does not support tier in the simulation.");
    else if (need.nation != SimNation::NoNation)
      throw NotImplementedException("The squad-created need does not support nation in the simulation.");
  });
  return CompareValue(need, sum);
}

bool CheckFirstBlood(const Frame& frame, const Need& need, PlayerRef me) {
  bool achieved = false;
  // One avatar with first blood is enough; if a nation is configured, only avatars of that nation
  // are asked.
  ForEachAvatar(frame, need, me, [&](PlayerRef player, const PlayerStatistics& statistics) {
    const auto* const data = frame.PlayerData<RuntimePlayer>(player);
    if (need.nation == SimNation::NoNation || (data && data->nation == static_cast<std::int32_t>(need.nation)))
      achieved = achieved || statistics.firstBloodAchieved;
  });
  return achieved;
}

bool CheckSkillActivated(const Frame& frame, const Need& need, PlayerRef me) {
  std::int32_t sum = 0;
  bool hasNation = false;
  bool hasGeneral = need.stringValue.empty();
  // The activations of all visited avatars are summed, 2 and 3 giving 5, whatever their nation.
  // The nation and the general only have to occur among them, not necessarily in the same one.
  ForEachAvatar(frame, need, me, [&](PlayerRef player, const PlayerStatistics& statistics) {
    sum += statistics.skillActivatedCount;
    const auto* const data = frame.PlayerData<RuntimePlayer>(player);
    hasNation = hasNation || (data && data->nation == static_cast<std::int32_t>(need.nation));
    hasGeneral = hasGeneral || (data && data->general.idHash == IdHash(need.stringValue));
  });
  return hasNation && hasGeneral && CompareValue(need, sum);
}

// Health

bool IsMatchingUnit(const Frame& frame, const Need& need, EntityRef entity) {
  const auto* const unit = frame.Get<Unit>(entity);
  if (!unit) return false;
  const bool hasType = need.unitType != UnitType::NoType;
  const bool hasCard = !need.metaConnector.IsNone();
  // Type and card belong to the squad, so once either is asked for, a unit without a valid squad
  // fails, even if entityType would fit.
  if ((hasType || hasCard) && !frame.IsValid(unit->squad)) return false;
  const auto* const data = SquadDataOf(frame, unit->squad);
  const auto* const card = frame.Get<MetaInfo>(unit->squad);
  // One of these suffices: a unit of another type still passes when entityType is Squad.
  return (hasType && data && data->UnitType == need.unitType) ||
         (hasCard && card && card->idHashcode == need.metaConnector.idHashcode) || need.entityType == EntityType::Squad;
}

bool IsMatchingBuilding(const Frame& frame, const Need& need, EntityRef entity) {
  const auto* const building = frame.Get<Building>(entity);
  if (!building) return false;
  const auto* const data = frame.Find(building->assetConf);
  const auto* const card = frame.Get<MetaInfo>(entity);
  // The card is read from the building itself, where a unit's comes from its squad. One match is
  // enough here too.
  return (!need.metaConnector.IsNone() && card && card->idHashcode == need.metaConnector.idHashcode) ||
         (need.constructionType != ConstructionType::None && data && data->buildingType == need.constructionType) ||
         need.entityType == EntityType::Building;
}

// For a unit this is the health of its squad.
std::int32_t HealthPercent(const Frame& frame, EntityRef entity, const Damageable& damageable) {
  const auto* const squad = SquadOf(frame, entity);
  // The share comes first and is scaled afterwards: 45 of 60 gives 0.75 and then 75, as the need
  // states whole percents. The maximum must not be 0.
  const auto health = squad ? squad->health / squad->maxHealth : damageable.health / MaxHealth(damageable);
  return (health * 100).ToInt();
}

bool CheckHealth(const Frame& frame, const Need& need, PlayerRef me) {
  for (const auto [entity, damageable, owner] : frame.Filter<Damageable, PlayerComponent>()) {
    // Without myPlayer the player himself isn't explicitly shut out, as he is in IsMeant.
    if (need.myPlayer ? owner.value != me : !ArePlayersInSameTeam(frame, owner.value, me)) continue;
    // A single entity has to meet health, kind and filters together; an empty filter list sets no
    // limit.
    if (CompareValue(need, HealthPercent(frame, entity, damageable)) &&
        (IsMatchingUnit(frame, need, entity) || IsMatchingBuilding(frame, need, entity)) &&
        (need.entityFiltersOr.empty() || CheckFilters(frame, entity, need.entityFiltersOr)))
      return true;
  }
  return false;
}

}  // namespace

bool CompareValue(const Need& need, std::int32_t value) {
  return Compare(value, need.comparison, need.value, "need.comparison");
}
bool CompareCount(const Need& need, std::int32_t count) {
  return Compare(count, need.countComparison, need.count, "need.countComparison");
}
// For limits with a fraction: shares the operator with CompareValue but compares with fpValue.
bool CompareFPValue(const Need& need, FP value) {
  return Compare(value, need.comparison, need.fpValue, "need.comparison");
}

bool CheckNeed(const Frame& frame, const Need& need, PlayerRef player) {
  const auto& globals = frame.Globals<Globals>();
  // May be null; the kinds that read it then fail.
  const auto* const state = TryGetPlayerState(frame, player);
  switch (need.needType) {
    // isNot counts for this kind alone; the other tests ignore it.
    case NeedType::CheckGameState: return (globals.gameState == need.gameState) != need.isNot;
    case NeedType::CheckBattleTime: return CompareValue(need, globals.timestampSeconds.ToInt());
    case NeedType::VictoryPoints: return CheckVictoryPoints(frame, need, player);
    case NeedType::SupplyPointsDiff: return CheckSupplyPointsDiff(frame, need, player);
    case NeedType::CheckChance: return state && CompareValue(need, state->randomNum.ToInt());
    case NeedType::PlayerTier: return state && CompareValue(need, state->tier);
    case NeedType::AvailableBuilding: return CheckAvailableBuilding(frame, need, player);
    case NeedType::AvailableUnits: return CompareCount(need, CountUnits(frame, need, player));
    case NeedType::AvailableSquadsOfType: return CompareCount(need, CountSquadsOfType(frame, need, player));
    case NeedType::CapturePointsState: return CompareCount(need, CountPointsInState(frame, need, player));
    case NeedType::PointStateChanged: return CheckPointState(frame, need, player);
    case NeedType::SquadCreated: return CheckSquadCreated(frame, need, player);
    case NeedType::FirstBloodAchieved: return CheckFirstBlood(frame, need, player);
    case NeedType::SkillActivated: return CheckSkillActivated(frame, need, player);
    case NeedType::HealthChanged: return CheckHealth(frame, need, player);
    // Such a need doesn't hold up a list in mode All, but fulfils one in mode Any by itself.
    default: return true;
  }
}

bool CheckNeed(const Frame& frame, std::span<const Need> needs, NeedMode mode, PlayerRef player) {
  const auto holds = [&](const Need& need) { return CheckNeed(frame, need, player); };
  // An empty list must be tested apart, since any_of gives false for it. Both calls stop once the
  // result is certain, so a need further on, even one that would throw, may not be tested.
  return needs.empty() ||
         (mode == NeedMode::All ? std::ranges::all_of(needs, holds) : std::ranges::any_of(needs, holds));
}

}  // namespace game::simulation
