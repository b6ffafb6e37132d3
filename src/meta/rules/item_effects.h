// Effects of items on a profile.
//
//   const auto granted = GrantItems("Coins#100,lootbox_small", profile, config);  // the coins and the box's content
#pragma once

#include <memory>
#include <string_view>

#include "meta/items/item.h"
#include "meta/rules/messages.h"

namespace game {

// Applies the item, and appends what was granted to `addedItems`: for lists and lootboxes their drawn contents, for
// pass points the amount with the subscriber's bonus. A list or lootbox inside itself is logged and left closed.
void AddToProfile(const std::shared_ptr<Item>& item, Profile& profile, const Config& config, Items& addedItems);

// Applies all items of a reward text, and returns what was granted.
Items GrantItems(std::string_view reward, Profile& profile, const Config& config);

// Whether the player owns a unique item: a map, avatar, frame or skin, or all such things in a list or lootbox. It is
// false for every other kind.
bool HasInProfile(const Item& item, const Profile& profile, const Config& config);

}  // namespace game
