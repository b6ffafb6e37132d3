// The name of a bought offer, as the parcel of a store purchase carries it.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

#include "platform/core/fields.h"

namespace game {

struct OfferItemData {
  std::string OfferId;
  std::optional<std::string> SubOfferId;

  // Reads "offer|subOffer". Any other text is an offer's id as a whole.
  static OfferItemData FromString(std::string_view text) {
    if (std::ranges::count(text, '|') != 1) return {std::string(text), std::nullopt};
    const auto bar = text.find('|');
    return {std::string(text.substr(0, bar)), std::string(text.substr(bar + 1))};
  }
};

// The parcel's message is this record as JSON.
struct DefaultStoreTransaction {
  std::string ItemId;
  void Visit(Fields& fields) { fields("ItemId", ItemId); }
};

}  // namespace game
