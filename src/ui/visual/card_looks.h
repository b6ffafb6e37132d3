// Looks of units on cards and plates: their portraits, types, tiers, tags, parameters, levels and mastery.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "framework/assets/asset_references.h"
#include "platform/assets/asset_reference.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "simulation/model/entity_tag.h"
#include "ui/visual/look_table.h"
#include "ui/visual/side_colour.h"

namespace game {

// One page of a squad's video clue.
struct ClueResource {
  std::string VideoClipRef;
  std::string TitleTerm;
  std::string DescriptionTerm;
  std::string OneTimeRewardId;  // Empty when watching the page earns nothing.
  void Visit(Fields& fields);
};

// Where a squad speaks its line outside battles.
struct MetaVoiceSettings {
  bool RunInOffer = false;
  bool RunInInfo = false;
  bool RunInNewWindow = false;
  std::string VoiceEventRef;
  void Visit(Fields& fields);
};

class SquadResource {
 public:
  using UnitParameter = protomodel::mastery::UnitParameter;

  std::string nameLocKey;
  std::string shieldNameLocKey;  // The call sign on the squad's plate.
  std::string descLocKey;
  std::string descMetaLocKey;
  bool reloadBarVisible = true;
  std::vector<UnitParameter> UnitInfoVisibleMasteryParameters = {
      UnitParameter::Armor,         UnitParameter::ArmorPierce,   UnitParameter::FireRate,
      UnitParameter::FireRange,     UnitParameter::MovementSpeed, UnitParameter::RotationSpeed,
      UnitParameter::SquadCooldown, UnitParameter::CriticalChance};
  int BackgroundMusicIndex = -1;  // Nothing reads it: no scene of a new unit has music of its own.
  std::vector<ClueResource> ClueResources;
  game::MetaVoiceSettings MetaVoiceSettings;

  Task<Ref<Sprite>> LoadSquadPortrait(SideColour colour = {}) { return LoadInColour(_squadPortraitRef, colour); }
  Task<Ref<Sprite>> LoadSmallCirclePortrait(SideColour colour = {}) {
    return LoadInColour(_smallCirclePortraitRef, colour);
  }
  Task<Ref<Sprite>> LoadMinimapIcon() { return _minimapIconRef.LoadAsync(); }
  Task<Ref<GameObject>> InstantiateMetaShowTemplate() { return _metaShowTemplateRef.LoadAsync(); }
  const AssetReferenceGameObjectAdapter& GetAssetReference() const { return _metaShowTemplateRef; }
  bool IsValid() const;

  void Visit(Fields& fields);

 private:
  AssetReferenceAtlasedSpriteAdapter _squadPortraitRef;
  AssetReferenceAtlasedSpriteAdapter _smallCirclePortraitRef;
  AssetReferenceGameObjectAdapter _metaShowTemplateRef;
  AssetReferenceAtlasedSpriteAdapter _minimapIconRef;
};

class SquadResourcesConfig {
 public:
  // Both log an error and return null for a squad without a look.
  SquadResource* GetResource(const std::string& unitMetaId);
  SquadResource* GetResource(int unitMetaIdHashcode);
  SquadResource* TryGetResource(const std::string& unitMetaId) { return FindLook(_resources, unitMetaId); }
  bool IsResourcePresent(const std::string& unitMetaId) const { return _resources.contains(unitMetaId); }
  LooksById<SquadResource>& GetAllResources() { return _resources; }

  // A rank beyond the list gets the nearest insignia.
  Task<Ref<Sprite>> LoadRankSprite(int rank);

  void Visit(Fields& fields);
  void OnLoaded() { _byHash.Build(_resources); }

 private:
  LooksById<SquadResource> _resources;
  LooksByHash<SquadResource> _byHash;
  std::vector<AssetReferenceAtlasedSpriteAdapter> _rankRefs;
};

struct CardTypeInfo {
  protomodel::cards::CardType cardType{};
  Ref<Sprite> icon;
  std::string raritySuffix;
  std::string tooltipTitle;
  std::string tooltipDesc;
  void Visit(Fields& fields);
};

class CardTypeResourcesConfig {
 public:
  const CardTypeInfo& GetCardTypeInfo(protomodel::cards::CardType type);  // Raises a KeyNotFoundException.
  void Visit(Fields& fields) { fields("_cardTypes", _cardTypes); }

 private:
  std::vector<CardTypeInfo> _cardTypes;
};

// The badge of a card's sub-level.
class CardSubLevelResourcesConfig {
 public:
  Ref<Sprite> GetSprite(const protomodel::cards::Card& card) const;  // A card that the player lacks is locked.
  Ref<Sprite> GetSprite(int cardLevel, int subLevel, const std::string& cardId) const;
  Ref<Sprite> GetLockedSprite() const { return _locked; }
  void Visit(Fields& fields);

 private:
  std::vector<Ref<Sprite>> _level;
  Ref<Sprite> _max;
  Ref<Sprite> _locked;
};

struct TierSettings {
  int tier = 0;
  Ref<Sprite> numberSprite;
  std::string nameLoc;
  std::string descLoc;
  void Visit(Fields& fields);
};

class TierResourcesConfig {
 public:
  const TierSettings* TryGetTierSettings(int tier) { return FindLook(_resources, &TierSettings::tier, tier); }
  const TierSettings& GetTierSettings(int tier);  // Raises a KeyNotFoundException.
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<TierSettings> _resources;
};

struct TagSettings {
  simulation::EntityTag tag{};
  std::string nameLocKey;
  std::string descLocKey;
  Color textColor;
  AssetReferenceSpriteAdapter sprite;
  int priority = 0;  // Lists show the tags of higher priority first.
  void Visit(Fields& fields);
};

class TagResourcesConfig {
 public:
  const TagSettings& GetResource(simulation::EntityTag tag);  // Raises a KeyNotFoundException.
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<TagSettings> _resources;
};

struct UnitParameterData {
  protomodel::mastery::UnitParameter type{};
  AssetReferenceAtlasedSpriteAdapter icon;
  std::string nameLocKey;
  std::string descLocKey;
  std::string actionLocKey;
  std::string stringFormat;  // The format in which the parameter's value is shown.
  void Visit(Fields& fields);
};

class UnitParameterVisualConfig {
 public:
  UnitParameterData* TryGetConfig(protomodel::mastery::UnitParameter type) {
    return FindLook(_resources, &UnitParameterData::type, type);
  }
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<UnitParameterData> _resources;
};

class MasteryVisualConfig {
 public:
  int RarityIncreaseCheckpoint = 5;  // A mastery level that is a multiple of this raises the rarity.
  std::string nameLocKey;
  std::string descLocKey;

  const AssetReference<GameObject>& Model() const { return _model; }
  Task<Ref<GameObject>> SpawnModel() const { return _model.Instantiate(); }
  Task<Ref<Sprite>> LoadEmptyStar() { return _emptyStarSprite.LoadAsync(); }
  Task<Ref<Sprite>> LoadMasteryLevelSprite(int level);  // Refuses a level without a picture.

  void Visit(Fields& fields);

 private:
  AssetReferenceSpriteAdapter _emptyStarSprite;
  std::vector<AssetReferenceSpriteAdapter> _levelsSprites;
  AssetReference<GameObject> _model;
};

}  // namespace game
