/*
 * Turns one entry of an order into the id of something to recruit or build. An entry that names a
 * squad is answered directly; otherwise one list of the player's statistics is picked and narrowed
 * by the entry's wishes, which are relaxed step by step. A tier the player has not reached ends
 * the search and leaves a flag in the manager, which the walk over the order reads later.
 */
#include "simulation/bot/building_order_choice.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "simulation/bot/building_order.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/statistics.h"

namespace game::simulation {
namespace {

using Candidates = List<BuildingOrderElementData>;

template <class Key>
Candidates FindCandidates(Frame& frame, DictionaryRef<Key, ListIds> lists, Key key) {
  const auto* const found = frame.Resolve(lists).Find(key);
  return found ? frame.Resolve(found->ids) : Candidates();
}

// The first list that exists wins, from unit type down to rarity, and lists are not merged. The
// other wishes are checked afterwards by Fits and the rarity test.
Candidates FindCandidates(Frame& frame, const PlayerStatistics& statistics,
                          const BuildingOrderData::BuildingOrderInfo& info) {
  Candidates found;
  if (info.HasUnitType()) found = FindCandidates(frame, statistics.availableUnitsByType, info.unitType);
  if (!found && info.buildingType >= ConstructionType::Infrastructure)
    found = FindCandidates(frame, statistics.availableBuildingsByType, info.buildingType);
  if (!found && info.tier != 0) found = FindCandidates(frame, statistics.availableUnitsByTier, info.tier);
  if (!found && info.rarity != 0) found = FindCandidates(frame, statistics.availableUnitsByRarity, info.rarity);
  return found;
}

// Tags must all be present: an entry with two tags rejects a candidate that has one of them.
bool Fits(const BuildingOrderElementData& candidate, const BuildingOrderData::BuildingOrderInfo& info) {
  return (info.tier == 0 || candidate.tier == info.tier) &&
         (info.unitType == UnitType::NoType || candidate.unitType == info.unitType) &&
         (info.tags == EntityTag::None || (candidate.tags & info.tags) == info.tags);
}

// Without a match it returns 0 and draws no random number.
template <class Predicate>
std::uint64_t ChooseRandomly(Frame& frame, Candidates candidates, const Predicate& isMeant) {
  const auto count = static_cast<std::int32_t>(std::ranges::count_if(candidates.begin(), candidates.end(), isMeant));
  if (count == 0) return 0;
  auto chosen = frame.Rng().Next(0, count);
  // The draw goes down only on matches, as isMeant is tested first. With three matches and a draw
  // of 1, the first is passed over and the second returned.
  for (const auto& candidate : candidates)
    if (isMeant(candidate) && chosen-- == 0) return candidate.id;
  return 0;
}

}  // namespace

std::uint64_t GetEntityByParameters(Frame& frame, PlayerRef player, const BuildingOrderData::BuildingOrderInfo& info,
                                    EntityBuildingManager& manager) {
  const auto* const statistics = TryGetStatistics(frame, player);
  if (!statistics) return 0;
  if (info.useSquadId) {
    const auto* const card = frame.Resolve(statistics->availableUnitsById).Find(info.squadId.idHashcode);
    // The override needs no available card, and this path returns before the tier check.
    return info.overrideSquadAsset ? info.overrideSquadAsset.id : card ? card->id : 0;
  }

  const auto candidates = FindCandidates(frame, *statistics, info);
  const auto* const state = TryGetPlayerState(frame, player);
  // An entry of tier 3 for a player at tier 2 stops here, but only if there are candidates;
  // cheating entries go on.
  if (info.tier != 0 && !info.cheat && candidates.Count() > 0 && (!state || state->tier < info.tier)) {
    manager.needIncreaseTier = true;
    return 0;
  }
  const auto hasRarity = [&](const auto& candidate) { return info.rarity == 0 || candidate.rarity == info.rarity; };
  if (const auto id = ChooseRandomly(
          frame, candidates, [&](const auto& candidate) { return Fits(candidate, info) && hasRarity(candidate); }))
    return id;
  // Second pass: rarity is given up, while tier, unit type and tags still bind.
  if (const auto id = ChooseRandomly(frame, candidates, [&](const auto& candidate) { return Fits(candidate, info); }))
    return id;
  return ChooseRandomly(frame, FindCandidates(frame, statistics->availableUnitsByType, UnitType::Infantry),
                        [](const auto&) { return true; });
}

}  // namespace game::simulation
