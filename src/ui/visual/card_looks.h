// How units, their skins and tags, generals and jokers look.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "framework/assets/asset_references.h"
#include "protomodel/cards/common.proto.h"
#include "simulation/model/entity_tag.h"
#include "ui/visual/look_table.h"

namespace game {

class Item;

class SquadResource {
 public:
  Task<Ref<Sprite>> LoadSquadPortrait() { return _squadPortraitRef.LoadAsync(); }
  void Visit(Fields& fields) { fields("_squadPortraitRef", _squadPortraitRef); }

 private:
  AssetReferenceAtlasedSpriteAdapter _squadPortraitRef;
};

class SquadResourcesConfig {
 public:
  SquadResource* GetResource(const std::string& unitMetaId);  // logs when there is none
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  LooksById<SquadResource> _resources;
};

class CustomizationItemConfigContainer {
 public:
  std::string customId;

  // The card's own portrait where the skin has none.
  Task<Ref<Sprite>> LoadUnitIconSpriteAsync(const std::string& cardId);
  void Visit(Fields& fields);

 private:
  AssetReferenceSpriteAdapter _iconSpriteRef;
};

class CustomizationCardVisualConfig {
 public:
  // None when the card has no such skin. An empty id stands for the default look.
  CustomizationItemConfigContainer* TryGetCustomizationItemConfigContainer(const std::string& cardId,
                                                                           const std::string& id);
  void Visit(Fields& fields);

 private:
  CustomizationItemConfigContainer _defaultConfig;
  LooksById<std::vector<CustomizationItemConfigContainer>> _resources;  // by card
};

struct TagSettings {
  simulation::EntityTag tag{};
  std::string nameLocKey;
  std::string descLocKey;
  Color textColor;
  AssetReferenceSpriteAdapter sprite;
  int priority = 0;  // the higher, the earlier in a list
  void Visit(Fields& fields);
};

class TagResourcesConfig {
 public:
  const TagSettings& GetResource(simulation::EntityTag tag);  // or a KeyNotFoundException
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<TagSettings> _resources;
};

// Every general has two looks, between which the player chooses for all.
enum class OfficerStyle : std::uint8_t { General, Officer };

struct OfficerAssets {
  OfficerStyle officerStyle{};
  AssetReferenceAtlasedSpriteAdapter iconWithBackgroundRef;
  void Visit(Fields& fields);
};

class GeneralSettings {
 public:
  static bool IsGeneralStyle();
  OfficerAssets& GetOfficerAssets();  // in the player's style, or a KeyNotFoundException
  Task<Ref<Sprite>> LoadIconWithBackground() { return GetOfficerAssets().iconWithBackgroundRef.LoadAsync(); }
  void Visit(Fields& fields) { fields("_assets", _assets); }

 private:
  std::vector<OfficerAssets> _assets;
};

class GeneralResourceConfig {
 public:
  GeneralSettings* GetGeneralSettings(const std::string& id);  // logs when there are none
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  LooksById<GeneralSettings> _resources;
};

class JokersVisualConfig {
 public:
  struct JokerRaritySettings {
    protomodel::cards::Rarity rarity{};
    AssetReferenceSpriteAdapter icon;
    void Visit(Fields& fields);
  };

  // Logs when there are none. An item that is no joker raises an ArgumentOutOfRangeException.
  JokerRaritySettings* GetVisualConfig(const Item& item);
  void Visit(Fields& fields);

 private:
  std::vector<JokerRaritySettings> _unitJokerCollection;
  std::vector<JokerRaritySettings> _masteryJokerCollection;
};

}  // namespace game
