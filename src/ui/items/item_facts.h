// Facts about items and cards, for screens and analytics.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "meta/items/item.h"
#include "meta/server/item_traits.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::events {
struct DrawConfig;
struct InGameEvent;
}  // namespace protomodel::events
namespace protomodel::player {
struct Profile;
}
namespace protomodel::shop {
struct Item;
}

namespace game {

// Of a reward as the configuration writes it; null when it names none. Where it has cards for both nations, that of the
// player's own one.
std::shared_ptr<Item> FirstItemOf(std::string_view reward);
bool IsOfOtherNation(const Item& item);  // than the player's

bool IsCoinsLootbox(const Item& item);      // by its id alone
bool HasItemsForPreview(const Item& item);  // in its tooltip

// The items that give tokens, and those that don't. An item with an unknown reward is in both lists.
using ShopItems = std::vector<std::shared_ptr<const protomodel::shop::Item>>;
ShopItems GetTokenItems(const ShopItems& items);
ShopItems GetCurrencyItems(const ShopItems& items);

// The item as the main reward of a draw, in the amounts of the player's league.
ChanceItem ToDrawItem(std::shared_ptr<const Item> item, const protomodel::player::Profile& profile,
                      const protomodel::config::Config& config, const protomodel::events::DrawConfig& drawConfig,
                      const protomodel::events::InGameEvent& drawEvent);

}  // namespace game
