/*
 * Picks the settings for a battle mode and, within them, the resource point configuration for a
 * map. A caller asks the container for the mode's BattleModeConfig, then asks that for the
 * reference of its map. Both searches run from the back, so later entries override earlier ones.
 */
#include "battle/content/battle_mode_config.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "platform/core/fields.h"

namespace game::battle {

lockstep::AssetRef<simulation::ResourcePackagePointsManagerConfig>
BattleModeConfig::GetResourcePackagePointsManagerConfigRef(std::string_view mapName) const {
  const auto& entries = ResourcePackagePointBalanceConfigs;
  // With entries for maps A, B and A, a search for A returns the third one's reference.
  for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry)
    if (entry->mapName == mapName) return entry->configRef;
  return {};
}

const BattleModeConfig* BattleModeConfigContainer::GetConfig(BattleMode mode, IFeatureFlags* featureFlags) const {
  // The flag is checked before the entries. Once it is active they are not consulted, so a missing
  // experiment config gives null and not the usual ranked settings. A null featureFlags counts as
  // the flag being off.
  if (mode == BattleMode::RankedMatches && featureFlags && featureFlags->IsActive(FeatureNames::newRankedRules))
    return _rankedExperimentConfig ? &*_rankedExperimentConfig : nullptr;
  // The result points into _entries, so it must not be kept beyond the container or a change to
  // that vector.
  for (auto entry = _entries.rbegin(); entry != _entries.rend(); ++entry)
    if (std::ranges::count(entry->modes, mode) > 0) return &entry->config;
  return nullptr;
}

void BattleModeConfig::ResourcePackagePointBalanceConfigEntry::Visit(Fields& fields) {
  fields("_mapName", mapName);
  fields("_configRef", configRef);
}

void BattleModeConfig::Visit(Fields& fields) {
  fields("_resourcePackagePointBalanceConfigs", ResourcePackagePointBalanceConfigs);
  fields("_constructionDataContainer", ConstructionDataContainer);
  fields("_victoryPointDataRef", VictoryPointDataRef);
  fields("_battlePointsDataRef", BattlePointsDataRef);
  fields("_tierDataContainer", TierDataContainer);
  fields("_initialPlayerStateRef", InitialPlayerStateRef);
  fields("_battleConnectionWaitingPeriod", BattleConnectionWaitingPeriod);
  fields("_battleConnectionMaxWaitingSeconds", BattleConnectionMaxWaitingSeconds);
}

void BattleModeConfigContainer::Entry::Visit(Fields& fields) {
  fields("_modes", modes);
  fields("_config", config);
}

void BattleModeConfigContainer::Visit(Fields& fields) {
  fields("_entries", _entries);
  fields("_rankedExperimentConfig", _rankedExperimentConfig);
}

}  // namespace game::battle
