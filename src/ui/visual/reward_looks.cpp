#include "ui/visual/reward_looks.h"

#include "platform/core/text.h"
#include "platform/logging/console.h"

namespace game {

void LootBoxRewardSettings::Visit(Fields& fields) {
  fields("level", level);
  fields("lootboxIcon", lootboxIcon);
}

const LootBoxRewardSettings& LootBoxRewardVisualConfig::GetLootBoxRewardSettings(int level) {
  if (const auto* const look = FindLook(_resources, &LootBoxRewardSettings::level, level)) return *look;
  throw KeyNotFoundException(Format("Lootboxes of level {0} have no look.", level));
}

void ShopCurrencyAppearance::Visit(Fields& fields) {
  fields("type", type);
  fields("icon", icon);
}

ShopCurrencyAppearance* CommonVisualConfig::TryGetShopCurrencyAppearance(protomodel::common::CurrencyId currency) {
  const auto found = std::ranges::find(_shopCurrencies, currency, &ShopCurrencyAppearance::type);
  return found == _shopCurrencies.end() ? nullptr : &*found;
}

void MapResource::Visit(Fields& fields) {
  fields("_mapItemSpriteWide", _mapItemSpriteWide);
  fields("_mapItemSpriteDefault", _mapItemSpriteDefault);
}

MapResource* MapResourcesConfig::GetResource(const std::string& mapId) {
  if (auto* const look = FindLook(_resources, mapId)) return look;
  if (auto* const look = FindLook(_resources, mapId.substr(0, mapId.find('_')))) return look;
  Console::Error(mapId.empty() ? "mapId is null or empty." : "No MapResource for id {0}", mapId);
  return nullptr;
}

void GrowthFundVisualConfig::FundWrapper::Visit(Fields& fields) {
  fields("id", id);
  fields("sprite", sprite);
}

void GrowthFundVisualConfig::Visit(Fields& fields) {
  fields("_itemSprite", _itemSprite);
  fields("_funds", _funds);
}

Task<Ref<Sprite>> GrowthFundVisualConfig::LoadFundItemSprite(const std::string& fundId) {
  for (auto& fund : std::views::reverse(_funds))
    if (EqualIgnoringCase(fund.id, fundId)) return fund.sprite.LoadAsync();
  return LoadGlobalItemSprite();
}

bool TooltipConfig::Contains(const std::string& id) {
  const auto* const config = FindLook(_resources, id);
  return config && config->PreviewItems;
}

}  // namespace game
