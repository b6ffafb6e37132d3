// Rewards and prices. The rules of the meta-game do the work; here is what only a backend does.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "meta/items/item.h"
#include "meta/rules/messages.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/runtime/string.h"

namespace game {

using ItemTokens = std::vector<protomodel::String>;

// Turns the items that a rule has granted into the list that a response reports. Make it before the rule runs.
class Gains {
 public:
  Gains(Profile& profile, const Config& config);

  // Credits event passes and season points, which the rules only name. Leaves out what hasn't changed the profile, such
  // as a map that the player had before.
  ItemTokens Report(const Items& granted);

 private:
  bool Settle(const Item& item);

  Profile& _profile;
  const Config& _config;
  std::set<std::string> _owned;  // maps, avatars and frames
};

// Adds the items of a reward text, and returns all that the player has gained. Quests hear of the lootboxes opened.
ItemTokens Grant(std::string_view reward, const Config& config, Profile& profile);

// Tells the quests of the lootboxes in a reward that one of the rules has granted. Grant does so by itself.
void CountLootboxes(std::string_view reward, const Config& config, Profile& profile);

// Changes nothing when the player has less. Quests hear of the Coins spent.
bool Pay(protomodel::common::CurrencyId currency, std::int64_t price, const Config& config, Profile& profile);

// What a rewarded ad pays that was watched for this item: progress of a quest, the points of a sprint, or a part of
// "offer|part".
void CreditAd(std::string_view itemId, const Config& config, Profile& profile);

}  // namespace game
