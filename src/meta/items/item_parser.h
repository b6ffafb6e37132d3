// Items as the backend and the configuration write them: "id#amount", several behind commas. A missing amount is 1, one
// that is no number is 0. Items with unknown ids are passed over.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "meta/items/item.h"
#include "protomodel/runtime/string.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::player::inventory {
struct ItemConfig;
}

namespace game {

class ItemParser {
 public:
  static Items Parse(std::string_view value, const protomodel::config::Config& config);
  static Items Parse(const std::vector<protomodel::String>& values, const protomodel::config::Config& config);

  // One item; null when its id is unknown.
  static std::shared_ptr<Item> TryParseOneItem(std::string_view itemRaw, const protomodel::config::Config& config) {
    return TryParseToken(itemRaw, config);
  }
  static std::shared_ptr<Item> TryParseToken(std::string_view token, const protomodel::config::Config& config,
                                             std::int64_t amountMultiplier = 1);
  static std::shared_ptr<Item> CreateItem(const std::string& id, std::int64_t amount,
                                          const protomodel::config::Config& config);

  // One item for each id, in the order in which the ids come first.
  static Items MergeItems(const Items& items, const protomodel::config::Config& config);

  // Lists the rewards of every kind but maps.
  static std::vector<std::string> GetAllPossibleRewardsInGame(const protomodel::config::Config& config);

  // Draws an amount within the limits of a configured drop.
  static std::int64_t RandomAmount(const protomodel::player::inventory::ItemConfig& itemConfig);
};

}  // namespace game
