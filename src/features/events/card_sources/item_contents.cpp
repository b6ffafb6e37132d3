/*
 * Flattens lootboxes and nested lists into the ids of the items in them, which the card caches use
 * to index rewards.
 */
#include "features/events/card_sources/item_contents.h"

#include <set>

#include "meta/items/item_parser.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/items.proto.h"

namespace game::events {
namespace {

using protomodel::player::inventory::ItemListConfig;

// Lists are told apart by address, and seen spans the whole walk, so cycles end and a list named
// twice adds its items once. With A = x, B, B and B = y, A the result is x, y.
void AddIds(const ItemListConfig& list, const Config& config, std::set<const ItemListConfig*>& seen,
            std::vector<std::string>& ids) {
  if (!seen.insert(&list).second) return;
  for (const auto& item : list.items) {
    if (const auto& inner = config.itemsLists.Get(item->id))
      AddIds(*inner, config, seen, ids);
    else
      ids.push_back(item->id);
  }
}

}  // namespace

std::vector<std::string> IdsInList(const ItemListConfig& list, const Config& config) {
  std::set<const ItemListConfig*> seen;
  std::vector<std::string> ids;
  AddIds(list, config, seen, ids);
  return ids;
}

std::vector<LeagueItem> IdsInLootbox(const protomodel::player::inventory::LootboxConfig& lootbox,
                                     const Config& config) {
  std::vector<LeagueItem> items;
  // Each list is walked with a fresh seen set, so one that serves leagues 1 and 2 yields its ids
  // once for each. Items that aren't lists add nothing.
  for (const auto& [league, reward] : lootbox.leagueRewards)
    for (const auto& item : ItemParser::Parse(reward, config))
      if (const auto& list = config.itemsLists.Get(item->Id))
        for (auto& id : IdsInList(*list, config)) items.push_back({std::move(id), league});
  return items;
}

// Ids repeat if several leagues get the same item; an id unknown to the configuration comes back
// as it is.
std::vector<std::string> IdsInItem(const std::string& itemId, const Config& config) {
  if (const auto& lootbox = config.lootboxes.Get(itemId)) {
    std::vector<std::string> ids;
    for (auto& item : IdsInLootbox(*lootbox, config)) ids.push_back(std::move(item.id));
    return ids;
  }
  if (const auto& list = config.itemsLists.Get(itemId)) return IdsInList(*list, config);
  return {itemId};
}

}  // namespace game::events
