#pragma once

#include <optional>
#include <string>

namespace game {

class Item;

// Return names like "Epic" and "Usa". There is no answer without an item, for kinds that have no such trait, and for
// ids that the current configuration lacks.
std::optional<std::string> GetItemRarity(const Item* item);
std::optional<std::string> GetItemNation(const Item* item);

}  // namespace game
