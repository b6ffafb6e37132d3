// The contents of lootboxes and lists of items, by id. A list that contains itself is read once.
#pragma once

#include <string>
#include <vector>

namespace protomodel::config {
struct Config;
}
namespace protomodel::player::inventory {
struct ItemListConfig;
struct LootboxConfig;
}  // namespace protomodel::player::inventory

namespace game::events {

using protomodel::config::Config;

// The lists inside are unpacked in their places.
std::vector<std::string> IdsInList(const protomodel::player::inventory::ItemListConfig& list, const Config& config);

struct LeagueItem {
  std::string id;
  int league = 0;  // whose players can get it
};
std::vector<LeagueItem> IdsInLootbox(const protomodel::player::inventory::LootboxConfig& lootbox, const Config& config);

// What a reward gives as written: a lootbox and a list by their contents, and any other item by itself.
std::vector<std::string> IdsInItem(const std::string& itemId, const Config& config);

}  // namespace game::events
