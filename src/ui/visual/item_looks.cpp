#include "ui/visual/item_looks.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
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
using Looks = VisualConfigProvider;
using SpriteTask = Task<Ref<Sprite>>;

const LoggerOf<VisualConfigUtils> s_log;

Rarity JokerRarity(const Item& joker, Rarity rarity) {
  if (rarity == Rarity::NoRarity) s_log.Error("Can't get joker rarity {0}", joker.ToString());
  return rarity;
}

SpriteTask NoSprite() { return FromResult(Ref<Sprite>()); }

SpriteTask LoadPortrait(const std::string& cardId, std::string_view kind) {
  if (auto* const squad = Looks::SquadResourcesConfig().GetResource(cardId)) return squad->LoadSquadPortrait();
  s_log.Error("{0} {1} resource is null", kind, cardId);
  return NoSprite();
}

SpriteTask LoadSkin(const protomodel::unitSkin::UnitSkinConfig& skin) {
  auto* const look =
      Looks::CustomizationCardVisualConfig().TryGetCustomizationItemConfigContainer(skin.cardId, skin.id);
  return look ? look->LoadUnitIconSpriteAsync(skin.cardId) : NoSprite();
}

// An avatar or a frame.
SpriteTask LoadPortraitPart(const auto& entry, IAssetProvider& assets, int options) {
  return entry ? assets.LoadAsync<Sprite>(options < 0 ? entry->rewardSprite : entry->sprite) : NoSprite();
}

SpriteTask LoadSprite(const Item& item, IAssetProvider& assets, int options) {
  const auto config = MetaServer::Config();
  if (item.As<UnitSkinItem>()) return LoadSkin(*config->unitSkins.At(item.Id));
  if (item.As<CardShardItem>()) return LoadPortrait(item.Id, "Card shard");
  if (const auto* const points = item.As<MasteryPointItem>()) return LoadPortrait(points->CardId, "Mastery point item");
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
  if (item.As<JokerItem>() || item.As<MasteryJokerItem>()) {
    auto* const look = Looks::JokersVisualConfig().GetVisualConfig(item);
    return look ? look->icon.LoadAsync() : NoSprite();
  }
  if (const auto* const fund = item.As<GrowthFundItem>()) {
    auto& looks = Looks::GrowthFundVisualConfig();
    return fund->IsGlobal ? looks.LoadGlobalItemSprite() : looks.LoadFundItemSprite(item.Id);
  }
  if (auto* const reward = Looks::RewardResourcesConfig().TryGetResource(item.Id)) return reward->LoadItemSprite();
  if (!item.As<LootboxItem>()) return NoSprite();
  const auto level = config->lootboxes.At(item.Id)->level;
  return FromResult(Looks::LootBoxRewardVisualConfig().GetLootBoxRewardSettings(level).lootboxIcon);
}

}  // namespace

Rarity VisualConfigUtils::GetRarity(const Item& item) {
  if (item.As<CardShardItem>()) return MetaServer::Config()->cards.At(item.Id)->rarity;
  if (item.As<GeneralItem>()) return MetaServer::Config()->generalCards.At(item.Id)->rarity;
  if (const auto* const joker = item.As<JokerItem>()) return JokerRarity(item, joker->Rarity);
  if (const auto* const joker = item.As<MasteryJokerItem>()) return JokerRarity(item, joker->Rarity);
  return Rarity::Common;
}

SpriteTask VisualConfigUtils::GetSprite(std::shared_ptr<const Item> item, std::shared_ptr<IAssetProvider> assetProvider,
                                        int alternativeOptions) {
  if (!item) co_return nullptr;
  co_return co_await LoadSprite(*item, *assetProvider, alternativeOptions);
}

SpriteTask VisualConfigUtils::GetMapSprite(const MapItem& map, bool isWide) {
  auto* const look = Looks::MapResourcesConfig().GetResource(map.Id);
  return look ? look->LoadItemSprite(isWide) : NoSprite();
}

}  // namespace game
