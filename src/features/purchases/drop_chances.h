// The chances of a lootbox's contents.
#pragma once

#include <string>
#include <vector>

#include "meta/items/item.h"

namespace game::purchases {

class ChanceGetter {
 public:
  // The items of a lootbox's reward text for the player's league. What the text or the configuration gets wrong is
  // logged, and ends the list.
  static std::vector<ChanceItem> GetChanceCollection(const std::string& rewardString);
};

// What a lootbox holds for the player's league: lists, of which some items come by chance, and items that always come.
Items ContentsOf(const LootboxItem& lootbox);

// As it is shown: in percent with two decimals. What rounds to nothing isn't listed.
double ChanceInPercent(const ChanceItem& item);

// First what belongs to the selected nation, then the rarest and the likeliest.
void SortForDisplay(std::vector<ChanceItem>& items, protomodel::cards::Nation selectedNation);

}  // namespace game::purchases
