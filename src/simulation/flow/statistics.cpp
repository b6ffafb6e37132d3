/*
 * Turns events of the battle into counts on the avatar of the player concerned. Each function
 * looks for the PlayerStatistics, from a given player or from an entity's owner, and counts
 * nothing if there are none. Plain counters are raised in place; counts by key go through Resolve
 * and GetOrAdd, so the first event of a kind makes its own entry. The keys are read from the
 * entity's components, so an entity must be reported while it still has them.
 */
#include "simulation/flow/statistics.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damageable.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/events.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Null for neutral entities, which have no PlayerComponent, and for owners without an avatar;
// callers must check.
PlayerStatistics* StatisticsOfOwner(Frame& frame, EntityRef entity) {
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  return owner ? TryGetStatistics(frame, owner->value) : nullptr;
}

// Under the entity's card, in its owner's statistics.
void CountByCard(Frame& frame, EntityRef entity, DictionaryRef<std::int32_t, FP> PlayerStatistics::* counts,
                 FP amount) {
  // The pointer to a member picks the dictionary, so that blocked damage, received damage and
  // efficiency share one path. Without a card or statistics the amount is dropped.
  const auto* const card = frame.IsValid(entity) ? frame.Get<MetaInfo>(entity) : nullptr;
  auto* const statistics = StatisticsOfOwner(frame, entity);
  if (card && statistics) frame.Resolve(statistics->*counts).GetOrAdd(card->idHashcode) += amount;
}

}  // namespace

PlayerStatistics* TryGetStatistics(Frame& frame, PlayerRef player) {
  return frame.Get<PlayerStatistics>(TryGetPlayerAvatarRef(frame, player));
}

const PlayerStatistics* TryGetStatistics(const Frame& frame, PlayerRef player) {
  return frame.Get<PlayerStatistics>(TryGetPlayerAvatarRef(frame, player));
}

// A squad without a card or tags isn't counted at all, not even by tier. The tier comes from the
// recruit config, not from the squad.
void ProcessSquadCreatedStatistics(Frame& frame, EntityRef squad, PlayerRef player,
                                   const RecruitConfig& recruitConfig) {
  const auto* const card = frame.Get<MetaInfo>(squad);
  const auto tags = TryGetTag(frame, squad);
  auto* const statistics = TryGetStatistics(frame, player);
  if (!card || !tags || !statistics) return;
  if (card->idHashcode != 0) ++frame.Resolve(statistics->createdUnitsById).GetOrAdd(card->idHashcode);
  if (*tags != EntityTag::None) ++frame.Resolve(statistics->createdUnitsByTags).GetOrAdd(*tags);
  ++frame.Resolve(statistics->createdUnitsByTier).GetOrAdd(recruitConfig.info.tier);
}

void ProcessSquadLostStatistics(Frame& frame, EntityRef squad) {
  const auto* const card = frame.Get<MetaInfo>(squad);
  auto* const statistics = StatisticsOfOwner(frame, squad);
  if (card && statistics) ++frame.Resolve(statistics->lostSquadsById).GetOrAdd(card->idHashcode);
}

// The player is the one who killed, not the squad's owner. Total, type and tier are counted once
// the squad's data is found; a missing card or missing tags only cost the last two counts.
void ProcessSquadKilledStatistics(Frame& frame, EntityRef squad, PlayerRef player) {
  const auto* const killed = frame.Get<Squad>(squad);
  const auto* const data = killed ? frame.Find(killed->assetConf) : nullptr;
  auto* const statistics = TryGetStatistics(frame, player);
  if (!data || !statistics) return;
  // This count is shared by all players and isn't raised here. If it went up before this call, the
  // first kill would already find 1 and nobody would get first blood.
  if (frame.Globals<Globals>().killedSquadsCount == 0) statistics->firstBloodAchieved = true;
  ++statistics->killedSquadsAmount;
  ++frame.Resolve(statistics->killedSquadsByType).GetOrAdd(data->UnitType);
  ++frame.Resolve(statistics->killedSquadsByTier).GetOrAdd(killed->tier);

  const auto* const card = frame.Get<MetaInfo>(squad);
  const auto tags = TryGetTag(frame, squad);
  if (!card || !tags) return;
  if (card->idHashcode != 0) ++frame.Resolve(statistics->killedSquadsById).GetOrAdd(card->idHashcode);
  if (*tags != EntityTag::None) ++frame.Resolve(statistics->killedSquadsByTags).GetOrAdd(*tags);
}

void ProcessRankUpMaxSquadStatistics(Frame& frame, PlayerRef player) {
  if (auto* const statistics = TryGetStatistics(frame, player)) ++statistics->rankMaxUpgradedUnitsAmount;
}

void ProcessSupplySpentStatistics(Frame& frame, PlayerRef player, std::int32_t cost) {
  auto* const statistics = TryGetStatistics(frame, player);
  if (!statistics) return;
  auto& total = statistics->supplySpend.total;  // a scenario can charge any amount
  // Added in 64 bits and then clamped, because a signed 32-bit sum could overflow. With a total of
  // 2147483600 and a cost of 100, the sum 2147483700 is cut to 2147483647.
  total = static_cast<std::int32_t>(std::clamp<std::int64_t>(std::int64_t{total} + cost, INT32_MIN, INT32_MAX));
}

void ProcessSupplyEarnedStatistics(Frame& frame, PlayerRef player, std::int32_t amount) {
  auto* const statistics = TryGetStatistics(frame, player);
  if (!statistics) return;
  statistics->supplyCollected += amount;
  frame.Raise<EventSupplyEarned>(amount);
}

void ProcessResourcePackageCapturedStatistics(Frame& frame, PlayerRef player) {
  if (auto* const statistics = TryGetStatistics(frame, player)) ++statistics->resourcePackageCapturedAmount;
}

void ProcessPointCapturedStatistics(Frame& frame, EntityRef point, PlayerRef player) {
  auto* const statistics = TryGetStatistics(frame, player);
  if (!statistics) return;
  ++statistics->resourcePointsCapturedAmount;
  // Such a point raises both counters, so the strategic ones are part of the other number and must
  // not be added to it.
  if (frame.Has<VictoryPointsDebiting>(point)) ++statistics->strategicPointsCapturedAmount;
}

void ProcessCoverDestroyedStatistics(Frame& frame, PlayerRef player) {
  if (auto* const statistics = TryGetStatistics(frame, player)) ++statistics->neutralCoverDestroyedAmount;
}

void ProcessSkillActivatedStatistics(Frame& frame, PlayerRef player) {
  if (auto* const statistics = TryGetStatistics(frame, player)) ++statistics->skillActivatedCount;
}

// The player comes from the caller, the keys from the healed entity. The dictionaries are views of
// the same health: 30 points restored to a unit can appear by card, under Squad and under its unit
// type, so they must not be summed together.
void ProcessRestoredHealthStatistics(Frame& frame, EntityRef entity, PlayerRef player, std::int32_t value) {
  auto* const statistics = TryGetStatistics(frame, player);
  if (!statistics) return;
  if (const auto* const card = frame.Get<MetaInfo>(entity))
    frame.Resolve(statistics->restoredHealthById).GetOrAdd(card->idHashcode) += value;
  if (const auto* const unit = frame.Get<Unit>(entity)) {
    frame.Resolve(statistics->restoredHealthByEntityType).GetOrAdd(EntityType::Squad) += value;
    // The unit type stands in the squad's data, not on the unit. If that isn't found, the count by
    // entity type still stands.
    if (const auto* const data = SquadDataOf(frame, unit->squad))
      frame.Resolve(statistics->restoredHealthByUnitType).GetOrAdd(data->UnitType) += value;
  }
  if (const auto* const building = frame.Get<Building>(entity)) {
    frame.Resolve(statistics->restoredHealthByEntityType).GetOrAdd(EntityType::Building) += value;
    if (const auto* const data = frame.Find(building->assetConf))
      frame.Resolve(statistics->restoredHealthByBuildingType).GetOrAdd(data->buildingType) += value;
  }
}

void ProcessBlockedDamageStatistics(Frame& frame, EntityRef entity, FP blockedDamage) {
  CountByCard(frame, entity, &PlayerStatistics::blockDamageById, blockedDamage);
}

void ProcessDamageReceived(Frame& frame, EntityRef entity, FP damage) {
  CountByCard(frame, entity, &PlayerStatistics::receivedDamageById, damage);
}

// The price is looked up among the recruits of the victim's owner, under the victim's card. A
// victim without an owner, or whose card isn't among them, adds nothing.
void ProcessSquadEfficiencyCalculation(Frame& frame, EntityRef shooter, EntityRef victim, FP damage) {
  if (!frame.IsValid(victim)) return;
  const auto* const owner = frame.Get<PlayerComponent>(victim);
  const auto* const card = frame.Get<MetaInfo>(victim);
  const auto* const damageable = frame.Get<Damageable>(victim);
  const auto* const recruiter = owner ? TryGetRecruiter(frame, owner->value) : nullptr;
  if (!card || !damageable || !recruiter) return;
  const auto* const recruit = frame.Resolve(recruiter->recruits).Find(card->idHashcode);
  const auto* const config = recruit ? frame.Find(*recruit) : nullptr;
  if (!config) return;
  // The share of full health times the price: 50 damage to a victim with a maximum health of 200
  // and a price of 40 gives 50 / 200 * 40 = 10 supply, under the shooter's card.
  CountByCard(frame, shooter, &PlayerStatistics::unitEfficiencyById,
              damage / MaxHealth(*damageable) * config->info.price.supply);
}

}  // namespace game::simulation
