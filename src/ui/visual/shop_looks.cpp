/*
 * Names the stored fields of the looks for shop items, currencies and jokers, and finds a look by
 * its key. The static lookups of ShopVisualConfig read the configuration that VisualConfigProvider
 * supplies, while the other classes search their own lists. Both joker classes share FindJoker,
 * which differs between them only in the list and the logger passed in. How a miss is reported
 * depends on the lookup: null, null with a logged error, the "default" look or an exception, so
 * callers have to handle the one they use.
 */
#include "ui/visual/shop_looks.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/items/item.h"
#include "meta/server/meta_server.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using protomodel::cards::Rarity;
using JokerLook = JokersVisualConfig::JokerRaritySettings;

// FindJoker writes to the first logger unless told otherwise. The methods of JokerVisualConfig
// pass the second, so their errors appear under MetaServer.
const LoggerOf<JokersVisualConfig> s_jokerLog;
const LoggerOf<MetaServer> s_olderJokerLog;

// The rarity is a parameter of its own because the callers read it from two different joker types,
// while this function sees only an Item. The item itself serves just for the error text.
JokerLook* FindJoker(std::vector<JokerLook>& looks, const Item& joker, Rarity rarity,
                     const LoggerBase& log = s_jokerLog) {
  // NoRarity is turned away before the search, so even an entry stored with that value is never
  // returned. The shorter message sets this case apart from a known rarity that has no entry.
  if (rarity == Rarity::NoRarity) {
    log.Error("Failed to find visual config for joker: {0}", joker.ToString());
    return nullptr;
  }
  auto* const look = FindLook(looks, &JokerLook::rarity, rarity);
  if (!look) log.Error("Failed to find visual config for joker: {0}. Parsed rarity: {1}", joker.ToString(), rarity);
  return look;
}

// Works for any look with a member named type, and compares it for equality. The result points
// into the given vector, so it lasts only as long as that element stays in place.
template <class Look, class Key>
Look* FindFirstOfType(std::vector<Look>& looks, Key type) {
  const auto found = std::ranges::find(looks, type, &Look::type);
  return found == looks.end() ? nullptr : &*found;
}

}  // namespace

void ShopItemResource::Visit(Fields& fields) {
  fields("_palette", Palette);
  // Both backgrounds are private references. The Load and Unload methods of the class are the way
  // to their sprites, so naming them here loads no picture.
  fields("_popupBackgroundRef", _popupBackgroundRef);
  fields("_shopSlotBackgroundRef", _shopSlotBackgroundRef);
  fields("_nameKey", NameKey);
  fields("_descriptionKey", DescriptionKey);
  fields("_shopSlotTextLocKey", ShopSlotLocKey);
  fields("_popupHeaderLocKey", PopupHeaderLocKey);
  fields("_buttonBuyColor", ButtonBuyColor);
}

ShopItemResource& ShopItemResourceConfig::Get(const std::string& id) {
  // TryGet also gives null for an empty id, so an empty id is logged and gets the default look as
  // well.
  if (auto* const look = TryGet(id)) return *look;
  LoggerOf<ShopItemResourceConfig>().Error("Unable to find ShopItemResource by Id \"{0}\"", id);
  // The result is a reference and can't express a miss, so the table has to contain an entry named
  // "default".
  return RequireLook(TryGet("default"), "shop item", "default");
}

void ShopSlotAppearance::Visit(Fields& fields) {
  // The key is the palette that a ShopItemResource also carries, so items with the same palette
  // can share one slot appearance.
  fields("type", type);
  fields("backGroundColor", backGroundColor);
  fields("footerColor", footerColor);
  fields("nameColor", nameColor);
  fields("amountColor", amountColor);
  fields("glowColor", glowColor);
}

void ShopFlagAppearance::Visit(Fields& fields) {
  fields("type", type);
  fields("bodyColor", bodyColor);
  fields("localizationKey", localizationKey);
}

void AmountIconAppearance::Visit(Fields& fields) {
  fields("type", type);
  fields("sprite", sprite);
}

void ShopVisualConfig::Visit(Fields& fields) {
  fields("_shopSlotsAppearances", _shopSlotsAppearances);
  fields("_shopFlagsAppearances", _shopFlagsAppearances);
  fields("_amountIconAppearances", _amountIconAppearances);
  // A single appearance outside the list above. GetAmountIconAppearance picks it without looking
  // at its type.
  fields("_newContractsAppearance", _newContractsAppearance);
  fields("_hangarLootboxes", _hangarLootboxes);
}

// Being static, this reads the private list of the provider's configuration and not of some
// instance at hand. The two lookups below do the same.
const ShopSlotAppearance* ShopVisualConfig::GetShopSlotAppearance(ShopItemResourceConfig::Palette palette) {
  return FindLook(VisualConfigProvider::ShopVisualConfig()._shopSlotsAppearances, &ShopSlotAppearance::type, palette);
}

const ShopFlagAppearance* ShopVisualConfig::GetShopFlagAppearance(ShopFlagType type) {
  return FindLook(VisualConfigProvider::ShopVisualConfig()._shopFlagsAppearances, &ShopFlagAppearance::type, type);
}

const AmountIconAppearance* ShopVisualConfig::GetAmountIconAppearance(AmountIcon icon) {
  auto& looks = VisualConfigProvider::ShopVisualConfig();
  // The icon is compared first, so the feature flag is queried only for contracts. With the flag
  // active the result is the address of a member and can't be null; otherwise contracts are
  // searched in the list like other icons and may be missing.
  if (icon == AmountIcon::Contracts && GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureDraw))
    return &looks._newContractsAppearance;
  return FindLook(looks._amountIconAppearances, &AmountIconAppearance::type, icon);
}

const AssetReference<GameObject>& ShopVisualConfig::GetLootboxHangarModelReference(int level) {
  const auto& models = VisualConfigProvider::ShopVisualConfig()._hangarLootboxes;
  // This check has to precede the clamp: with no models the upper bound would be 0, below the
  // lower bound of 1, which std::clamp doesn't allow.
  if (models.empty()) throw KeyNotFoundException("The hangar has no model of a lootbox.");
  // Levels count from 1 and indexes from 0. With three models, level 0 gives index 0, level 2
  // gives index 1 and level 7 gives index 2. The explicit type is needed because level is an int
  // and std::ssize returns a wider signed type on common platforms.
  return models[std::clamp<std::ptrdiff_t>(level, 1, std::ssize(models)) - 1];
}

void ShopCurrencyAppearance::Visit(Fields& fields) {
  fields("type", type);
  fields("icon", icon);
  fields("textColor", textColor);
  fields("model", model);
}

void CardUpgradeStateIcon::Visit(Fields& fields) {
  fields("type", type);
  fields("icon", icon);
}

void CommonVisualConfig::Visit(Fields& fields) {
  fields("_shardsEnoughTextMaterial", ShardsEnoughTextMaterial);
  fields("_shardsEnoughColor", ShardsEnoughColor);
  fields("_shardsNotEnoughTextMaterial", ShardsNotEnoughTextMaterial);
  fields("_shardsNotEnoughColor", ShardsNotEnoughColor);
  fields("_noSubscriptionRewardColor", NoSubscriptionRewardColor);
  fields("_subscriptionRewardColor", SubscriptionRewardColor);
  fields("_cardUpgradeIcons", _cardUpgradeIcons);
  fields("_shopCurrencies", _shopCurrencies);
}

// The state is compared as a whole, not bit by bit. LevelUpAvailable | NotEnoughMoney is 2 | 8 =
// 10 and matches neither the entry for 2 nor the one for 8, so a caller with combined flags must
// first choose one state.
CardUpgradeStateIcon* CommonVisualConfig::TryGetCardUpgradeIcon(UpgradeCardState state) {
  return FindFirstOfType(_cardUpgradeIcons, state);
}

ShopCurrencyAppearance* CommonVisualConfig::TryGetShopCurrencyAppearance(protomodel::common::CurrencyId currency) {
  return FindFirstOfType(_shopCurrencies, currency);
}

void JokersVisualConfig::JokerRaritySettings::Visit(Fields& fields) {
  fields("rarity", rarity);
  fields("icon", icon);
  fields("dailyOfferImage", dailyOfferImage);
  fields("model", model);
  fields("jokerTitleLocale", jokerTitleLocale);
  fields("tooltipDescriptionLoc", tooltipDescriptionLoc);
}

void JokersVisualConfig::JokerCurrencyIcon::Visit(Fields& fields) {
  fields("jokerType", jokerType);
  fields("iconRef", iconRef);
}

void JokersVisualConfig::Visit(Fields& fields) {
  // These icons are keyed by the kind of joker, while the three collections below are keyed by
  // rarity.
  fields("_icons", _icons);
  fields("_itemTooltipHeaderLoc", _itemTooltipHeaderLoc);
  fields("_itemMasteryTooltipHeaderLoc", _itemMasteryTooltipHeaderLoc);
  fields("_unitJokerCollection", _unitJokerCollection);
  fields("_buildingJokerCollection", _buildingJokerCollection);
  fields("_masteryJokerCollection", _masteryJokerCollection);
}

// The item's type picks the collection. A JokerItem always leads to the unit collection, so code
// that wants the look for buildings has to call GetBuildingJokerVisualConfig itself.
JokerLook* JokersVisualConfig::GetVisualConfig(const Item& item) {
  if (const auto* const joker = item.As<JokerItem>()) return GetUnitJokerVisualConfig(*joker);
  if (const auto* const joker = item.As<MasteryJokerItem>()) return GetMasteryJokerVisualConfig(*joker);
  throw ArgumentOutOfRangeException("item");
}

JokerLook* JokersVisualConfig::GetUnitJokerVisualConfig(const JokerItem& joker) {
  return FindJoker(_unitJokerCollection, joker, joker.Rarity);
}

JokerLook* JokersVisualConfig::GetBuildingJokerVisualConfig(const JokerItem& joker) {
  return FindJoker(_buildingJokerCollection, joker, joker.Rarity);
}

JokerLook* JokersVisualConfig::GetMasteryJokerVisualConfig(const MasteryJokerItem& joker) {
  return FindJoker(_masteryJokerCollection, joker, joker.Rarity);
}

std::pair<std::string, std::string> JokersVisualConfig::GetJokerTooltipLocales(Rarity rarity, const Item& item) {
  const bool isMastery = item.As<MasteryJokerItem>() != nullptr;
  // The item is checked before the rarity, so a wrong item is reported as "item" even if the
  // rarity has no entry either.
  if (!isMastery && !item.As<JokerItem>()) throw ArgumentOutOfRangeException("item");
  // The rarity comes from the caller and isn't compared with the item's own. The search goes
  // straight to FindLook, so a miss isn't logged here but raised as an exception.
  const auto* const look =
      FindLook(isMastery ? _masteryJokerCollection : _unitJokerCollection, &JokerLook::rarity, rarity);
  if (!look) throw ArgumentOutOfRangeException("rarity");
  // The header is shared by all rarities of a kind, and only the description comes from the look.
  // The pair holds copies, so it doesn't depend on this configuration afterwards.
  return {isMastery ? _itemMasteryTooltipHeaderLoc : _itemTooltipHeaderLoc, look->tooltipDescriptionLoc};
}

Task<Ref<Sprite>> JokersVisualConfig::GetIcon(protomodel::cards::CardKind jokerType) {
  if (auto* const icon = FindLook(_icons, &JokerCurrencyIcon::jokerType, jokerType)) return icon->iconRef.LoadAsync();
  // A miss still yields a task, one with an empty reference, so callers can wait for the result in
  // both cases but must check the sprite.
  s_jokerLog.Error("Couldn't find the icon for {0}", jokerType);
  return FromResult(Ref<Sprite>());
}

void JokerVisualConfig::Visit(Fields& fields) {
  fields("_itemTooltipHeaderLoc", ItemTooltipHeaderLoc);
  fields("_itemTooltipDescriptionLoc", ItemTooltipDescriptionLoc);
  fields("_unitJokerCollection", _unitJokerCollection);
  fields("_buildingJokerCollection", _buildingJokerCollection);
}

// There is no mastery collection here, so only a JokerItem is accepted and other items raise the
// exception.
JokerLook* JokerVisualConfig::GetVisualConfig(const Item& item) {
  const auto* const joker = item.As<JokerItem>();
  if (!joker) throw ArgumentOutOfRangeException("item");
  return GetUnitJokerVisualConfig(*joker);
}

JokerLook* JokerVisualConfig::GetUnitJokerVisualConfig(const JokerItem& joker) {
  return FindJoker(_unitJokerCollection, joker, joker.Rarity, s_olderJokerLog);
}

JokerLook* JokerVisualConfig::GetBuildingJokerVisualConfig(const JokerItem& joker) {
  return FindJoker(_buildingJokerCollection, joker, joker.Rarity, s_olderJokerLog);
}

}  // namespace game
