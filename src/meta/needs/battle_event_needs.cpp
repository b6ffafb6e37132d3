// Needs that judge one event at the moment when it is raised. Their progress is the amount that such events add up to.
#include "meta/needs/checkable_needs.h"
#include "platform/lockstep/frame.h"
#include "simulation/buildings/building.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/scenario/need_checker.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"

namespace game {
namespace {

using namespace simulation;

// Whether a battle runs, and the event is of the player whom the need asks for.
bool IsOfMeantPlayer(const Need& need, const NeedParam* param) {
  // Asked anew for each event. Without a battle the result is false, so the other checks may rely
  // on one once this has passed.
  const auto battle = LocalBattle::Current();
  return battle && battle->IsMeant(need, param->playerRef);
}

// Compares the event's value with what the need asks for. The checks that stand beside it in the
// table leave value alone and read the other fields.
bool HasAmount(const Need& need, const NeedParam* param) { return CompareValue(need, param->value); }

bool CheckButtonClicked(const Need& need, const NeedParam* param) {
  // One event may name several elements: the need's element counts as the single value or as a
  // member of the set, which may be missing.
  return param->value == need.elementId || (param->valueHashSet && param->valueHashSet->contains(need.elementId));
}

bool CheckSquadDestroyed(const Need& need, const NeedParam* param) {
  // The event carries the card in value2, the nation in value3, the unit type in value4 and the
  // tier in value5. A need with tier 0 takes every tier.
  return IsOfMeantPlayer(need, param) && MatchesCard(need, param->value2) && MatchesNation(need, param->value3) &&
         MatchesUnitType(need, param->value4) && (need.tier == 0 || need.tier == param->value5);
}

bool CheckPlayerFailGame(const Need& need, const NeedParam* param) {
  const auto battle = LocalBattle::Current();
  // The event's value is a team. If the local player is in it, needs with myPlayer hold; if not,
  // those without.
  return battle && IsPlayerInTeam(battle->frame, battle->player, param->value) == need.myPlayer;
}

bool CheckSquadOfTypeCreated(const Need& need, const NeedParam* param) {
  const auto battle = LocalBattle::Current();
  if (!battle) return false;
  const auto* const owner = battle->frame.Get<PlayerComponent>(param->entityRef);
  const auto* const data = SquadDataOf(battle->frame, param->entityRef);
  // Counts squads of the local player alone; the need's myPlayer isn't asked. An entity without
  // owner or squad data fails.
  return owner && owner->value == battle->player && data && data->UnitType == need.unitType;
}

bool CheckDestroyBuilding(const Need&, const NeedParam* param) { return param->value > 0; }

bool CheckBuildingDestroyed(const Need& need, const NeedParam* param) {
  return IsOfMeantPlayer(need, param) && need.constructionType == ConstructionType{param->value2};
}

bool CheckSpendAmmo(const Need& need, const NeedParam* param) {
  if (!IsOfMeantPlayer(need, param)) return false;
  // Unit type and nation matter only when a squad is concerned. Other entities pass once the
  // player is right.
  return EntityType{param->value2} != EntityType::Squad ||
         (MatchesUnitType(need, param->value3) && MatchesNation(need, param->value4));
}

bool CheckChangeSpecialization(const Need& need, const NeedParam* param) {
  if (!IsOfMeantPlayer(need, param)) return false;
  // value2 tells how value3 is to be read: as a unit type for squads, as a construction type for
  // buildings.
  switch (EntityType{param->value2}) {
    case EntityType::Squad: return need.unitType == UnitType{param->value3};
    case EntityType::Building: return need.constructionType == ConstructionType{param->value3};
    default: return true;
  }
}

bool CheckCoverDestroyed(const Need& need, const NeedParam* param) {
  // value2 must be the index of an empty PlayerRef, the one that LocalBattle::Current uses when
  // there is no second player.
  return IsOfMeantPlayer(need, param) && param->value2 == PlayerRef().Index();
}

bool CheckMakeDamage(const Need& need, const NeedParam* param) {
  if (!IsOfMeantPlayer(need, param)) return false;
  // Not tested again, since IsOfMeantPlayer has just found a battle.
  const auto battle = LocalBattle::Current();
  // Only these two entity types are checked. With another one in the need, the entity may be
  // anything.
  if (need.entityType == EntityType::Squad && !battle->frame.Has<Unit>(param->entityRef)) return false;
  if (need.entityType == EntityType::Building && !battle->frame.Has<Building>(param->entityRef)) return false;
  const bool canTakeCover = param->value3 == 1;
  // The flag is compared, not merely required: a need without it holds only for events whose
  // value3 isn't 1.
  return MatchesCard(need, param->value2) && need.flag == canTakeCover;
}

bool CheckMakeNoDamage(const Need& need, const NeedParam* param) {
  const bool matches = MatchesUnitType(need, param->value4) && MatchesCard(need, param->value2);
  // With isNot the need holds for an event that doesn't match, another player's included. Without
  // a battle it fails either way.
  return LocalBattle::Current() && (matches && IsOfMeantPlayer(need, param)) != need.isNot;
}

// Each check reads its event without a null test, so the needs listed here must not be asked
// without one. Where the player is the sole condition, IsOfMeantPlayer is the whole check.
constexpr CheckableNeed kBattleEventNeeds[] = {
    {NeedType::ButtonClicked, &CheckButtonClicked, nullptr, true},
    {NeedType::SquadDestroyed, &CheckSquadDestroyed, &HasAmount, true},
    {NeedType::PlayerFailGame, &CheckPlayerFailGame, nullptr, true},
    {NeedType::SquadOfTypeCreated, &CheckSquadOfTypeCreated, nullptr, true},
    {NeedType::DestroyBuilding, &CheckDestroyBuilding, nullptr, true},
    {NeedType::BuildingDestroyed, &CheckBuildingDestroyed, &HasAmount, true},
    {NeedType::SpendAmmo, &CheckSpendAmmo, &HasAmount, true},
    {NeedType::SpendSupply, &IsOfMeantPlayer, &HasAmount, true},
    {NeedType::ChangeSpecialization, &CheckChangeSpecialization, &HasAmount, true},
    {NeedType::CaptureResourcePack, &IsOfMeantPlayer, &HasAmount, true},
    {NeedType::CoverDestroyed, &CheckCoverDestroyed, &HasAmount, true},
    {NeedType::TookVictoryPoints, &IsOfMeantPlayer, &HasAmount, true},
    {NeedType::MakeDamage, &CheckMakeDamage, &HasAmount, true},
    {NeedType::MakeNoDamage, &CheckMakeNoDamage, nullptr, true},
};

}  // namespace

// The span looks at a constant table that lasts as long as the program, so callers may keep it.
std::span<const CheckableNeed> BattleEventNeeds() { return kBattleEventNeeds; }

}  // namespace game
