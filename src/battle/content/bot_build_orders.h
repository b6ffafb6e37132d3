// Build orders of bots: which of them a bot follows in a battle, and what cards they ask for.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "simulation/bot/building_order_data.h"

namespace protomodel::cards {
struct CardConfig;
}

namespace game::battle {

using BuildOrders = std::vector<const simulation::BuildingOrderData*>;

// Draws one entry for each of the bot's variants. `draw` gives numbers from 0 to 1.
std::vector<std::uint8_t> PrepareBotVariantIndexes(const lockstep::AssetDatabase& assets,
                                                   const lockstep::EntityPrototype& bot,
                                                   const std::function<float()>& draw);
// The orders that such indexes stand for.
BuildOrders FindBuildOrders(const lockstep::AssetDatabase& assets, const lockstep::EntityPrototype& bot,
                            std::span<const std::uint8_t> indexes);

// Folds the entries that describe a squad, in place of naming it, into groups that one card each can serve.
struct BuildOrderDataMerger {
  // NoType, no tags and a rarity below 1 stand for any.
  struct SearchResult {
    simulation::UnitType unitType = simulation::UnitType::NoType;
    simulation::EntityTag tags{};
    std::int32_t rarity = 0;
    bool IsMetBy(const protomodel::cards::CardConfig& card) const;  // by a squad's, never by a building's
    bool operator==(const SearchResult&) const = default;
  };
  struct MergeResult {
    SearchResult search;
    std::int32_t mergedOrdersCount = 1;

    // What the group takes in narrows what it accepts next.
    bool TryMerge(const SearchResult& other);
    bool operator==(const MergeResult&) const = default;
  };

  // In the order of each group's first entry.
  static std::vector<MergeResult> MergeOrders(const BuildOrders& dataList);
};

std::string ToString(const BuildOrderDataMerger::SearchResult& search);
std::string ToString(const BuildOrderDataMerger::MergeResult& group);

}  // namespace game::battle
