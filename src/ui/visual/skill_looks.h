// Looks of skills, their triggers and their effects.
#pragma once

#include <string>
#include <vector>

#include "framework/assets/asset_references.h"
#include "simulation/buffs/effect.h"
#include "simulation/buffs/triggers.h"
#include "ui/visual/look_table.h"

namespace game {

// There is one for the skills of generals and one for those of squads.
class SkillResourceConfig {
 public:
  class SkillSettings {
   public:
    std::string id;
    std::string nameLoc;
    std::string descLoc;
    std::string newDescLoc;
    std::string descExtLoc;  // Tooltips in battle fill it with the skill's values.
    std::string upgradeParameterLoc;
    std::string myPlayerUseSkillNotifLoc;
    std::string enemyUseSkillNotifLoc;
    std::string allyUseSkillNotifLoc;
    AssetReferenceGameObjectAdapter visualZoneRef;

    bool HasIcon() const { return _iconRef.IsValid(); }
    Task<Ref<Sprite>> LoadIcon() { return _iconRef.LoadAsync(); }
    Task<Ref<Sprite>> LoadMetaIcon() { return _metaIconRef.LoadAsync(); }

    void Visit(Fields& fields);

   private:
    AssetReferenceAtlasedSpriteAdapter _iconRef;
    AssetReferenceAtlasedSpriteAdapter _metaIconRef;
  };

  std::string levelLoc;
  std::string availabilityLoc;
  std::string nextLevelInfoLoc;
  std::string levelUnavailableLoc;
  Color tooltipUpgradeColor;
  Color tooltipParamsColor;

  SkillSettings* TryGetSkillSettings(const std::string& id) { return FindLook(_resources, id); }
  // These raise a KeyNotFoundException for a skill without a look.
  SkillSettings& GetSkillSettings(const std::string& id) { return RequireLook(TryGetSkillSettings(id), "skill", id); }
  SkillSettings& GetSkillSettings(int idHashcode) { return RequireLook(_byHash.Find(idHashcode), "skill", idHashcode); }
  const std::string& GetSkillIdByHashcode(int idHashcode) { return GetSkillSettings(idHashcode).id; }

  void Visit(Fields& fields);
  void OnLoaded();

 private:
  LooksById<SkillSettings> _resources;
  LooksByHash<SkillSettings> _byHash;
};

struct BuffEffectResource {
  simulation::EffectType effectType{};
  Ref<Sprite> UIIcon;
  std::string TitleLocWithValue;
  std::string TitleLoc;
  void Visit(Fields& fields);
};

class BuffEffectResourcesConfig {
 public:
  struct ShieldIcon {
    Ref<Sprite> Icon;
    game::Color Color;
    void Visit(Fields& fields);
  };

  ShieldIcon PositiveShieldIcon;
  ShieldIcon NegativeShieldIcon;
  float EndingAnimationStartSeconds = 3;

  const BuffEffectResource* TryGetResource(simulation::EffectType type) {
    return FindLook(_buffEntries, &BuffEffectResource::effectType, type);
  }
  void Visit(Fields& fields);

 private:
  std::vector<BuffEffectResource> _buffEntries;
};

class TriggersVisualConfig {
 public:
  struct Config {
    simulation::CardSkillTriggerType TriggerType{};
    simulation::EffectType EffectType{};
    AssetReferenceSpriteAdapter Sprite;
    AssetReferenceSpriteAdapter SpriteForFilter;
    std::string NameTerm;
    void Visit(Fields& fields);
  };

  AssetReferenceSpriteAdapter AnyForFilterSpriteRef;

  // Only skills with a trade-off have a look for each effect; for other triggers the effect plays no part.
  Config* TryGetConfig(simulation::CardSkillTriggerType triggerType, simulation::EffectType effectType);

  void Visit(Fields& fields);
  void OnLoaded();  // Logs the entries that an earlier one hides.

 private:
  Config* FindFirst(simulation::CardSkillTriggerType triggerType, simulation::EffectType effectType);

  std::vector<Config> _entries;
};

// One band of army sizes that costs the same share of the supply income.
struct DebuffEconomySettings {
  int minTeamPoints = 0;
  int maxTeamPoints = 0;  // 0 means that the band has no upper bound.
  Color color{0, 0, 0, 0};
  std::string text;          // Shown as it stands.
  std::string localization;  // Shown translated when there is no text.

  std::string GetTeamPointsText() const;
  void Visit(Fields& fields);
};

class DebuffEconomyResourceConfig {
 public:
  DebuffEconomySettings GetSetting(int teamPoints) const;  // Empty below the first band.
  const std::vector<DebuffEconomySettings>& GetAll() const { return _resources; }
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  std::vector<DebuffEconomySettings> _resources;  // In rising order.
};

}  // namespace game
