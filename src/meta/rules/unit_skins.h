// The skins that units wear. An empty skin id stands for the default look, which every player owns.
#pragma once

#include <string_view>
#include <vector>

#include "meta/rules/messages.h"
#include "protomodel/common/triggers.proto.h"

namespace game {

// Whether a skin is new to the player is known to the ProfileObserver.
class UnitSkins {
 public:
  static bool HasSkinInProfile(std::string_view skinId, const Profile& profile, const Config& config);
  // Returns whether the card's look has changed. The player must own the card and the skin.
  static bool ApplySkin(std::string_view skinId, std::string_view cardId, Profile& profile, const Config& config);
};

// Offers and events may ask that the number of owned skins of some kind lies within a range.
class SkinConditionsChecker {
 public:
  using Condition = protomodel::common::OfferSkinCondition;

  // A condition counts by the first of these that it names: a skin, a card, a rarity.
  static bool SuiteSkinConditions(const std::vector<protomodel::Part<Condition>>& conditions, const Profile& profile,
                                  const Config& config);
  static bool SuiteBySkinId(const Condition& condition, const Profile& profile);
  static bool SuiteByCardId(const Profile& profile, const Config& config, const Condition& condition);
  static bool SuiteByRarity(const Condition& condition, const Profile& profile, const Config& config);
};

}  // namespace game
