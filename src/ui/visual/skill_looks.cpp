/*
 * Names the stored fields of the looks for skills, buffs, triggers and economy debuffs, and
 * prepares or searches them once loaded. The OnLoaded methods work on lists that Visit has named,
 * so they must run after loading: one completes the skills and builds an index, the other reports
 * repeated triggers. The lookups for triggers and team points are linear, and the order of the
 * entries decides their result.
 */
#include "ui/visual/skill_looks.h"

#include "framework/logging/log_manager.h"

namespace game {

using simulation::CardSkillTriggerType;
using simulation::EffectType;

void SkillResourceConfig::SkillSettings::Visit(Fields& fields) {
  fields("_iconRef", _iconRef);
  fields("_metaIconRef", _metaIconRef);
  fields("nameLoc", nameLoc);
  fields("descLoc", descLoc);
  fields("newDescLoc", newDescLoc);
  fields("descExtLoc", descExtLoc);
  fields("upgradeParameterLoc", upgradeParameterLoc);
  fields("myPlayerUseSkillNotifLoc", myPlayerUseSkillNotifLoc);
  fields("enemyUseSkillNotifLoc", enemyUseSkillNotifLoc);
  fields("allyUseSkillNotifLoc", allyUseSkillNotifLoc);
  fields("visualZoneRef", visualZoneRef);
}

void SkillResourceConfig::Visit(Fields& fields) {
  fields("_resources", _resources);
  fields("levelLoc", levelLoc);
  fields("availabilityLoc", availabilityLoc);
  fields("nextLevelInfoLoc", nextLevelInfoLoc);
  fields("levelUnavailableLoc", levelUnavailableLoc);
  fields("tooltipUpgradeColor", tooltipUpgradeColor);
  fields("tooltipParamsColor", tooltipParamsColor);
}

void SkillResourceConfig::OnLoaded() {
  // The entries are bound by reference, so the changes reach the stored skills. The id isn't among
  // the visited fields; it comes from the key of the table.
  for (auto& [id, skill] : _resources) {
    skill.id = id;
    // Only the zone is given the battle scope here; the scopes of the two icons are left as they
    // are.
    skill.visualZoneRef.SetScope(AssetReferenceLifeTimeScope::Battle);
  }
  // The index is built last, when the skills already have their ids and scopes.
  _byHash.Build(_resources);
}

void BuffEffectResource::Visit(Fields& fields) {
  fields("_effectType", effectType);
  fields("_uiIcon", UIIcon);
  fields("_titleLocWithValue", TitleLocWithValue);
  fields("_titleLoc", TitleLoc);
}

void BuffEffectResourcesConfig::ShieldIcon::Visit(Fields& fields) {
  fields("_icon", Icon);
  fields("_color", Color);
}

void BuffEffectResourcesConfig::Visit(Fields& fields) {
  fields("_buffEntries", _buffEntries);
  fields("_positiveShieldIcon", PositiveShieldIcon);
  fields("_negativeShieldIcon", NegativeShieldIcon);
  fields("_endingAnimationStartSeconds", EndingAnimationStartSeconds);
}

void TriggersVisualConfig::Config::Visit(Fields& fields) {
  fields("TriggerType", TriggerType);
  fields("EffectType", EffectType);
  fields("Sprite", Sprite);
  fields("SpriteForFilter", SpriteForFilter);
  fields("NameTerm", NameTerm);
}

void TriggersVisualConfig::Visit(Fields& fields) {
  fields("_entries", _entries);
  fields("_anyForFilterSpriteRef", AnyForFilterSpriteRef);
}

void TriggersVisualConfig::OnLoaded() {
  for (const auto& entry : _entries) {
    // An entry is the first of its pair exactly when the search returns its own address. This
    // needs the loop to run by reference, as a copy would have another address and be reported
    // each time. If entries 0 and 2 share a pair, entry 2 finds entry 0 and is logged; it stays in
    // the list, but lookups don't return it.
    if (FindFirst(entry.TriggerType, entry.EffectType) == &entry) continue;
    const auto key = Format("{0}: {1}, {2}: {3}", "TriggerType", entry.TriggerType, "EffectType", entry.EffectType);
    LoggerOf<TriggersVisualConfig>().Error("Trigger [{0}] has already been added to [{1}]", key,
                                           "TriggersVisualConfig");
  }
}

TriggersVisualConfig::Config* TriggersVisualConfig::TryGetConfig(CardSkillTriggerType triggerType,
                                                                 EffectType effectType) {
  // The effect counts only for AlwaysWithTradeoff. For other triggers it is replaced by None, so
  // their entries must be stored with None to be found, whatever effect the caller passes.
  return FindFirst(triggerType,
                   triggerType == CardSkillTriggerType::AlwaysWithTradeoff ? effectType : EffectType::None);
}

TriggersVisualConfig::Config* TriggersVisualConfig::FindFirst(CardSkillTriggerType triggerType, EffectType effectType) {
  for (auto& entry : _entries)
    if (entry.TriggerType == triggerType && entry.EffectType == effectType) return &entry;
  return nullptr;
}

void DebuffEconomySettings::Visit(Fields& fields) {
  fields("minTeamPoints", minTeamPoints);
  fields("maxTeamPoints", maxTeamPoints);
  fields("color", color);
  fields("text", text);
  fields("localization", localization);
}

std::string DebuffEconomySettings::GetTeamPointsText() const {
  // An upper bound of 0 stands for an open range: 3 and 5 give "3-5", while 6 and 0 give "6+".
  return maxTeamPoints != 0 ? Format("{0}-{1}", minTeamPoints, maxTeamPoints) : Format("{0}+", minTeamPoints);
}

DebuffEconomySettings DebuffEconomyResourceConfig::GetSetting(int teamPoints) const {
  // Walks from the last band to the first, so the bands must be sorted by rising minTeamPoints.
  // With minimums 0, 3 and 6, 4 points pass over 6 and take the band of 3. The upper bound isn't
  // consulted.
  for (const auto& band : std::views::reverse(_resources))
    if (band.minTeamPoints <= teamPoints) return band;
  // Reached when the list is empty or the points lie below every minimum. The caller gets a
  // default setting, not an error.
  return {};
}

}  // namespace game
