// Looks of the units' skins: their names and icons, and their models.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "framework/assets/asset_references.h"
#include "platform/assets/asset_reference.h"
#include "ui/visual/look_table.h"
#include "ui/visual/side_colour.h"

namespace game {

enum class CustomizationCategoryType : std::uint8_t { Color, Skin, Shape };

class CustomizationItemConfigContainer {
 public:
  using SpriteCallback = std::function<void(Ref<Sprite>)>;

  std::string customId;
  CustomizationCategoryType customType{};

  const std::string& CustomNameKey() const { return _customName; }

  // Both fall back to the card's own portrait when the skin has none.
  Task<Ref<Sprite>> LoadUnitIconSpriteAsync(const std::string& cardId, SideColour colour = {});
  Task<Ref<Sprite>> LoadUnitIconCircleSpriteAsync(const std::string& cardId, SideColour colour = {});

  Task<Ref<Sprite>> LoadCustomSmallIconAsync() { return _customizationIconSmall.LoadAsync(); }
  Task<Ref<Sprite>> LoadCustomBigIconAsync() { return _customizationIconBig.LoadAsync(); }
  // The callback isn't called when there is no such picture or its load fails.
  void LoadCustomSmallIconAsync(SpriteCallback callback);
  void LoadCustomBigIconAsync(SpriteCallback callback);
  void LoadBattlePassIconAsync(SpriteCallback callback) const;

  void Visit(Fields& fields);

 private:
  std::string _customName;
  AssetReferenceSpriteAdapter _customizationIconSmall;
  AssetReferenceSpriteAdapter _customizationIconBig;
  AssetReferenceSpriteAdapter _iconSpriteRef;
  AssetReferenceSpriteAdapter _iconSpriteCircleRef;
};

class CustomizationCardVisualConfig {
 public:
  // Stands in for a skin without a look of its own.
  CustomizationItemConfigContainer defaultConfig;

  // Returns null when the card has no such skin. An empty id stands for the default look.
  CustomizationItemConfigContainer* TryGetCustomizationItemConfigContainer(const std::string& cardId,
                                                                           const std::string& id);
  // For authors: copies the looks whose ids contain the key to the same cards of another configuration, which must have
  // these cards. Looks that it has already stay.
  void DuplicateElementToAnotherConfigByName(CustomizationCardVisualConfig& to, std::string_view containsKey) const;
  void Visit(Fields& fields);

 private:
  LooksById<std::vector<CustomizationItemConfigContainer>> _resources;  // The keys are card ids.
};

struct CustomizationCategoryConfig {
  CustomizationCategoryType customType{};
  std::string customShortName;
  std::string customShortNewName;
  void Visit(Fields& fields);
};

class CustomizationCategoryVisualConfig {
 public:
  const CustomizationCategoryConfig* TryGetItem(CustomizationCategoryType type) {
    return FindLook(_resources, &CustomizationCategoryConfig::customType, type);
  }
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<CustomizationCategoryConfig> _resources;
};

// The templates that dress a unit's model in battle and in the hangar.
class UnitSkinsConfig {
 public:
  struct UnitSkinConfig {
    std::string Key;  // The skin's key, or the card's id for a default look.
    AssetReference<GameObject> BattleModel;
    AssetReference<GameObject> MetaModel;
    void Visit(Fields& fields);
  };

  // An empty or unknown skin gives the card's default look. Returns null when the card has none either.
  UnitSkinConfig* TryGetSkin(const std::string& cardKey, const std::string& skinKey);
  void Visit(Fields& fields);

 private:
  std::vector<UnitSkinConfig> _defaultSkins;
  std::vector<UnitSkinConfig> _serializedSkins;
};

}  // namespace game
