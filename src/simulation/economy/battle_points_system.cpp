/*
 * Turns events of the battle into changes of the players' battle points. Update pays a steady
 * income over time, and the signal handlers pay for dead squads, destroyed buildings, captured
 * points and lost victory points. Every amount comes from the reward data of the player who is
 * paid, so two players may get different sums for the same event. All payments end in
 * ChangeBattlePoints, which scales them for bots, keeps the total in its range and raises the
 * event.
 */
#include "simulation/economy/battle_points_system.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damageable.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/economy_data.h"
#include "simulation/economy/events.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/statistics.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"

namespace game::simulation {
namespace {

using Reward = FP BattlePointsData::*;
// Indexed by tier minus 1. Both tables need the same length, since OnSquadDead checks the tier
// against this one only.
constexpr Reward kForKills[] = {&BattlePointsData::killWithTier1, &BattlePointsData::killWithTier2,
                                &BattlePointsData::killWithTier3};
constexpr Reward kForLosses[] = {&BattlePointsData::dieWithTier1, &BattlePointsData::dieWithTier2,
                                 &BattlePointsData::dieWithTier3};

// Each player has his own rewards.
const BattlePointsData& DataOf(const Frame& frame, PlayerRef player) {
  // Stands in when the player has no setup or no reward data, so that callers always get a valid
  // reference.
  static const BattlePointsData kNone;
  const auto* const setup = frame.PlayerData<RuntimePlayer>(player);
  const auto* const data = setup ? frame.Find(setup->battlePointsData) : nullptr;
  return data ? *data : kNone;
}

// The sign isn't looked at, so a scale of 0.5 halves a gain of 10 to 5 and a cost of 10 to 5 as
// well.
FP GetScaledDiffIfBot(const Frame& frame, PlayerRef player, FP difference) {
  const auto* const bot = frame.Get<Bot>(TryGetBotRef(frame, player));
  return bot ? difference * bot->battlePointsIncomeScale : difference;
}

void Pay(Frame& frame, PlayerRef player, Reward reward) {
  BattlePointsSystem::ChangeBattlePoints(frame, player, DataOf(frame, player).*reward);
}

// Takes the first step in list order that has begun, so later steps must stand before earlier ones
// to be reached. With times 60 and 0 in this order, 30 seconds select the second step and 90 the
// first. Steps with 0 points are passed over and don't stop the income.
FP GetIncome(const BattlePointsData& data, FP elapsed) {
  const auto step = std::ranges::find_if(data.battlePointsPerTime,
                                         [&](const auto& one) { return one.time < elapsed && one.points != 0; });
  return step == data.battlePointsPerTime.end() ? 0 : step->points;
}

// Returns the tier of the squad's card among those that the player recruits, or 0 when it isn't one of them.
std::int32_t GetTier(const Frame& frame, EntityRef squad, PlayerRef player) {
  const auto* const data = SquadDataOf(frame, squad);
  const auto* const statistics = TryGetStatistics(frame, player);
  if (!data || !statistics) return 0;
  const auto* const recruit =
      frame.Resolve(statistics->recruitConfigsByMetaHashcode).Find(data->metaConnector.idHashcode);
  const auto* const config = recruit ? frame.Find(*recruit) : nullptr;
  return config ? config->info.tier : 0;
}

}  // namespace

// The result is clamped, not refused: 95 plus 10 gives 100, and 5 minus 10 gives 0. Whoever takes
// points has to check beforehand that there are enough. The event is raised even if the total
// stays the same.
void BattlePointsSystem::ChangeBattlePoints(Frame& frame, PlayerRef player, FP difference) {
  auto* const state = TryGetPlayerState(frame, player);
  if (!state) return;
  state->battlePoints =
      Clamp(state->battlePoints + GetScaledDiffIfBot(frame, player, difference), BattlePointsMin, BattlePointsMax);
  frame.Raise<EventOnBattlePointsChanged>(player, state->battlePoints);
}

void BattlePointsSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  // Seconds since the start of the battle, derived from the frame number, so no timer has to be
  // kept.
  const auto elapsed = frame.DeltaTime() * (frame.Number() - frame.Globals<Globals>().gameStartFrame);
  for (auto [entity, owner, state] : frame.Filter<PlayerComponent, PlayerState>()) {
    const auto income = GetIncome(DataOf(frame, owner.value), elapsed);
    // The income is a rate per second, paid for the time since this player's last update: 2 points
    // a second over 0.5 seconds give 1.
    ChangeBattlePoints(frame, owner.value, income * (elapsed - state.lastBattlePointsUpdateTime));
    // Moved on also when the income was 0, so that time without income isn't paid for later.
    state.lastBattlePointsUpdateTime = elapsed;
  }
}

// The tier is looked up among the recruits of the dead squad's owner and used for both payments.
// If the killer belongs to no player, neither side is paid.
void BattlePointsSystem::OnSquadDead(Frame& frame, EntityRef squad, EntityRef killer) {
  const auto* const owner = frame.Get<PlayerComponent>(squad);
  const auto* const winner = frame.Get<PlayerComponent>(killer);
  if (!owner || !winner) return;
  const auto tier = GetTier(frame, squad, owner->value);
  // Tier 0 means that no card was found and would give index -1. Tier 2 passes and reads index 1,
  // the rewards for tier 2.
  if (tier < 1 || tier > std::ssize(kForKills)) return;
  Pay(frame, owner->value, kForLosses[tier - 1]);
  Pay(frame, winner->value, kForKills[tier - 1]);
}

void BattlePointsSystem::OnBuildingDestroyed(Frame& frame, EntityRef buildingRef) {
  const auto* const owner = frame.Get<PlayerComponent>(buildingRef);
  const auto* const building = frame.Get<Building>(buildingRef);
  const auto* const data = building ? frame.Find(building->assetConf) : nullptr;
  if (!owner || !data) return;
  const auto* const damageable = frame.Get<Damageable>(buildingRef);
  if (!building->isBuilt && damageable && IsAlive(*damageable)) return;  // its owner has called it off
  const bool isPillbox =
      HasAny(data->buildingType, ConstructionType::Fortification | ConstructionType::HQFortification);
  // A pillbox needs only one of the two fortification flags, while Infrastructure has to be the
  // exact type. Other buildings pay nothing.
  if (!isPillbox && data->buildingType != ConstructionType::Infrastructure) return;
  // The signal names no destroyer, so each player other than the owner is paid, from his own
  // rewards.
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i)
    if (const PlayerRef player(i); player != owner->value)
      Pay(frame, player, isPillbox ? &BattlePointsData::killPillbox : &BattlePointsData::killWatchtower);
}

void BattlePointsSystem::OnCapturePointStatusChanged(Frame& frame, EntityRef entityRef) {
  const auto* const owner = frame.Get<PlayerComponent>(entityRef);
  const auto* const point = frame.Get<CapturePoint>(entityRef);
  // The signal comes with other changes of state too; only a completed capture is paid, to the
  // player who then owns the point.
  if (!owner || !point || point->state != CaptureState::Captured) return;
  Pay(frame, owner->value,
      frame.Has<VictoryPointsDebiting>(entityRef) ? &BattlePointsData::captureStrategicPoint
                                                  : &BattlePointsData::captureResourcePoint);
}

// Pays the players of the team that is losing victory points. The sum is worked out from
// chargePerSec for the time of one tick, so it fits one signal per tick: 0.5 battle points per
// victory point, 2 a second and a tick of 0.05 seconds give 0.05.
void BattlePointsSystem::OnPlayerLooseVictoryPoints(Frame& frame, std::int32_t teamIdx) {
  const auto* const points = frame.Find(frame.Setup<RuntimeConfig>().victoryPointData);
  if (!points) return;
  for (const auto [entity, avatar, owner, team] : frame.Filter<PlayerAvatar, PlayerComponent, TeamComponent>())
    if (team.index == teamIdx)
      ChangeBattlePoints(
          frame, owner.value,
          DataOf(frame, owner.value).battlePointsPerVictoryPoint * points->chargePerSec * frame.DeltaTime());
}

}  // namespace game::simulation
