// Looks of the shop, currencies and jokers.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "framework/assets/asset_references.h"
#include "platform/assets/asset_reference.h"
#include "platform/graphics/material.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/common/common.proto.h"
#include "ui/visual/look_table.h"

namespace game {

class Item;
class JokerItem;
class MasteryJokerItem;

// The small icon beside an amount.
enum class AmountIcon : std::int8_t {
  None = -1,
  Coins,
  Shards,
  Tokens,
  GeneralShards,
  Contracts,
  MasteryPoints,
  BattlePassPoints,
  Jokers,
  CosmeticsTickets,
  StandardTickets,
  SpecialTickets,
  SkillPoints,
  MasteryJokers,
};

enum class ShopFlagType : std::uint8_t { Free, Discount, Popular, Limited, New, Best };

// Flags that say what can be done with a card.
enum class UpgradeCardState : std::int32_t {
  None = 0,
  TrainingAvailable = 1,
  LevelUpAvailable = 2,
  MasteryUpgradeAvailable = 4,
  NotEnoughMoney = 8,
  NotEnoughShards = 16,
  MaxLevelReached = 32,
  UseJokersAvailable = 64,
  GoToOffer = 128,
  UpgradeAvailable = LevelUpAvailable | MasteryUpgradeAvailable | UseJokersAvailable | GoToOffer,
  Available = UpgradeAvailable | TrainingAvailable,
};

class ShopItemResourceConfig {
 public:
  enum class Palette : std::uint8_t { White, Gold, Blue, Green, Lime, Coins, Contracts, Mastery, Joker };

  class ShopItemResource {
   public:
    ShopItemResourceConfig::Palette Palette{};
    std::string NameKey;
    std::string DescriptionKey;
    std::string ShopSlotLocKey;
    std::string PopupHeaderLocKey;
    Color ButtonBuyColor;

    Ref<Sprite> LoadPopupBackground() { return _popupBackgroundRef.Load(); }
    Task<Ref<Sprite>> LoadPopupBackgroundAsync() { return _popupBackgroundRef.LoadAsync(); }
    void UnloadPopupBackground() { _popupBackgroundRef.Release(); }
    Task<Ref<Sprite>> LoadShopSlotBackgroundAsync() { return _shopSlotBackgroundRef.LoadAsync(); }
    void UnloadShopSlotBackground() { _shopSlotBackgroundRef.Release(); }

    void Visit(Fields& fields);

   private:
    AssetReferenceSpriteAdapter _popupBackgroundRef;
    AssetReferenceSpriteAdapter _shopSlotBackgroundRef;
  };

  // Logs an error and returns the look "default" for an id without one of its own.
  ShopItemResource& Get(const std::string& id);
  ShopItemResource* TryGet(const std::string& id) { return id.empty() ? nullptr : FindLook(_resources, id); }

  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  LooksById<ShopItemResource> _resources;
};
using ShopItemResource = ShopItemResourceConfig::ShopItemResource;

struct ShopSlotAppearance {
  ShopItemResourceConfig::Palette type{};
  Color backGroundColor;
  Color footerColor;
  Color nameColor;
  Color amountColor;
  Color glowColor;
  void Visit(Fields& fields);
};

struct ShopFlagAppearance {
  ShopFlagType type{};
  Color bodyColor;
  std::string localizationKey;
  void Visit(Fields& fields);
};

struct AmountIconAppearance {
  AmountIcon type{};
  Ref<Sprite> sprite;
  void Visit(Fields& fields);
};

// The lookups ask the installed configuration, and return null for what has no look.
class ShopVisualConfig {
 public:
  static const ShopSlotAppearance* GetShopSlotAppearance(ShopItemResourceConfig::Palette palette);
  static const ShopFlagAppearance* GetShopFlagAppearance(ShopFlagType type);
  static const AmountIconAppearance* GetAmountIconAppearance(AmountIcon icon);
  // A level beyond the list gets the nearest model.
  static const AssetReference<GameObject>& GetLootboxHangarModelReference(int level);

  void Visit(Fields& fields);

 private:
  std::vector<ShopSlotAppearance> _shopSlotsAppearances;
  std::vector<ShopFlagAppearance> _shopFlagsAppearances;
  std::vector<AmountIconAppearance> _amountIconAppearances;
  AmountIconAppearance _newContractsAppearance;  // Contracts look like this while there are draws.
  std::vector<AssetReference<GameObject>> _hangarLootboxes;
};

struct ShopCurrencyAppearance {
  protomodel::common::CurrencyId type{};
  AssetReferenceSpriteAdapter icon;
  Color textColor;
  AssetReference<GameObject> model;
  void Visit(Fields& fields);
};

struct CardUpgradeStateIcon {
  UpgradeCardState type{};
  AssetReferenceSpriteAdapter icon;
  void Visit(Fields& fields);
};

class CommonVisualConfig {
 public:
  Ref<Material> ShardsEnoughTextMaterial;
  Color ShardsEnoughColor;
  Ref<Material> ShardsNotEnoughTextMaterial;
  Color ShardsNotEnoughColor;
  Color NoSubscriptionRewardColor;
  Color SubscriptionRewardColor;

  // Both return the first entry of exactly that value, or null.
  CardUpgradeStateIcon* TryGetCardUpgradeIcon(UpgradeCardState state);
  ShopCurrencyAppearance* TryGetShopCurrencyAppearance(protomodel::common::CurrencyId currency);

  void Visit(Fields& fields);

 private:
  std::vector<CardUpgradeStateIcon> _cardUpgradeIcons;
  std::vector<ShopCurrencyAppearance> _shopCurrencies;
};

class JokersVisualConfig {
 public:
  struct JokerRaritySettings {
    protomodel::cards::Rarity rarity{};
    AssetReferenceSpriteAdapter icon;
    AssetReferenceSpriteAdapter dailyOfferImage;
    AssetReference<GameObject> model;
    std::string jokerTitleLocale;
    std::string tooltipDescriptionLoc;
    void Visit(Fields& fields);
  };

  // These log an error and return null for a joker without a look. An item that is no joker raises an
  // ArgumentOutOfRangeException.
  JokerRaritySettings* GetVisualConfig(const Item& item);
  JokerRaritySettings* GetUnitJokerVisualConfig(const JokerItem& joker);
  JokerRaritySettings* GetBuildingJokerVisualConfig(const JokerItem& joker);
  JokerRaritySettings* GetMasteryJokerVisualConfig(const MasteryJokerItem& joker);

  // The terms of a tooltip's title and description. A rarity that this kind of joker doesn't have is refused.
  std::pair<std::string, std::string> GetJokerTooltipLocales(protomodel::cards::Rarity rarity, const Item& item);
  // Logs an error and gives null for a kind without an icon.
  Task<Ref<Sprite>> GetIcon(protomodel::cards::CardKind jokerType);

  void Visit(Fields& fields);

 private:
  struct JokerCurrencyIcon {
    protomodel::cards::CardKind jokerType{};
    AssetReferenceAtlasedSpriteAdapter iconRef;
    void Visit(Fields& fields);
  };

  std::vector<JokerCurrencyIcon> _icons;
  std::string _itemTooltipHeaderLoc;
  std::string _itemMasteryTooltipHeaderLoc;
  std::vector<JokerRaritySettings> _unitJokerCollection;
  std::vector<JokerRaritySettings> _buildingJokerCollection;
  std::vector<JokerRaritySettings> _masteryJokerCollection;
};

// Looks of jokers as older data has them: without those of mastery, and with one tooltip for all.
class JokerVisualConfig {
 public:
  using JokerRaritySettings = JokersVisualConfig::JokerRaritySettings;

  std::string ItemTooltipHeaderLoc;
  std::string ItemTooltipDescriptionLoc;

  // As those of the JokersVisualConfig.
  JokerRaritySettings* GetVisualConfig(const Item& item);
  JokerRaritySettings* GetUnitJokerVisualConfig(const JokerItem& joker);
  JokerRaritySettings* GetBuildingJokerVisualConfig(const JokerItem& joker);

  void Visit(Fields& fields);

 private:
  std::vector<JokerRaritySettings> _unitJokerCollection;
  std::vector<JokerRaritySettings> _buildingJokerCollection;
};

}  // namespace game
