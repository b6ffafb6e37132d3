/*
 * Advances running tier upgrades and, when one is complete, copies the new tier's values into the
 * player's economy entity. Two tables are read with the index `tier - 1`: the construction data
 * describes the step up from the current tier, the tier data what the current tier provides. Tiers
 * therefore count from 1.
 */
#include "simulation/economy/tier_system.h"

#include <span>

#include "platform/lockstep/frame.h"
#include "simulation/buildings/building.h"
#include "simulation/economy/events.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_player.h"
#include "simulation/scenario/need_events.h"

namespace game::simulation {
namespace {

std::span<const TierData::TierInfo> GetTiers(const Frame& frame, PlayerRef player) {
  const auto* const setup = frame.PlayerData<RuntimePlayer>(player);
  // Player data or the asset may be absent; callers then get an empty span and need no null check.
  const auto* const data = setup ? frame.Find(setup->tierData) : nullptr;
  return data ? std::span<const TierData::TierInfo>(data->data) : std::span<const TierData::TierInfo>();
}

void UpgradeEconomics(Frame& frame, EntityRef economy, const PlayerState& state, TeamPointsHolder& holder,
                      ResourceGenerator& generator) {
  const auto tiers = GetTiers(frame, state.player);
  // The tier is at least 1 here, since `TryGetNextTier` has accepted the one before it. Beyond the
  // table the economy keeps its old values.
  if (state.tier > std::ssize(tiers)) return;
  const auto& tier = tiers[static_cast<std::size_t>(state.tier) - 1];
  // Must be set before the recount, which sums up the holders' values.
  holder.value = tier.teamPoints;
  CalculateTeamPoints(frame, economy);
  generator.debuffStagesData = tier.stagesData;
  generator.supplyPerSecond = tier.supplyPerSecond;
  SendNeedEvent(frame, NeedType::EconomyUpgraded, {.value = state.tier, .playerRef = state.player});
}

}  // namespace

void TierSystem::Update(Frame& frame) {
  for (auto [entity, owner, holder, generator, constructor] :
       frame.Filter<PlayerComponent, TeamPointsHolder, ResourceGenerator, BuildingConstructor>()) {
    auto* const state = TryGetPlayerState(frame, owner.value);
    const auto* const next = state && state->tierUpgrading ? TryGetNextTier(frame, owner.value) : nullptr;
    if (!next) continue;
    // Advances once for each matching entity, so the duration is right for a player who owns one
    // such entity.
    state->tierUpgradeTimer += frame.DeltaTime();
    if (state->tierUpgradeTimer < next->priceTime) continue;
    // Time beyond `priceTime` is dropped and not carried into the next upgrade.
    state->tierUpgradeTimer = 0;
    state->tierUpgrading = false;
    // Raised before `UpgradeEconomics`, which looks up the values by the new tier.
    ++state->tier;
    UpgradeEconomics(frame, entity, *state, holder, generator);
    frame.Raise<EventOnPlayerTierUp>(owner.value, state->tier);
    SendNeedEvent(frame, NeedType::PlayerTier, {.value = state->tier, .playerRef = owner.value});
    SendNeedEvent(frame, NeedType::TierUpgrading);
  }
}

const ConstructionData::TierLevelInfo* TryGetNextTier(const Frame& frame, PlayerRef player) {
  const auto* const state = TryGetPlayerState(frame, player);
  const auto* const setup = frame.PlayerData<RuntimePlayer>(player);
  const auto* const data = state && setup ? frame.Find(setup->constructionData) : nullptr;
  // With three entries, tier 1 gives the first, tier 3 the last, and tier 4 null.
  return data && 1 <= state->tier && state->tier <= std::ssize(data->tiers)
             ? &data->tiers[static_cast<std::size_t>(state->tier) - 1]
             : nullptr;
}

std::optional<std::int32_t> TryGetNextTierPrice(const Frame& frame, PlayerRef player) {
  const auto* const next = TryGetNextTier(frame, player);
  // An empty result means that there is no next tier, which a price of 0 could not express.
  return next ? std::optional(next->GetPrice(frame)) : std::nullopt;
}

std::int32_t GetMaxTier(const Frame& frame, PlayerRef player) {
  return static_cast<std::int32_t>(GetTiers(frame, player).size());
}

TierData::TierInfo GetMaxTierInfo(const Frame& frame, PlayerRef player) {
  const auto tiers = GetTiers(frame, player);
  return tiers.empty() ? TierData::TierInfo() : tiers.back();
}

}  // namespace game::simulation
