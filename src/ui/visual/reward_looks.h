// How currencies, lootboxes, maps, funds, passes and other rewards look.
#pragma once

#include <string>
#include <vector>

#include "framework/assets/asset_references.h"
#include "protomodel/common/common.proto.h"
#include "ui/visual/look_table.h"

namespace game {

class RewardResource {
 public:
  Task<Ref<Sprite>> LoadItemSprite() { return _itemSpriteRef.LoadAsync(); }
  void Visit(Fields& fields) { fields("_itemSpriteRef", _itemSpriteRef); }

 private:
  AssetReferenceAtlasedSpriteAdapter _itemSpriteRef;
};

class RewardResourcesConfig {
 public:
  RewardResource* TryGetResource(const std::string& id) { return FindLook(_resources, id); }
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  LooksById<RewardResource> _resources;
};

struct LootBoxRewardSettings {
  int level = 0;
  Ref<Sprite> lootboxIcon;
  void Visit(Fields& fields);
};

class LootBoxRewardVisualConfig {
 public:
  const LootBoxRewardSettings& GetLootBoxRewardSettings(int level);  // or a KeyNotFoundException
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<LootBoxRewardSettings> _resources;
};

struct ShopCurrencyAppearance {
  protomodel::common::CurrencyId type{};
  AssetReferenceSpriteAdapter icon;
  void Visit(Fields& fields);
};

class CommonVisualConfig {
 public:
  ShopCurrencyAppearance* TryGetShopCurrencyAppearance(
      protomodel::common::CurrencyId currency);  // of several the first
  void Visit(Fields& fields) { fields("_shopCurrencies", _shopCurrencies); }

 private:
  std::vector<ShopCurrencyAppearance> _shopCurrencies;
};

class MapResource {
 public:
  Task<Ref<Sprite>> LoadItemSprite(bool isWide) {
    return (isWide ? _mapItemSpriteWide : _mapItemSpriteDefault).LoadAsync();
  }
  void Visit(Fields& fields);

 private:
  AssetReferenceAtlasedSpriteAdapter _mapItemSpriteWide;
  AssetReferenceAtlasedSpriteAdapter _mapItemSpriteDefault;
};

class MapResourcesConfig {
 public:
  // An event's map, "desert_winter", looks like the one that it is made of. Logs when there is neither.
  MapResource* GetResource(const std::string& mapId);
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  LooksById<MapResource> _resources;
};

class GrowthFundVisualConfig {
 public:
  Task<Ref<Sprite>> LoadGlobalItemSprite() { return _itemSprite.LoadAsync(); }
  Task<Ref<Sprite>> LoadFundItemSprite(const std::string& fundId);  // in any letter case; else the global one
  void Visit(Fields& fields);

 private:
  struct FundWrapper {
    std::string id;
    AssetReferenceSpriteAdapter sprite;
    void Visit(Fields& fields);
  };

  AssetReferenceSpriteAdapter _itemSprite;
  std::vector<FundWrapper> _funds;
};

class BattlePassVisualConfig {
 public:
  Task<Ref<Sprite>> LoadPointRewardSprite() { return _pointRewardSprite.LoadAsync(); }
  void Visit(Fields& fields) { fields("_pointRewardSprite", _pointRewardSprite); }

 private:
  AssetReferenceSpriteAdapter _pointRewardSprite;
};

class TooltipConfig {
 public:
  bool Contains(const std::string& id);  // whether the item's tooltip lists what is in it
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  struct Config {
    bool PreviewItems = false;
    void Visit(Fields& fields) { fields("PreviewItems", PreviewItems); }
  };

  LooksById<Config> _resources;
};

}  // namespace game
