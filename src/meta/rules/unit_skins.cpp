/*
 * Answers which skins a player owns, puts an owned skin on a card, and tests whether the number of
 * owned skins lies in a demanded range. Owned skins are stored in the inventory by card, so a
 * skin's card is looked up in the configuration first, or the lists of all cards are searched.
 * Each condition is passed to one of three counting methods, and all three leave the verdict to
 * Admits.
 */
#include "meta/rules/unit_skins.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/rules/lists.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game {
namespace {

using protomodel::cards::Rarity;
using Skins = std::vector<protomodel::String>;

const LoggerOf<SkinConditionsChecker> s_log;

// Returns a reference to the list itself, not a copy, so it must not be used after the profile has
// changed or gone.
const Skins& SkinsOf(std::string_view cardId, const Profile& profile) {
  return profile.inventory.OrEmpty().unitSkins.Get(cardId).OrEmpty().availableSkins;
}

// A skin that the configuration lacks is logged and counts for no rarity. The operation's name
// only serves the log.
std::ptrdiff_t CountOfRarity(const Skins& skins, Rarity rarity, const Config& config, std::string_view operation) {
  return std::ranges::count_if(skins, [&](const auto& id) {
    const auto& skin = config.unitSkins.Get(id);
    if (!skin) s_log.Error("[{0}:{1}] Failed to find skin config by id: {2}.", "SkinConditionsChecker", operation, id);
    return skin && skin->rarity == rarity;
  });
}

// Both ends belong to the range: a minimum and maximum of 0 ask that the player has no such skin.
bool Admits(const SkinConditionsChecker::Condition& condition, std::ptrdiff_t count) {
  return condition.min <= count && count <= condition.max;
}

}  // namespace

bool UnitSkins::HasSkinInProfile(std::string_view skinId, const Profile& profile, const Config& config) {
  if (skinId.empty()) return true;
  const auto& skin = config.unitSkins.Get(skinId);
  // An id without a configuration entry counts as not owned, even if the inventory still lists it.
  return skin && IsListed(skinId, SkinsOf(skin->cardId, profile));
}

bool UnitSkins::ApplySkin(std::string_view skinId, std::string_view cardId, Profile& profile, const Config& config) {
  // The check for the card also guards the next line, which reads the inventory without testing
  // that it is there.
  if (!HasSkinInProfile(skinId, profile, config) || !profile.IsCardInInventory(cardId)) return false;
  auto& card = *profile.inventory->cards.At(cardId);
  // Putting on the skin that the card already wears reports no change.
  if (card.skin == skinId) return false;
  card.skin = skinId;
  return true;
}

bool SkinConditionsChecker::SuiteSkinConditions(const std::vector<protomodel::Part<Condition>>& conditions,
                                                const Profile& profile, const Config& config) {
  // All conditions must hold, so an empty list is met by everyone.
  return std::ranges::all_of(conditions, [&](const auto& condition) {
    if (!condition->skinId.empty()) return SuiteBySkinId(*condition, profile);
    if (!condition->cardId.empty()) return SuiteByCardId(profile, config, *condition);
    // A condition that names no skin, card or rarity is met whatever its range says.
    return condition->skinRarity == Rarity::NoRarity || SuiteByRarity(*condition, profile, config);
  });
}

// The count is 0 or 1 here, so a minimum of 2 can't be met. It needs no configuration, because it
// searches the lists of all cards.
bool SkinConditionsChecker::SuiteBySkinId(const Condition& condition, const Profile& profile) {
  const bool isOwned = std::ranges::any_of(profile.inventory.OrEmpty().unitSkins, [&](const auto& ofCard) {
    return IsListed(condition.skinId, ofCard.second->availableSkins);
  });
  return Admits(condition, isOwned ? 1 : 0);
}

bool SkinConditionsChecker::SuiteByCardId(const Profile& profile, const Config& config, const Condition& condition) {
  const auto& skins = SkinsOf(condition.cardId, profile);
  // Without a rarity the whole list counts, including skins that the configuration no longer has.
  if (condition.skinRarity == Rarity::NoRarity) return Admits(condition, std::ssize(skins));
  return Admits(condition, CountOfRarity(skins, condition.skinRarity, config, "SuiteByCardId"));
}

bool SkinConditionsChecker::SuiteByRarity(const Condition& condition, const Profile& profile, const Config& config) {
  std::ptrdiff_t count = 0;
  for (const auto& [cardId, skins] : profile.inventory.OrEmpty().unitSkins)
    count += CountOfRarity(skins->availableSkins, condition.skinRarity, config, "SuiteByRarity");
  return Admits(condition, count);
}

}  // namespace game
