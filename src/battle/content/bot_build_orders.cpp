/*
 * Chooses the building orders that a bot follows and condenses their squad descriptions into
 * requirements for cards. PrepareBotVariantIndexes draws an index for each variant, and
 * FindBuildOrders turns the indexes into orders. Both walk the same variant list and match by
 * position, so indexes must be used with the bot and assets they were drawn for. MergeOrders then
 * folds the orders' entries into groups, whose search IsMetBy tests against a card.
 */
#include "battle/content/bot_build_orders.h"

#include <algorithm>

#include "battle/content/card_types.h"
#include "meta/rules/card_collection.h"
#include "platform/core/format.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep/prototype.h"
#include "protomodel/cards/card.proto.h"
#include "simulation/bot/building_order.h"

namespace game::battle {
namespace {

using Variant = simulation::BuildingOrderVariantsConfig::BuildingOrderRandomVariant;
using simulation::EntityTag;
using simulation::UnitType;

// A bot without a building manager, or whose config is not found, has no variants, and both
// callers then return empty lists. The span points into the asset and must not outlive it.
std::span<const Variant> GetVariants(const lockstep::AssetDatabase& assets, const lockstep::EntityPrototype& bot) {
  const auto* const manager = bot.Get<simulation::EntityBuildingManager>();
  const auto* const config = manager ? assets.Find(manager->buildingOrderVariants) : nullptr;
  return config ? config->buildingOrderVariants : std::span<const Variant>();
}

// The entries' values are rising thresholds. A number that reaches none of them gives the first entry.
std::uint8_t GetIndexByRandomValue(const Variant& variant, float value) {
  // The comparison is strict. With thresholds 0.25, 0.5 and 1, a value of 0.3 gives index 1, and
  // 0.5 itself gives index 2.
  const auto entry =
      std::ranges::find_if(variant.entries, [value](const auto& one) { return lockstep::ToFloat(one.value) > value; });
  return static_cast<std::uint8_t>(entry == variant.entries.end() ? 0 : entry - variant.entries.begin());
}

}  // namespace

std::vector<std::uint8_t> PrepareBotVariantIndexes(const lockstep::AssetDatabase& assets,
                                                   const lockstep::EntityPrototype& bot,
                                                   const std::function<float()>& draw) {
  std::vector<std::uint8_t> indexes;
  // A number is drawn only where there is a choice, so how many random numbers are used depends on
  // the content. The other variants still get a 0, which keeps the positions aligned.
  for (const auto& variant : GetVariants(assets, bot))
    indexes.push_back(variant.entries.size() > 1 ? GetIndexByRandomValue(variant, draw()) : 0);
  return indexes;
}

BuildOrders FindBuildOrders(const lockstep::AssetDatabase& assets, const lockstep::EntityPrototype& bot,
                            std::span<const std::uint8_t> indexes) {
  BuildOrders orders;
  for (const auto& variant : GetVariants(assets, bot)) {
    // One order is pushed per variant, so orders.size() is the position of the current one. A list
    // of indexes that is too short counts as 0 from there on.
    const auto* order = assets.Find(variant.GetOrderData(orders.size() < indexes.size() ? indexes[orders.size()] : 0));
    // The drawn entry comes first, then the variant's own reference, then the order embedded in
    // the variant. So no pointer in the result is null.
    if (!order) order = assets.Find(variant.buildingsOrderRef);
    orders.push_back(order ? order : &variant.buildingsOrder);
  }
  return orders;
}

bool BuildOrderDataMerger::MergeResult::TryMerge(const SearchResult& other) {
  // A field blocks the merge only if both sides set it and they differ. All three checks come
  // before the first assignment, so a refused entry leaves the group as it was.
  if (other.unitType != UnitType::NoType && search.unitType != UnitType::NoType && other.unitType != search.unitType)
    return false;
  // Tags must be equal as a whole; sharing some of them is not enough.
  if (other.tags > EntityTag{} && search.tags > EntityTag{} && other.tags != search.tags) return false;
  if (other.rarity > 0 && search.rarity > 0 && other.rarity != search.rarity) return false;

  // Only fields that the group left open are filled. A group with a unit type and no rarity that
  // takes in rarity 3 asks for both from then on, and refuses rarity 2.
  if (search.unitType == UnitType::NoType) search.unitType = other.unitType;
  if (search.tags == EntityTag{}) search.tags = other.tags;
  if (search.rarity == 0) search.rarity = other.rarity;
  ++mergedOrdersCount;
  return true;
}

bool BuildOrderDataMerger::SearchResult::IsMetBy(const protomodel::cards::CardConfig& card) const {
  // The card must carry all wanted tags but may have more: wanted bits 6 accept a card with 7, not
  // one with 4.
  const auto wantedTags = tags == EntityTag::None ? 0 : static_cast<std::int64_t>(tags);
  return !CardCollection::IsBuilding(card) &&
         (unitType == UnitType::NoType || unitType == CardTypeToUnitType(card.type)) &&
         (card.allTags & wantedTags) == wantedTags && (rarity == 0 || rarity == static_cast<int>(card.rarity));
}

std::vector<BuildOrderDataMerger::MergeResult> BuildOrderDataMerger::MergeOrders(const BuildOrders& dataList) {
  std::vector<MergeResult> groups;
  for (const auto* const order : dataList)
    for (const auto& entry : order->buildingsOrder) {
      if (entry.useSquadId) continue;
      const SearchResult search{entry.unitType, entry.tags, entry.rarity};
      // The entry joins the first group that takes it, even if a later one would fit as well, so
      // the order of entries affects the groups. After rarities 2 and 3 have founded two groups,
      // an entry for any rarity goes to the first.
      auto group = groups.begin();
      while (group != groups.end() && !group->TryMerge(search)) ++group;
      // The founding entry is already counted, as mergedOrdersCount starts at 1 and TryMerge adds
      // one for each later entry.
      if (group == groups.end()) groups.push_back({search});
    }
  return groups;
}

std::string ToString(const BuildOrderDataMerger::SearchResult& search) {
  return Format("UnitType: {0}, Tags: {1}, Rarity: {2}", search.unitType, search.tags, search.rarity);
}

std::string ToString(const BuildOrderDataMerger::MergeResult& group) {
  return Format("Merged Orders: {0}, {1}\nOrders:", group.mergedOrdersCount, ToString(group.search));
}

}  // namespace game::battle
