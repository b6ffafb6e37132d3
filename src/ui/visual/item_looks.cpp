/*
 * Turns an item into what the interface shows for it: a name, texts, a sprite, an amount icon, a
 * rarity, a nation or a hangar model type. Each answer comes from a chain of checks on the item's
 * concrete type, where the first match decides. Two sources are joined on the way: the server's
 * configuration gives rarities and links such as a skin's card, and the visual configuration gives
 * pictures and text keys. An item that no check matches gets empty texts, a null sprite or a
 * default value.
 */
#include "ui/visual/item_looks.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/image.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/events/common.proto.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;
using Looks = VisualConfigProvider;
using SpriteTask = Task<Ref<Sprite>>;

const LoggerOf<VisualConfigUtils> s_log;

// Must stay in lower case, because it is sought in an id that has been lowered first.
constexpr std::string_view kMasteryLootboxNamePart = "mastery";

// One row supplies both the texts and the amount icon of a currency. A currency without a row has
// empty texts, counts as coins in GetAmountIcon and makes CurrencyIdToAmountIcon throw.
struct CurrencyLook {
  CurrencyId id;
  std::string_view term;  // It is completed by "_INFO_NAME" and "_INFO_DESC".
  AmountIcon icon;
};

// The terms are written out because they can't be derived from the ids: StandardTickets, for one,
// goes by "STANDARD_RANKED_MATCH" in the text keys.
constexpr CurrencyLook kCurrencies[] = {
    {CurrencyId::Coins, "COINS", AmountIcon::Coins},
    {CurrencyId::Tokens, "TOKENS", AmountIcon::Tokens},
    {CurrencyId::Contracts, "CONTRACTS", AmountIcon::Contracts},
    {CurrencyId::CosmeticsTickets, "COSMETIC_TICKETS", AmountIcon::CosmeticsTickets},
    {CurrencyId::StandardTickets, "STANDARD_RANKED_MATCH", AmountIcon::StandardTickets},
    {CurrencyId::SpecialTickets, "PREMIUM_RANKED_MATCH", AmountIcon::SpecialTickets},
    {CurrencyId::SkillPoints, "SKILL_POINTS", AmountIcon::SkillPoints},
};

// The pointer leads into a constant table of static lifetime, so callers may keep it.
const CurrencyLook* FindCurrency(CurrencyId id) {
  const auto found = std::ranges::find(kCurrencies, id, &CurrencyLook::id);
  return found == std::end(kCurrencies) ? nullptr : found;
}

// The fold tries the kinds from left to right and stops at the first that fits.
template <class... Kinds>
bool IsAnyOf(const Item& item) {
  return (item.As<Kinds>() || ...);
}

ItemTexts Translated(std::string_view title, std::string_view description) {
  return {Translate(title), Translate(description)};
}

// The texts of a reward or a lootbox, whose look may be null.
ItemTexts TooltipOf(const auto* look) {
  return look ? Translated(look->tooltipNameLoc, look->tooltipDescLoc) : ItemTexts();
}

// The texts of an avatar or a frame, whose entry in the configuration may be missing.
ItemTexts PortraitPartTexts(const auto& entry) {
  return entry ? Translated(entry->rewardTitleLocalization, entry->rewardDescriptionLocalization) : ItemTexts();
}

// Goes from the lootbox's id to its level and from the level to the look, so lootboxes of one
// level share their texts and icon.
const LootBoxRewardSettings& LootboxLook(const Item& lootbox) {
  return Looks::LootBoxRewardVisualConfig().GetLootBoxRewardSettings(
      MetaServer::Config()->lootboxes.At(lootbox.Id)->level);
}

// `kind` names the item in the log when its card has no look.
SquadResource* SquadOf(const std::string& cardId, std::string_view kind) {
  // GetResource has already logged the missing look by its id. The second entry adds which kind of
  // item asked for it.
  auto* const squad = Looks::SquadResourcesConfig().GetResource(cardId);
  if (!squad) s_log.Error("{0} {1} resource is null", kind, cardId);
  return squad;
}

std::string SquadName(const std::string& cardId, std::string_view kind) {
  const auto* const squad = SquadOf(cardId, kind);
  return squad ? Translate(squad->nameLocKey) : "";
}

CustomizationItemConfigContainer* SkinLook(const std::string& cardId, const std::string& id) {
  return Looks::CustomizationCardVisualConfig().TryGetCustomizationItemConfigContainer(cardId, id);
}

// Needs a configured skin, as its card is read without a check. A skin without a look of its own
// is called by its squad's name. That name is fetched first in either case, so a squad without a
// look is logged even when the skin has a name.
std::string SkinName(const Item& item) {
  const std::string cardId = MetaServer::Config()->unitSkins.At(item.Id)->cardId;
  const auto squadName = SquadName(cardId, "Unit skin item");
  const auto* const look = SkinLook(cardId, item.Id);
  return look ? Translate(look->CustomNameKey()) : squadName;
}

// Tolerates a skin that isn't configured, unlike SkinName, and has no fallback to the squad:
// without an entry or a look both texts are empty. The description joins a translated phrase, a
// space and the squad's name.
ItemTexts SkinTexts(const Item& item) {
  const auto config = MetaServer::Config();
  const auto& skin = config->unitSkins.Get(item.Id);
  const auto* const look = skin ? SkinLook(skin->cardId, item.Id) : nullptr;
  if (!look) return {};
  return {Translate(look->CustomNameKey()),
          Translate("Customization/CUSTOMIZATION_FOR") + " " + SquadName(skin->cardId, "Skin")};
}

ItemTexts JokerTexts(const Item& joker, Rarity rarity) {
  const auto [title, description] = Looks::JokersVisualConfig().GetJokerTooltipLocales(rarity, joker);
  return Translated(title, description);
}

// Only reports a joker without a rarity. NoRarity still goes back to the caller, which has to cope
// with it.
Rarity JokerRarity(const Item& joker, Rarity rarity) {
  if (rarity == Rarity::NoRarity) s_log.Error("Can't get joker rarity {0}", joker.ToString());
  return rarity;
}

// A finished task that holds a null sprite, so callers can await a missing picture just like a
// real load.
SpriteTask NoSprite() { return FromResult(Ref<Sprite>()); }

SpriteTask LoadPortrait(const std::string& cardId, std::string_view kind) {
  auto* const squad = SquadOf(cardId, kind);
  return squad ? squad->LoadSquadPortrait() : NoSprite();
}

SpriteTask LoadSkin(const protomodel::unitSkin::UnitSkinConfig& skin) {
  auto* const look = SkinLook(skin.cardId, skin.id);
  return look ? look->LoadUnitIconSpriteAsync(skin.cardId) : NoSprite();
}

// Loads an avatar or a frame.
SpriteTask LoadPortraitPart(const auto& entry, IAssetProvider& assets, int options) {
  // A negative option picks the picture made for rewards, and zero or more the ordinary one: -1
  // loads rewardSprite, 0 loads sprite. Only avatars and frames heed the option.
  return entry ? assets.LoadAsync<Sprite>(options < 0 ? entry->rewardSprite : entry->sprite) : NoSprite();
}

// This is a plain function, not a coroutine: it picks a loader and hands back that loader's task.
// It works on references, so the caller has to keep the item and the provider alive until the task
// ends, as GetSprite does.
SpriteTask LoadSprite(const Item& item, IAssetProvider& assets, int options) {
  const auto config = MetaServer::Config();
  if (item.As<UnitSkinItem>()) return LoadSkin(*config->unitSkins.At(item.Id));
  if (item.As<CardShardItem>()) return LoadPortrait(item.Id, "Card shard");
  if (const auto* const points = item.As<MasteryPointItem>()) return LoadPortrait(points->CardId, "Mastery point item");
  // A map shown as an item gets its wide picture here. The default one is reached only through
  // GetMapSprite.
  if (const auto* const map = item.As<MapItem>()) return VisualConfigUtils::GetMapSprite(*map, true);
  if (item.As<ProfileFrameItem>()) return LoadPortraitPart(config->profileFrames.Get(item.Id), assets, options);
  if (item.As<ProfileAvatarItem>()) return LoadPortraitPart(config->profileAvatars.Get(item.Id), assets, options);
  if (item.As<PassPointsItem>()) return Looks::BattlePassVisualConfig().LoadPointRewardSprite();
  if (const auto* const pass = item.As<EventPassItem>())
    return assets.LoadAsync<Sprite>(config->events.At(pass->EventId())->subScreenImage);
  if (const auto* const currency = item.As<CurrencyItem>()) {
    auto* const look = Looks::CommonVisualConfig().TryGetShopCurrencyAppearance(currency->currencyId);
    return look ? look->icon.LoadAsync() : NoSprite();
  }
  if (item.As<GeneralItem>()) {
    auto* const look = Looks::GeneralResourcesConfig().GetGeneralSettings(item.Id);
    return look ? look->LoadIconWithBackground() : NoSprite();
  }
  if (IsAnyOf<JokerItem, MasteryJokerItem>(item)) {
    auto* const look = Looks::JokersVisualConfig().GetVisualConfig(item);
    return look ? look->icon.LoadAsync() : NoSprite();
  }
  if (const auto* const fund = item.As<GrowthFundItem>()) {
    auto& looks = Looks::GrowthFundVisualConfig();
    return fund->IsGlobal ? looks.LoadGlobalItemSprite() : looks.LoadFundItemSprite(item.Id);
  }
  // Kinds not handled above are sought by id among the rewards. This comes before the lootbox
  // check, so a lootbox with a reward entry of its own shows that picture, and only the rest fall
  // back to the icon of their level.
  if (auto* const reward = Looks::RewardResourcesConfig().TryGetResource(item.Id)) return reward->LoadItemSprite();
  return item.As<LootboxItem>() ? FromResult(LootboxLook(item).lootboxIcon) : NoSprite();
}

}  // namespace

std::string VisualConfigUtils::GetName(const Item& item) {
  if (item.As<CardShardItem>()) return SquadName(item.Id, "Card shard");
  if (item.As<UnitSkinItem>()) return SkinName(item);
  // The name is that of the lootbox's level, even if the lootbox has a reward entry.
  // GetTitleAndDescription prefers the reward entry, so the two can differ.
  if (item.As<LootboxItem>()) return Translate(LootboxLook(item).tooltipNameLoc);
  if (IsAnyOf<JokerItem, MasteryJokerItem>(item)) {
    const auto* const look = Looks::JokersVisualConfig().GetVisualConfig(item);
    return look ? Translate(look->jokerTitleLocale) : "";
  }
  // Only these kinds borrow their title as a name. Others, such as frames and avatars, have a
  // title in GetTitleAndDescription but an empty name here.
  const bool isNamedByTitle = IsAnyOf<CurrencyItem, MapItem, ListItem, GeneralItem, MasteryPointItem>(item);
  return isNamedByTitle ? GetTitleAndDescription(item).title : "";
}

ItemTexts VisualConfigUtils::GetTitleAndDescription(const Item& item) {
  auto& rewards = Looks::RewardResourcesConfig();
  if (const auto* const currency = item.As<CurrencyItem>()) return GetCurrencyLocalizedStrings(currency->currencyId);
  // A reward entry of the lootbox's own takes precedence over the texts shared by its level.
  if (item.As<LootboxItem>())
    return rewards.HaveResource(item.Id) ? TooltipOf(rewards.GetResource(item.Id)) : TooltipOf(&LootboxLook(item));
  if (item.As<ListItem>()) return TooltipOf(rewards.GetResource(item.Id));
  if (IsAnyOf<SubscriptionDay, BattlePassPremiumItem>(item)) return TooltipOf(rewards.TryGetResource(item.Id));
  if (item.As<UnitSkinItem>()) return SkinTexts(item);
  if (item.As<ProfileFrameItem>()) return PortraitPartTexts(MetaServer::Config()->profileFrames.Get(item.Id));
  if (item.As<ProfileAvatarItem>()) return PortraitPartTexts(MetaServer::Config()->profileAvatars.Get(item.Id));
  // The two kinds of joker are cast separately because the rarity is read from each concrete type.
  if (const auto* const joker = item.As<JokerItem>()) return JokerTexts(item, joker->Rarity);
  if (const auto* const joker = item.As<MasteryJokerItem>()) return JokerTexts(item, joker->Rarity);
  if (item.As<SeasonPointItem>())
    return Translated("WidgetTooltips/SEASON_POINTS_NAME", "WidgetTooltips/SEASON_POINTS_DESC");
  if (item.As<MasteryPointItem>())
    return Translated(Looks::MasteryConfig().nameLocKey, Looks::MasteryConfig().descLocKey);
  if (item.As<PassPointsItem>()) {
    const auto& look = Looks::BattlePassVisualConfig();
    return Translated(look.PassPointsRewardsLocalizationName, look.PassPointsRewardsLocalizationDesc);
  }
  if (item.As<MapItem>()) {
    const auto* const look = Looks::MapResourcesConfig().GetResource(item.Id);
    return look ? Translated(look->nameLocKey, look->descriptionLocKey) : ItemTexts();
  }
  if (item.As<GeneralItem>()) {
    auto* const look = Looks::GeneralResourcesConfig().GetGeneralSettings(item.Id);
    return look ? Translated(look->NameLoc(), look->DescLoc()) : ItemTexts();
  }
  return {};
}

// Builds both keys from the currency's term: Coins gives "WidgetTooltips/COINS_INFO_NAME" and
// "WidgetTooltips/COINS_INFO_DESC".
ItemTexts VisualConfigUtils::GetCurrencyLocalizedStrings(CurrencyId currency) {
  const auto* const look = FindCurrency(currency);
  if (!look) return {};
  return Translated(Format("WidgetTooltips/{0}_INFO_NAME", look->term),
                    Format("WidgetTooltips/{0}_INFO_DESC", look->term));
}

// The pointers are taken by value so that the coroutine owns them while it waits, since LoadSprite
// and the loaders get mere references. A null item gives a null sprite, but the provider is
// dereferenced unchecked and must be there.
SpriteTask VisualConfigUtils::GetSprite(std::shared_ptr<const Item> item, std::shared_ptr<IAssetProvider> assetProvider,
                                        int alternativeOptions) {
  if (!item) co_return nullptr;
  co_return co_await LoadSprite(*item, *assetProvider, alternativeOptions);
}

SpriteTask VisualConfigUtils::GetMapSprite(const MapItem& map, bool isWide) {
  auto* const look = Looks::MapResourcesConfig().GetResource(map.Id);
  return look ? (isWide ? look->ItemSpriteWide : look->ItemSpriteDefault).LoadAsync() : NoSprite();
}

// The map and the image are copies because the coroutine may outlast the caller's own. The image
// is tested after the wait, when it is about to be used. A map without a sprite leaves the present
// picture in place.
Task<> VisualConfigUtils::ApplyMapImage(MapItem map, Ref<Image> image, bool isWide) {
  const auto sprite = co_await GetMapSprite(map, isWide);
  if (sprite && image) image->SetSprite(sprite);
}

SpriteTask VisualConfigUtils::LoadAddressedSprite(std::shared_ptr<IAssetProvider> assetProvider, std::string spriteName,
                                                  CancellationToken token) {
  // An empty name counts as having no picture, so it isn't logged or passed to the provider.
  if (spriteName.empty()) co_return nullptr;
  // Cancellation is caught ahead of the general handler so that it is logged as information, not
  // as an error. Neither is rethrown: both reach the final null, so a caller can't tell a
  // cancelled load from a failed one.
  try {
    co_return co_await assetProvider->LoadAsync<Sprite>(spriteName, token);
  } catch (const OperationCancelledException&) {
    s_log.Information("[LoadAddressedSprite] loading of {0} cancelled", spriteName);
  } catch (const std::exception& error) {
    s_log.Error(std::current_exception(), "Can't load asset {0} {1}", spriteName, error.what());
  }
  co_return nullptr;
}

// An unlisted currency falls back to coins here, whereas CurrencyIdToAmountIcon throws for it.
// Items that are neither currencies nor counted in shards get None.
AmountIcon VisualConfigUtils::GetAmountIcon(const Item& item) {
  if (const auto* const currency = item.As<CurrencyItem>()) {
    const auto* const look = FindCurrency(currency->currencyId);
    return look ? look->icon : AmountIcon::Coins;
  }
  return IsAnyOf<GeneralItem, LootboxItem, CardShardItem, ListItem>(item) ? AmountIcon::Shards : AmountIcon::None;
}

// An icon without an appearance leaves the image as it was. With one, the image is used unchecked,
// so it must not be null.
void VisualConfigUtils::ApplyAmountIcon(AmountIcon icon, Ref<Image> image) {
  if (const auto* const look = ShopVisualConfig::GetAmountIconAppearance(icon)) image->SetSprite(look->sprite);
}

AmountIcon VisualConfigUtils::CurrencyIdToAmountIcon(CurrencyId currency) {
  if (const auto* const look = FindCurrency(currency)) return look->icon;
  throw ArgumentOutOfRangeException("currency");
}

// Only coins and tokens have an id here, so the other currencies throw even though they have a row
// in kCurrencies.
std::string VisualConfigUtils::CurrencyIdToTextAtlasId(CurrencyId currency) {
  if (currency == CurrencyId::Coins) return "soft";
  if (currency == CurrencyId::Tokens) return "hard";
  throw ArgumentOutOfRangeException("currency");
}

// Answers Common for kinds without a rarity, where the overload that takes a configuration answers
// NoRarity: a map is Common here and NoRarity there. The kinds listed must match those the
// overload checks, or a kind added only there would still come out as Common.
Rarity VisualConfigUtils::GetRarity(const Item& item) {
  const bool hasRarity = IsAnyOf<CardShardItem, GeneralItem, JokerItem, MasteryJokerItem>(item);
  return hasRarity ? GetRarity(item, *MetaServer::Config()) : Rarity::Common;
}

// Shards and generals take their rarity from the configuration passed in, while jokers carry their
// own.
Rarity VisualConfigUtils::GetRarity(const Item& item, const protomodel::config::Config& config) {
  if (item.As<CardShardItem>()) return config.cards.At(item.Id)->rarity;
  if (item.As<GeneralItem>()) return config.generalCards.At(item.Id)->rarity;
  if (const auto* const joker = item.As<JokerItem>()) return JokerRarity(item, joker->Rarity);
  if (const auto* const joker = item.As<MasteryJokerItem>()) return JokerRarity(item, joker->Rarity);
  return Rarity::NoRarity;
}

// Skins have a separate method because both GetRarity overloads ignore the skin's own rarity.
Rarity VisualConfigUtils::GetSkinRarity(const Item& item) {
  return item.As<UnitSkinItem>() ? MetaServer::Config()->unitSkins.At(item.Id)->rarity : Rarity::NoRarity;
}

protomodel::cards::Nation VisualConfigUtils::GetNation(const Item& item) {
  const auto config = MetaServer::Config();
  if (item.As<CardShardItem>()) return config->cards.At(item.Id)->nation;
  if (item.As<GeneralItem>()) return config->generalCards.At(item.Id)->nation;
  // A skin has no nation of its own to read here, so the way leads from the skin to its card and
  // on to the card's nation.
  if (item.As<UnitSkinItem>()) return config->cards.At(config->unitSkins.At(item.Id)->cardId)->nation;
  return protomodel::cards::Nation::NoNation;
}

HangarModelType VisualConfigUtils::ResolveHangarItemType(const Item& item) {
  using enum HangarModelType;
  // Lootboxes are told apart by their id alone, regardless of case: "Box_MASTERY_1" is lowered,
  // contains "mastery" and is shown as mastery points, while "Box_1" is shown as a lootbox.
  if (item.As<LootboxItem>())
    return ToLower(item.Id).find(kMasteryLootboxNamePart) != std::string::npos ? MasteryPoints : Lootbox;
  if (item.As<CurrencyItem>()) return Currency;
  if (item.As<MapItem>()) return Map;
  if (item.As<GeneralItem>()) return General;
  if (item.As<MasteryPointItem>()) return MasteryPoints;
  if (item.As<SeasonPointItem>()) return SeasonPoints;
  // Unit is the answer for all remaining kinds, not only card shards and skins, so a new kind with
  // a model of its own needs a check above.
  return IsAnyOf<JokerItem, MasteryJokerItem>(item) ? Joker : Unit;
}

}  // namespace game
