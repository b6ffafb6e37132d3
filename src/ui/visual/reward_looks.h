// Looks of lootboxes, funds, passes, leagues, quests and other rewards.
#pragma once

#include <string>
#include <vector>

#include "framework/assets/asset_references.h"
#include "protomodel/cards/common.proto.h"
#include "ui/visual/look_table.h"

namespace game {

class RewardResource {
 public:
  std::string term;
  std::string tooltipNameLoc;
  std::string tooltipDescLoc;
  protomodel::cards::Rarity rarity{};

  Task<Ref<Sprite>> LoadItemSprite() { return _itemSpriteRef.LoadAsync(); }
  void Visit(Fields& fields);

 private:
  AssetReferenceAtlasedSpriteAdapter _itemSpriteRef;
};

class RewardResourcesConfig {
 public:
  bool HaveResource(const std::string& id) { return TryGetResource(id) != nullptr; }
  RewardResource* GetResource(const std::string& id);  // Logs an error and returns null for an unknown id.
  RewardResource* TryGetResource(const std::string& id);
  void Visit(Fields& fields);

 private:
  LooksById<RewardResource> _resources;
  LooksById<std::string> _alike;  // rewards that look like another one
};

struct LootBoxRewardSettings {
  int level = 0;
  Ref<Sprite> lootboxIcon;
  std::string tooltipNameLoc;
  std::string tooltipDescLoc;
  void Visit(Fields& fields);
};

class LootBoxRewardVisualConfig {
 public:
  const LootBoxRewardSettings& GetLootBoxRewardSettings(int level);  // Raises a KeyNotFoundException.
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<LootBoxRewardSettings> _resources;
};

// Funds are found by their ids in any letter case. An unknown one looks like the global fund.
class GrowthFundVisualConfig {
 public:
  Task<Ref<Sprite>> LoadGlobalItemSprite() { return _itemSprite.LoadAsync(); }
  Task<Ref<Sprite>> LoadFundItemSprite(const std::string& fundId);
  const std::string& GetFundLocale(const std::string& fundId);
  const std::string& ItemNameLocalization() const { return _itemNameLocalization; }
  void Visit(Fields& fields);

 private:
  struct FundWrapper {
    std::string id;
    std::string locale;
    AssetReferenceSpriteAdapter sprite;
    void Visit(Fields& fields);
  };

  FundWrapper* FindFund(const std::string& fundId);

  std::string _itemNameLocalization;
  AssetReferenceSpriteAdapter _itemSprite;
  std::vector<FundWrapper> _funds;
};

class BattlePassVisualConfig {
 public:
  AssetReferenceSpriteAdapter BattlePassRewardSprite;
  AssetReferenceSpriteAdapter LevelRewardSprite;
  std::string BattlePassRewardLocalization;
  std::string LevelRewardLocalization;
  std::string PassPointsRewardsLocalizationName;
  std::string PassPointsRewardsLocalizationDesc;

  Task<Ref<Sprite>> LoadPointRewardSprite() { return _pointRewardSprite.LoadAsync(); }
  void Visit(Fields& fields);

 private:
  AssetReferenceSpriteAdapter _pointRewardSprite;
};

class TooltipConfig {
 public:
  bool Contains(const std::string& id);  // Whether the item's tooltip lists what is in the item.
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  struct Config {
    bool PreviewItems = false;
    void Visit(Fields& fields) { fields("PreviewItems", PreviewItems); }
  };

  LooksById<Config> _resources;
};

class LeagueResource {
 public:
  // How many shards of one rarity the league's lootboxes hold.
  struct LootboxShardsEntry {
    protomodel::cards::Rarity Rarity{};
    int Min = 0;
    int Max = 0;
    void Visit(Fields& fields);
  };

  std::string Id;
  std::string NameLoc;
  std::vector<protomodel::cards::Nation> UnlockedNations;
  std::vector<LootboxShardsEntry> LootboxShards;

  Ref<Sprite> LoadIcon() { return _iconRef.Load(); }
  Task<Ref<Sprite>> LoadIconAsync() { return _iconRef.LoadAsync(); }
  void Visit(Fields& fields);

 private:
  AssetReferenceAtlasedSpriteAdapter _iconRef;
};

class LeagueResourcesConfig {
 public:
  LeagueResource* TryGet(const std::string& leagueId);  // Logs an error and returns null for an unknown league.
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<LeagueResource> _resources;
};

struct DailyQuestIcon {
  std::string id;
  Ref<Sprite> icon;
  void Visit(Fields& fields);
};

class DailyQuestResourcesConfig {
 public:
  const DailyQuestIcon& GetIconResource(const std::string& id);  // Raises a KeyNotFoundException.
  void Visit(Fields& fields) { fields("_icons", _icons); }

 private:
  std::vector<DailyQuestIcon> _icons;
};

class PollResourcesConfig {
 public:
  Task<Ref<Sprite>> LoadPollSprite(const std::string& pollSpriteId);  // Logs an error and gives null for an unknown id.
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  LooksById<AssetReferenceSpriteAdapter> _resources;
};

}  // namespace game
