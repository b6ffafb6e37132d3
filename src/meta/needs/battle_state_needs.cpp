// Needs that read the battle that runs. Most judge their event when there is one, and count or search otherwise.
#include <algorithm>

#include "meta/needs/checkable_needs.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/session_runner.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/config/config.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/capture_points.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_system.h"
#include "simulation/economy/tier_system.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/movement/movable.h"
#include "simulation/scenario/need_checker.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"

namespace game {
namespace {

using namespace simulation;

// Makes a test of one that needs a battle. Without a battle the need doesn't hold.
template <bool (*Test)(const LocalBattle&, const Need&, const NeedParam*)>
bool InBattle(const Need& need, const NeedParam* param) {
  // The local copy keeps the battle for the whole test, which thus sees one frame and the same
  // players throughout.
  const auto battle = LocalBattle::Current();
  return battle && Test(*battle, need, param);
}

// The progress of a need whose events are summed.
template <CheckableNeed::Test WithoutEvents>
bool SumOr(const Need& need, const NeedParam* param) {
  // With an event its value is the sum reached so far. Without one, the other test gets null and
  // has to find the answer in the battle.
  return param ? CompareValue(need, param->value) : WithoutEvents(need, nullptr);
}

// For sums that can't be rebuilt from the battle: without an event such progress isn't reached.
bool Never(const Need&, const NeedParam*) { return false; }

// The result is empty when the need asks for the second player and only one plays locally, so
// callers test it before use.
PlayerRef ChosenPlayer(const LocalBattle& battle, const Need& need) {
  return need.myPlayer ? battle.player : battle.secondPlayer;
}

// Unlike ChosenPlayer, searches all players of the frame, not only the local ones: if the local
// player is 0, the result is 1. Falls back to the local player when there is nobody else.
PlayerRef OtherPlayer(const LocalBattle& battle, const Need& need) {
  if (!need.myPlayer)
    for (std::int32_t number = 0; number < battle.frame.PlayerCount(); ++number)
      if (PlayerRef(number) != battle.player) return PlayerRef(number);
  return battle.player;
}

bool IsOwnerMeant(const LocalBattle& battle, const Need& need, EntityRef entity) {
  const auto* const owner = battle.frame.Get<PlayerComponent>(entity);
  // An entity without an owner is nobody's, whichever player the need means.
  return owner && battle.IsMeant(need, owner->value);
}

bool HasCard(const Frame& frame, const Need& need, EntityRef entity) {
  const auto* const card = frame.Get<MetaInfo>(entity);
  // An entity without card data fits only needs that name no card.
  return card ? MatchesCard(need, card->idHashcode) : need.metaConnector.IsNone();
}

bool HasUnitType(const Frame& frame, const Need& need, EntityRef squad) {
  const auto* const data = SquadDataOf(frame, squad);
  // A need without a unit type takes any squad, even one whose data isn't found.
  return need.unitType == UnitType::NoType || (data && data->UnitType == need.unitType);
}

bool HasNation(const Frame& frame, const Need& need, PlayerRef player) {
  const auto* const data = frame.PlayerData<RuntimePlayer>(player);
  // A player without data is compared as nation 0.
  return MatchesNation(need, data ? data->nation : 0);
}

const PlayerStatistics* StatisticsOf(const Frame& frame, PlayerRef player) {
  // The statistics hang on the player's avatar, not on the player. The result may be null and has
  // to be tested.
  return frame.Get<PlayerStatistics>(TryGetPlayerAvatarRef(frame, player));
}

// Capture points

CapturePointId LocalIdOf(const LocalBattle& battle, const CapturePoint& point) {
  // A point has one id for each side, so the same pointId can mean different points for players of
  // different teams.
  return IsPlayerInTeam(battle.frame, battle.player, 1) ? point.idForFirstPlayer : point.idForSecondPlayer;
}

bool IsPointInState(const LocalBattle& battle, const Need& need, const CapturePoint& point, PlayerRef holder) {
  // The holder is passed in because it isn't always the owner: see the choice that
  // CheckPointStateChanged makes.
  return LocalIdOf(battle, point) == need.pointId &&
         GetExtendedCaptureState(battle.frame, point, holder, battle.player) == need.state;
}

bool CheckPointStateChanged(const LocalBattle& battle, const Need& need, const NeedParam* param) {
  if (param) {
    // The event names the point as its entity and the holder as its player. An entity that is no
    // point fails.
    const auto* const point = battle.frame.Get<CapturePoint>(param->entityRef);
    return point && IsPointInState(battle, need, *point, param->playerRef);
  }
  // The first point with the wanted id decides. While it is being captured, the capturing player
  // is taken as holder, otherwise the owner.
  for (const auto [entity, point, owner] : battle.frame.Filter<CapturePoint, PlayerComponent>())
    if (LocalIdOf(battle, point) == need.pointId)
      return IsPointInState(battle, need, point,
                            point.state == CaptureState::Capturing ? point.capturingPlayer : owner.value);
  return false;
}

bool CheckCapturePointsState(const Need& need, const NeedParam* param) {
  // The event brings the points as a set, whose size is the count. A missing set is compared as
  // -2, which no count can be, and so isn't mistaken for an empty one.
  if (param) return CompareCount(need, param->valueHashSet ? static_cast<int>(param->valueHashSet->size()) : -2);
  const auto battle = LocalBattle::Current();
  // Compared as -1 and not as 0, to keep "no battle" apart from "no such point".
  if (!battle) return CompareCount(need, -1);
  std::int32_t count = 0;
  // Each point adds 1 if it has the state as the local player's team sees it and its id is among
  // the need's points.
  for (const auto [entity, point, owner, team] : battle->frame.Filter<CapturePoint, PlayerComponent, TeamComponent>())
    count += GetExtendedCaptureState(point, IsPlayerInTeam(battle->frame, battle->player, team.index)) == need.state &&
             std::ranges::count(need.points, LocalIdOf(*battle, point)) > 0;
  return CompareCount(need, count);
}

// Buildings

bool HasConstructionType(const Frame& frame, const Need& need, const Building& building) {
  // The type stands in the building's asset, not in the component. Without the asset no type
  // matches.
  const auto* const data = frame.Find(building.assetConf);
  return data && data->buildingType == need.constructionType;
}

bool CheckBuildingBuilt(const LocalBattle& battle, const Need& need, const NeedParam* param) {
  const auto& frame = battle.frame;
  if (param) {
    const auto* const building = frame.Get<Building>(param->entityRef);
    // An event is judged by its one building; the number that the need asks for plays no part
    // here.
    return IsOwnerMeant(battle, need, param->entityRef) && building && HasConstructionType(frame, need, *building);
  }
  std::int32_t count = 0;
  // Goes by team, not by owner, so a building of a teammate counts as the player's own side. The
  // event above is judged by owner.
  for (const auto [entity, building, owner, team] : frame.Filter<Building, PlayerComponent, TeamComponent>())
    count +=
        IsPlayerInTeam(frame, battle.player, team.index) == need.myPlayer && HasConstructionType(frame, need, building);
  return CompareValue(need, count);
}

bool CheckBuildingsBuiltSoFar(const LocalBattle& battle, const Need& need, const NeedParam* param) {
  // With events their sum counts. Without one, null makes CheckBuildingBuilt take its counting
  // branch.
  return param ? CompareValue(need, param->value) : CheckBuildingBuilt(battle, need, nullptr);
}

bool CheckAvailableBuilding(const Need& need, const NeedParam* param) {
  // The event already carries the count, so it is judged even without a battle.
  if (param) return CompareCount(need, param->value);
  const auto battle = LocalBattle::Current();
  // Without the second test, an empty second player would be compared with the owners below.
  if (!battle || !ChosenPlayer(*battle, need)) return false;
  std::int32_t count = 0;
  // Unfinished buildings count unless the need sets isBuilt: two finished and one unfinished give
  // 2 with it and 3 without.
  for (const auto [entity, building, owner] : battle->frame.Filter<Building, PlayerComponent>())
    count += owner.value == ChosenPlayer(*battle, need) && (building.isBuilt || !need.isBuilt) &&
             HasConstructionType(battle->frame, need, building);
  return CompareCount(need, count);
}

bool CheckIsBuildingUnderConstruction(const LocalBattle& battle, const Need& need, const NeedParam*) {
  // An upgrade counts as construction too, though the building is already built.
  for (const auto [entity, building, owner] : battle.frame.Filter<Building, PlayerComponent>())
    if (battle.IsMeant(need, owner.value) && HasConstructionType(battle.frame, need, building) &&
        (!building.isBuilt || building.isUpgrading))
      return true;
  return false;
}

// Squads

// A squad that its owner can't recruit has every tier.
bool HasTier(const Frame& frame, const Need& need, const SquadData& data, const PlayerStatistics& owner) {
  // The owner's recruits are kept under the hash of the card, and lead to the asset that knows the
  // tier.
  const auto* const recruit = frame.Resolve(owner.recruitConfigsByMetaHashcode).Find(data.metaConnector.idHashcode);
  const auto* const config = recruit ? frame.Find(*recruit) : nullptr;
  return !config || config->info.tier == need.tier;
}

// A squad that is no card has every rarity.
bool HasRarity(const Need& need, const SquadData& data) {
  // The squad knows only the hash of its card, so each configured id is hashed until one fits. A
  // card without contents is read as an empty one.
  for (const auto& [id, card] : MetaServer::Config()->cards)
    if (IdHash(id) == data.metaConnector.idHashcode) return static_cast<int>(card.OrEmpty().rarity) == need.rarity;
  return true;
}

// Gives nothing where the tier is asked for and the squad's owner has no avatar.
std::optional<bool> IsWantedSquad(const LocalBattle& battle, const Need& need, EntityRef squad) {
  const auto& frame = battle.frame;
  const auto* const data = SquadDataOf(frame, squad);
  // IsOwnerMeant also proves that the squad has an owner, which the next line dereferences. Moving
  // that line up would break this.
  if (!data || !IsOwnerMeant(battle, need, squad) || !frame.Has<MetaInfo>(squad)) return false;
  const auto owner = frame.Get<PlayerComponent>(squad)->value;
  const auto* const statistics = StatisticsOf(frame, owner);
  // Kept apart from false, since CheckSquadCreated ends its count on this but goes on after a
  // squad that doesn't fit.
  if (need.tier != 0 && !statistics) return std::nullopt;
  // Tier 0 and rarity 0 ask for nothing. The statistics are dereferenced only with another tier,
  // where the line above has ruled out null.
  return HasCard(frame, need, squad) && HasNation(frame, need, owner) && HasUnitType(frame, need, squad) &&
         (need.tier == 0 || HasTier(frame, need, *data, *statistics)) && (need.rarity == 0 || HasRarity(need, *data));
}

bool CheckSquadCreated(const LocalBattle& battle, const Need& need, const NeedParam* param) {
  // For a single squad, a tier that can't be told is a plain no.
  if (param) return IsWantedSquad(battle, need, param->entityRef).value_or(false);
  std::int32_t count = 0;
  for (const auto [entity, squad] : battle.frame.Filter<Squad>()) {
    const auto isWanted = IsWantedSquad(battle, need, entity);
    // One squad whose tier can't be told makes the whole need fail, however many have been
    // counted.
    if (!isWanted) return false;
    count += *isWanted;
  }
  return CompareValue(need, count);
}

bool CheckAvailableSquads(const Need& need, const NeedParam*) {
  std::int32_t count = 0;
  // Without a battle the count stays 0 and is still compared, unlike in needs wrapped in InBattle,
  // which simply fail.
  if (const auto battle = LocalBattle::Current())
    for (const auto [entity, squad, owner] : battle->frame.Filter<Squad, PlayerComponent>())
      count += battle->IsMeant(need, owner.value) && HasUnitType(battle->frame, need, entity);
  return CompareValue(need, count);
}

bool CheckAvailableSquadsOfType(const Need& need, const NeedParam* param) {
  if (param) return CompareCount(need, param->value);
  const auto battle = LocalBattle::Current();
  // As with capture points, -1 says that there is no battle. A missing second player, on the next
  // line, fails without any comparison.
  if (!battle) return CompareCount(need, -1);
  if (!ChosenPlayer(*battle, need)) return false;
  std::int32_t count = 0;
  for (const auto [entity, squad, owner] : battle->frame.Filter<Squad, PlayerComponent>()) {
    const auto* const data = battle->frame.Find(squad.assetConf);
    // Compares the type directly, so NoType isn't a wildcard here as it is in HasUnitType.
    count += owner.value == ChosenPlayer(*battle, need) && data && data->UnitType == need.unitType;
  }
  return CompareCount(need, count);
}

// Measures on the ground: the y of vector2 is set against z, and height is ignored.
bool IsInRadius(const Need& need, const FPVector3& position) {
  const auto x = position.x - need.vector2.x;
  const auto z = position.z - need.vector2.y;
  // Compares squares, which spares the root. The edge is outside: with radius 5, offsets of 3 and
  // 4 give 25, which isn't less than 25.
  return x * x + z * z < need.fpValue * need.fpValue;
}

bool IsWantedUnit(const LocalBattle& battle, const Need& need, EntityRef entity) {
  const auto* const unit = battle.frame.Get<Unit>(entity);
  // Type and card come from different places: the type from the unit's squad, the card from the
  // unit itself. An entity that is no unit passes the type test only if the need names no type.
  return IsOwnerMeant(battle, need, entity) && HasUnitType(battle.frame, need, unit ? unit->squad : EntityRef()) &&
         HasCard(battle.frame, need, entity);
}

bool CheckSquadInRadius(const LocalBattle& battle, const Need& need, const NeedParam* param) {
  // Shared by both ways below, so that an event and a search judge a unit by the same rules.
  const auto isThere = [&](EntityRef entity) {
    const auto* const transform = battle.frame.Get<Transform3D>(entity);
    return transform && IsWantedUnit(battle, need, entity) && IsInRadius(need, transform->position);
  };
  if (param) return isThere(param->entityRef);
  // One unit in the circle is enough; the rest of its squad may be elsewhere.
  for (const auto [entity, movable, unit] : battle.frame.Filter<Movable, Unit>())
    if (isThere(entity)) return true;
  return false;
}

bool CheckTargetInRadius(const LocalBattle& battle, const Need& need, const NeedParam*) {
  for (const auto [entity, movable, unit] : battle.frame.Filter<Movable, Unit>()) {
    const auto* const squad = battle.frame.Get<Squad>(unit.squad);
    // Judges where the squad has been ordered to, not where the unit stands, so the need can hold
    // before anybody arrives.
    if (squad && IsWantedUnit(battle, need, entity) && IsInRadius(need, squad->activeCommandPosition)) return true;
  }
  return false;
}

// Economy

bool CheckPlayerTier(const LocalBattle& battle, const Need& need, const NeedParam*) {
  const auto player = ChosenPlayer(battle, need);
  // An empty second player gives no state, and so the need fails.
  const auto* const state = player ? TryGetPlayerState(battle.frame, player) : nullptr;
  return state && CompareValue(need, state->tier);
}

bool CheckEconomyUpgraded(const Need& need, const NeedParam* param) {
  const auto battle = LocalBattle::Current();
  // Without a battle nothing is upgraded, which is just what a need with isNot asks for.
  if (!battle) return need.isNot;
  // isNot turns the whole condition round, the player included: an event of another player fulfils
  // such a need.
  if (param) return (param->playerRef == battle->player && CompareValue(need, param->value)) != need.isNot;
  const auto* const state = TryGetPlayerState(battle->frame, battle->player);
  return (state && CompareValue(need, state->tier)) != need.isNot;
}

bool CheckSupplyAmountChanged(const LocalBattle& battle, const Need& need, const NeedParam*) {
  // The first avatar whose owner is meant decides, and later ones aren't looked at.
  for (const auto [entity, owner, avatar, state] : battle.frame.Filter<PlayerComponent, PlayerAvatar, PlayerState>())
    if (battle.IsMeant(need, owner.value)) return CompareValue(need, state.supply.ToInt());
  // Reached when no avatar fits. Another player then counts as having no supply, while a need for
  // the local player fails.
  return !need.myPlayer && CompareValue(need, 0);
}

bool CheckTierAvailableToUpgrade(const LocalBattle& battle, const Need& need, const NeedParam*) {
  const auto* const state = TryGetPlayerState(battle.frame, battle.player);
  // The need's tier is the one the player has now, not the one to be bought. A running upgrade
  // rules out the next.
  if (!state || state->tierUpgrading || state->tier != need.tier) return false;
  const auto price = TryGetNextTierPrice(battle.frame, battle.player);
  // Without a price there is no next tier to buy. Supply that equals the price is enough.
  return price && state->supply >= FP(*price);
}

bool CheckTierUpgrading(const LocalBattle& battle, const Need& need, const NeedParam*) {
  const auto* const state = TryGetPlayerState(battle.frame, battle.player);
  // Without a state the need fails even with isNot, unlike CheckEconomyUpgraded without a battle.
  return state && static_cast<bool>(state->tierUpgrading) != need.isNot;
}

// What players have done

bool CheckFirstBloodAchieved(const LocalBattle& battle, const Need& need, const NeedParam* param) {
  // The event brings the nation in value2, so the player's data isn't needed.
  if (param) return battle.IsMeant(need, param->playerRef) && MatchesNation(need, param->value2);
  // Without an event the answer comes from what the statistics have recorded, so the need can hold
  // long after the moment itself.
  const auto player = OtherPlayer(battle, need);
  const auto* const statistics = StatisticsOf(battle.frame, player);
  return HasNation(battle.frame, need, player) && statistics && statistics->firstBloodAchieved;
}

bool CheckSkillActivated(const LocalBattle& battle, const Need& need, const NeedParam* param) {
  // A need without a name takes any general. Both ways below use this, one with the event's hash
  // and one with that of the player's data.
  const auto hasGeneral = [&](std::int32_t idHash) {
    return need.stringValue.empty() || idHash == IdHash(need.stringValue);
  };
  // Judges a single activation; how often the skill has been used is compared only below, or as a
  // sum in SumOr.
  if (param) return battle.IsMeant(need, param->playerRef) && hasGeneral(param->value2);
  const auto player = OtherPlayer(battle, need);
  const auto* const data = battle.frame.PlayerData<RuntimePlayer>(player);
  const auto* const statistics = StatisticsOf(battle.frame, player);
  // Missing player data counts as general 0, which a need without a name still accepts. Missing
  // statistics fail.
  return HasNation(battle.frame, need, player) && hasGeneral(data ? data->general.idHash : 0) && statistics &&
         CompareValue(need, statistics->skillActivatedCount);
}

// The battle itself

bool AskSimulation(const LocalBattle& battle, const Need& need, const NeedParam*) {
  // Hands the question to the simulation's own check, seen from the local player. The event isn't
  // passed on.
  return CheckNeed(battle.frame, need, battle.player);
}

bool CheckTutorialInBattle(const LocalBattle& battle, const Need& need, const NeedParam*) {
  // With isNot the need holds in every other tutorial, but still only in a battle, since InBattle
  // fails first.
  return (TutorialId{battle.frame.Setup<RuntimeConfig>().currentTutorialId} == need.tutorialId) != need.isNot;
}

// Tests without InBattle find the battle themselves, because they can answer without one. Wrapping
// them would change that answer. The third entry, where given, judges the sum of events.
constexpr CheckableNeed kBattleStateNeeds[] = {
    {NeedType::PointStateChanged, &InBattle<CheckPointStateChanged>},
    {NeedType::CapturePointsState, &CheckCapturePointsState},
    {NeedType::BuildingBuilt, &InBattle<CheckBuildingBuilt>, &InBattle<CheckBuildingsBuiltSoFar>},
    {NeedType::AvailableBuilding, &CheckAvailableBuilding},
    {NeedType::IsBuildingUnderConstruction, &InBattle<CheckIsBuildingUnderConstruction>},
    {NeedType::SquadCreated, &InBattle<CheckSquadCreated>, &SumOr<Never>},
    {NeedType::AvailableSquads, &CheckAvailableSquads},
    {NeedType::AvailableSquadsOfType, &CheckAvailableSquadsOfType},
    {NeedType::SquadInRadius, &InBattle<CheckSquadInRadius>},
    {NeedType::TargetInRadius, &InBattle<CheckTargetInRadius>},
    {NeedType::PlayerTier, &InBattle<CheckPlayerTier>},
    {NeedType::EconomyUpgraded, &CheckEconomyUpgraded},
    {NeedType::SupplyAmountChanged, &InBattle<CheckSupplyAmountChanged>},
    {NeedType::TierAvailableToUpgrade, &InBattle<CheckTierAvailableToUpgrade>},
    {NeedType::TierUpgrading, &InBattle<CheckTierUpgrading>},
    {NeedType::FirstBloodAchieved, &InBattle<CheckFirstBloodAchieved>, &SumOr<InBattle<CheckFirstBloodAchieved>>},
    {NeedType::SkillActivated, &InBattle<CheckSkillActivated>, &SumOr<InBattle<CheckSkillActivated>>},
    {NeedType::HealthChanged, &InBattle<AskSimulation>},
    {NeedType::CheckGameState, &InBattle<AskSimulation>},
    {NeedType::TutorialInBattle, &InBattle<CheckTutorialInBattle>},
};

}  // namespace

// Gives a view of the constant table, which needs no owner and stays valid.
std::span<const CheckableNeed> BattleStateNeeds() { return kBattleStateNeeds; }

std::optional<LocalBattle> LocalBattle::Current() {
  const auto runner = SessionRunner::Default();
  // A runner may exist before or after its session runs, and then gives no battle either.
  if (!runner || !runner->IsRunning()) return std::nullopt;
  const auto& players = runner->Game().LocalPlayers();
  // Guards players[0] below, so a battle that is returned has a local player.
  if (players.empty()) return std::nullopt;
  // With a single local player the second is an empty PlayerRef, which ChosenPlayer may hand on.
  return LocalBattle{runner->Game().VerifiedFrame(), players[0], players.size() > 1 ? players[1] : PlayerRef()};
}

}  // namespace game
