// Looks and voices of generals, nations and bots.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "framework/assets/asset_references.h"
#include "protomodel/cards/common.proto.h"
#include "ui/visual/look_table.h"

namespace game {

// A general's voice lines, by the id of the skill or the occasion.
class GeneralVoiceSettings {
 public:
  void PlaySound(int idHashcode) const;  // Plays nothing for an id without a line.
  void PlaySound(const std::string& id) const { PlaySound(IdHash(id)); }
  std::string GetEvent(const std::string& id) const;  // Empty for an id without a line.

  void Visit(Fields& fields) { fields("_voiceData", _voiceData); }
  void OnLoaded();

 private:
  struct GeneralVoiceData {
    std::string id;
    std::string eventRef;
    void Visit(Fields& fields);
  };

  std::vector<GeneralVoiceData> _voiceData;
  std::unordered_map<int, std::string> _voiceMap;
};

// Every general has two looks. One setting of the player chooses between them for all generals.
enum class OfficerStyle : std::uint8_t { General, Officer };

struct OfficerAssets {
  OfficerStyle officerStyle{};
  AssetReferenceAtlasedSpriteAdapter iconRef;
  AssetReferenceAtlasedSpriteAdapter iconWithBackgroundRef;
  AssetReferenceSpriteAdapter portraitRef;
  Ref<GeneralVoiceSettings> voiceSettings;
  std::string nameLoc;
  std::string descLoc;
  std::string infoDescLoc;
  void Visit(Fields& fields);
};

// Everything is answered in the player's style. A general who lacks that style raises a KeyNotFoundException.
class GeneralSettings {
 public:
  static bool IsGeneralStyle();
  OfficerAssets& GetOfficerAssets();

  const std::string& NameLoc() { return GetOfficerAssets().nameLoc; }
  const std::string& DescLoc() { return GetOfficerAssets().descLoc; }
  const std::string& InfoDescLoc() { return GetOfficerAssets().infoDescLoc; }
  Ref<GeneralVoiceSettings> VoiceSettings() { return GetOfficerAssets().voiceSettings; }
  Task<Ref<Sprite>> LoadIcon() { return GetOfficerAssets().iconRef.LoadAsync(); }
  Task<Ref<Sprite>> LoadIconWithBackground() { return GetOfficerAssets().iconWithBackgroundRef.LoadAsync(); }
  Task<Ref<Sprite>> LoadPortrait() { return GetOfficerAssets().portraitRef.LoadAsync(); }

  void Visit(Fields& fields) { fields("_assets", _assets); }

 private:
  std::vector<OfficerAssets> _assets;
};

class GeneralResourceConfig {
 public:
  // What a general is called as an item. The wording is that of the other style, and callers rely on that.
  const std::string& GeneralItemLoc() const { return GeneralSettings::IsGeneralStyle() ? _officerLoc : _generalLoc; }

  GeneralSettings* GetGeneralSettings(const std::string& id);  // Logs an error and returns null for an unknown id.
  GeneralSettings* TryGetGeneralSettings(const std::string& id) { return FindLook(_resources, id); }
  LooksById<GeneralSettings>& GetGeneralSettings() { return _resources; }
  const std::string& GetRarityLabelLocalization(protomodel::cards::Rarity rarity);  // Raises a KeyNotFoundException.

  void Visit(Fields& fields);

 private:
  struct RarityLabel {
    protomodel::cards::Rarity rarity{};
    std::string label;
    void Visit(Fields& fields);
  };

  std::string _generalLoc = "Common/GENERAL";
  std::string _officerLoc = "Common/OFFICER";
  LooksById<GeneralSettings> _resources;
  std::vector<RarityLabel> _rarityLabels;
};

class NationResource {
 public:
  protomodel::cards::Nation nation{};
  Ref<Sprite> ratingIcon;
  Ref<Sprite> rewardIcon;
  std::string nameLocKey;
  std::string ratingNameLocKey;
  std::string ratingDescLocKey;
  std::string lockedDescLocKey;
  Color color{0, 0, 0, 0};
  std::string levelUpJingle;
  Ref<Sprite> ExperienceIcon;
  Ref<Sprite> CollectionTabIcon;
  Ref<Sprite> UnitInfoWindowIcon;
  Ref<Sprite> SocialHubIcon;
  AssetReferenceSpriteAdapter NationInfoForegroundRef;

  Task<Ref<Sprite>> LoadEmblem() { return _factionEmblemRef.LoadAsync(); }
  Task<Ref<Sprite>> LoadPoster() { return _posterRef.LoadAsync(); }

  void Visit(Fields& fields);

 private:
  AssetReferenceSpriteAdapter _factionEmblemRef;
  AssetReferenceSpriteAdapter _posterRef;
};

class NationResourcesConfig {
 public:
  // Logs an error and returns an empty record for a nation without a look.
  NationResource& GetResource(protomodel::cards::Nation nation);
  NationResource* TryGetResource(protomodel::cards::Nation nation) {
    return FindLook(_resources, &NationResource::nation, nation);
  }
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<NationResource> _resources;
  NationResource _empty;
};

struct BotConfigContainer {
  std::string entityPrototype;  // The path of the bot's prototype among the battle's assets.
  std::string iconId;
  std::string frameId;
  std::string botName;

  std::string GetLocalizedBotName() const;
  void Visit(Fields& fields);
};

class BotVisualConfig {
 public:
  const BotConfigContainer* TryGetBotContainer(std::uint64_t prototypeId) const;
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<BotConfigContainer> _resources;
};

}  // namespace game
