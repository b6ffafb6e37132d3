/*
 * Reads the text form of a purchase back into its item and offer.
 */
#include "ui/routes/purchases.h"

#include <algorithm>

namespace game {

ItemData ItemData::DeserializeFromString(std::string_view text) {
  const auto bar = text.find('|');
  if (bar == std::string_view::npos) return {std::string(text)};
  // From "o|i|x" the offer is o and the item i.
  const auto item = text.substr(bar + 1);
  return {std::string(item.substr(0, item.find('|'))), std::string(text.substr(0, bar))};
}

ItemData ItemData::FromCachedId(std::string_view text) {
  // With its two bars, "o|i|x" stays whole as the item's id.
  return std::ranges::count(text, '|') == 1 ? DeserializeFromString(text) : ItemData{std::string(text)};
}

}  // namespace game
