/*
 * Keeps the resources in each avatar's `PlayerState`: supply grows every tick, and team points are
 * recounted when squads or their room change. The two are linked, because the occupied team points
 * select the debuff stage that lowers a generator's supply. Income passes through that stage, then
 * the global modifier, then buffs. Other gains and costs go through `TryAddResource`, which also
 * keeps the statistics.
 */
#include "simulation/economy/resource_system.h"

#include "platform/core/errors.h"
#include "platform/lockstep/frame.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/economy/battle_points_system.h"
#include "simulation/economy/events.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/statistics.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need_events.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"

namespace game::simulation {
namespace {

// A second, for one player, with the buffs of an entity.
FP GetIncome(const Frame& frame, const ResourceGenerator& generator, PlayerRef player, EntityRef buffed) {
  // The upkeep is taken off first and the bonuses act on what remains. If 10 a second falls to 8
  // by upkeep and the global modifier changes nothing, a buff value of 1.5 gives 12.
  const auto income = frame.Setup<RuntimeConfig>().GlobalBattleModifiers.ApplyModifier(
      NumericModifierKey::SupplyIncomeModifier, GetSupplyPerSecond(frame, generator, player));
  const auto* const buffs = frame.Get<BuffList>(buffed);
  return buffs ? income * buffs->GetEffectValue(frame, EffectType::IncreasedSupplyIncome) : income;
}

}  // namespace

void CalculateTeamPoints(Frame& frame, EntityRef cause) {
  if (frame.IsPredicted()) return;
  // Everything is counted anew from zero, so repeated calls do not add up and a missed signal is
  // made good by the next call.
  for (auto [entity, avatar, state] : frame.Filter<PlayerAvatar, PlayerState>())
    state.teamPoints = state.teamPointsMax = 0;
  for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>()) {
    // Dead squads occupy nothing, and squads whose owner has no avatar are passed over.
    auto* const state = squad.isAlive ? TryGetPlayerState(frame, owner.value) : nullptr;
    const auto* const data = state ? frame.Find(squad.assetConf) : nullptr;
    if (data) state->teamPoints += data->TeamPointsCost;
  }
  const auto& modifiers = frame.Setup<RuntimeConfig>().GlobalBattleModifiers;
  // Each holder is modified and turned into a whole number by itself, so fractions of several
  // holders do not add up to another point.
  for (const auto [entity, holder, owner] : frame.Filter<TeamPointsHolder, PlayerComponent>())
    if (auto* const state = holder.enabled ? TryGetPlayerState(frame, owner.value) : nullptr)
      state->teamPointsMax += modifiers.ApplyModifier(NumericModifierKey::TeampointsMaxModifier, holder.value).ToInt();

  // Only the event depends on `cause`; the recount covers all players. If the cause has no owner,
  // the event carries an empty player.
  const auto* const owner = frame.Get<PlayerComponent>(cause);
  const auto player = owner ? owner->value : PlayerRef();
  frame.Raise<EventTeamPointsChanged>(GetCurrentTeamPointsAmount(frame, player), player);
}

void ResourceSystem::OnEnabled(Frame& frame) { CalculateTeamPoints(frame, {}); }
// A squad that is disbanded and then removed may set off two recounts, which does no harm because
// each starts from zero.
void ResourceSystem::OnSquadCreated(Frame& frame, EntityRef squad) { CalculateTeamPoints(frame, squad); }
void ResourceSystem::OnSquadDisbanded(Frame& frame, EntityRef squad) { CalculateTeamPoints(frame, squad); }
void ResourceSystem::OnRemoved(Frame& frame, EntityRef entity, Squad&) { CalculateTeamPoints(frame, entity); }

void ResourceSystem::Update(Frame& frame) {
  for (auto [entity, avatar, owner, state, statistics] :
       frame.Filter<PlayerAvatar, PlayerComponent, PlayerState, PlayerStatistics>()) {
    // The income is per second and already rounded up, so 9.3 counts as 10 and a tick of 0.1
    // seconds pays 1. Fractions of a unit stay in `supply` from tick to tick.
    const auto gain = GetSupplyIncome(frame, owner.value) * frame.DeltaTime();
    state.supply += gain;
    statistics.supplyCollected += gain;
  }
  // The needs are checked on every tenth frame only, and not on predicted ones, while the income
  // above is paid on every frame.
  if (frame.IsPredicted() || frame.Number() % 10 != 0) return;
  SendNeedEvent(frame, NeedType::SupplyAmountChanged);
  SendNeedEvent(frame, NeedType::TierAvailableToUpgrade);
}

PlayerState MakePlayerState(Frame& frame, PlayerRef player) {
  // Stands in when the config names no initial state, so that the fields below are read the same
  // way in both cases.
  static const InitialPlayerState kNone;
  const auto* const found = frame.Find(frame.Setup<RuntimeConfig>().initialPlayerStateRef);
  const auto& initial = found ? *found : kNone;
  return {.supply = initial.supply,
          .battlePoints = initial.battlePointsAmount,
          .victoryPoints = initial.victoryPoints,
          .randomNum = frame.Rng().Next(0, 100),
          .tierUpgradeTimer = initial.tierUpgradeTimer,
          .tier = initial.tier,
          .tierUpgrading = initial.tierUpgrading,
          .teamPoints = initial.teamPoints,
          .teamPointsMax = initial.teamPointsMax,
          .player = player};
}

PlayerState* TryGetPlayerState(Frame& frame, PlayerRef player) {
  return frame.Get<PlayerState>(TryGetPlayerAvatarRef(frame, player));
}

const PlayerState* TryGetPlayerState(const Frame& frame, PlayerRef player) {
  return frame.Get<PlayerState>(TryGetPlayerAvatarRef(frame, player));
}

std::int32_t GetBattleResource(const Frame& frame, PlayerRef player, BattleResourceType resource) {
  const auto* const state = TryGetPlayerState(frame, player);
  // For team points -1 can also be a real result: the room may shrink below what squads occupy,
  // and a maximum of 50 with 60 occupied gives -10.
  if (!state) return -1;
  switch (resource) {
    case BattleResourceType::Supply: return state->supply.ToInt();
    case BattleResourceType::Ammo: return 0;
    case BattleResourceType::Teampoints: return state->teamPointsMax - state->teamPoints;
    case BattleResourceType::Battlepoints: return state->battlePoints.ToInt();
  }
  throw ArgumentOutOfRangeException("resource");
}

bool HasBattleResource(const Frame& frame, PlayerRef player, std::int32_t price, BattleResourceType resource) {
  // A price of 0 is affordable even without an avatar or with negative free team points.
  return price == 0 || GetBattleResource(frame, player, resource) >= price;
}

std::int32_t GetCurrentTeamPointsAmount(const Frame& frame, PlayerRef player) {
  const auto* const state = TryGetPlayerState(frame, player);
  return state ? state->teamPoints : 0;
}

std::int32_t GetCurrentMaxTeamPointsAmount(const Frame& frame, PlayerRef player) {
  const auto* const state = TryGetPlayerState(frame, player);
  return state ? state->teamPointsMax : 0;
}

bool TryAddResource(Frame& frame, PlayerRef player, BattleResourceType resourceType, FP amount,
                    bool cancelIfNotEnough) {
  auto* const state = TryGetPlayerState(frame, player);
  if (!state) return false;
  // Only supply goes on past the switch, so `cancelIfNotEnough` has no effect on the other
  // resources. Team points are rejected because `CalculateTeamPoints` derives them from squads and
  // holders.
  switch (resourceType) {
    case BattleResourceType::Supply: break;
    case BattleResourceType::Ammo: return true;
    case BattleResourceType::Battlepoints: BattlePointsSystem::ChangeBattlePoints(frame, player, amount); return true;
    default: throw ArgumentOutOfRangeException("resourceType");
  }
  if (amount < 0) {
    // With a supply of 30 and an amount of -50 this returns before statistics or needs are
    // touched. Without the flag the supply ends at 0.
    if (cancelIfNotEnough && state->supply < -amount) return false;
    const auto spent = (-amount).ToInt();
    ProcessSupplySpentStatistics(frame, player, spent);
    SendNeedEvent(frame, NeedType::SpendSupply, {.value = spent, .playerRef = player});
  } else {
    ProcessSupplyEarnedStatistics(frame, player, amount.ToInt());
  }
  // Does not fall below zero, whatever was asked for.
  state->supply = Max(0, state->supply + amount);
  return true;
}

DebuffStagesData::DebuffStage GetDebuffStage(const Frame& frame, const ResourceGenerator& generator, PlayerRef player) {
  const auto* const state = TryGetPlayerState(frame, player);
  const auto* const debuff = frame.Find(generator.debuffStagesData);
  // The huge amount marks that no stage has been reached, which is also the answer when the
  // player's state or the stage data is absent.
  DebuffStagesData::DebuffStage reached{.teampointsAmount = INT32_MAX};
  if (state && debuff)
    for (const auto& stage : debuff->stages) {
      // Relies on stages sorted by rising amount, as the search ends at the first one not reached.
      // With stages at 0, 50 and 100, a player with 70 team points gets the one at 50.
      if (stage.teampointsAmount > state->teamPoints) break;
      reached = stage;
    }
  return reached;
}

FP GetSupplyPerSecond(const ResourceGenerator& generator, const DebuffStagesData::DebuffStage& stage) {
  // The multiplier is the share that is lost: 10 a second with 0.25 leaves 7.5.
  return generator.supplyPerSecond * (1 - stage.supplyDecreaseMultiplier);
}

FP GetSupplyPerSecond(const Frame& frame, const ResourceGenerator& generator, PlayerRef player) {
  return GetSupplyPerSecond(generator, GetDebuffStage(frame, generator, player));
}

FP GetSupplyIncome(const Frame& frame, PlayerRef player) {
  FP income;
  for (const auto [entity, generator, owner, team] :
       frame.Filter<ResourceGenerator, PlayerComponent, TeamComponent>()) {
    // The skill of the owner silences his generators for teammates too, not just for himself.
    if (!generator.enabled || !owner.value || IsSkillActive(frame, owner.value, SkillType::InstantResources)) continue;
    // A generator that also holds team points pays its owner alone. Any other pays through each
    // constructor entity that the player has in the generator's team, so a player without one gets
    // nothing from it. The owner's share uses the buffs of the generator, a teammate's those of
    // his own constructor entity.
    if (frame.Has<TeamPointsHolder>(entity)) {
      if (owner.value == player) income += GetIncome(frame, generator, player, entity);
      continue;
    }
    // What stands on the map pays the whole team, each by the size of his own army.
    for (const auto [economy, constructor, member, memberTeam] :
         frame.Filter<BuildingConstructor, PlayerComponent, TeamComponent>())
      if (member.value == player && memberTeam.index == team.index)
        income += GetIncome(frame, generator, player, player == owner.value ? entity : economy);
  }
  // Rounded once, after the sum: two generators of 4.2 give 9, not 10.
  return Ceiling(income);
}

// Covers only generators the player owns, without global modifiers, buffs, rounding or the shares
// from teammates, so the second sum can differ from `GetSupplyIncome`.
std::pair<PlayerResources, PlayerResources> CalculateResourcesByPlayer(const Frame& frame, PlayerRef player) {
  std::pair<PlayerResources, PlayerResources> sums;
  if (IsSkillActive(frame, player, SkillType::InstantResources)) return sums;
  for (const auto [entity, generator, owner] : frame.Filter<ResourceGenerator, PlayerComponent>()) {
    if (!generator.enabled || owner.value != player) continue;
    sums.first.supply += generator.supplyPerSecond;
    sums.second.supply += GetSupplyPerSecond(frame, generator, player);
  }
  return sums;
}

}  // namespace game::simulation
