/*
 * Copies the settings of a map into a RuntimeConfig, either from a battle mode or from a set of
 * special settings. Both ways overwrite only the fields they name, so the caller's config must
 * already hold the rest.
 */
#include "battle/content/runtime_config_container.h"

#include "battle/content/battle_content.h"
#include "platform/core/fields.h"
#include "simulation/model/map.h"

namespace game::battle {

std::string SceneNameOf(const lockstep::AssetDatabase& assets, AssetRefMap map) {
  // A map that the database doesn't have yields an empty name and no error.
  const auto* const asset = assets.Find(map);
  return asset ? asset->scene : "";
}

void ApplyPlayableMap(simulation::RuntimeConfig& config, const lockstep::AssetDatabase& assets, AssetRefMap map,
                      const BattleModeConfig& mode) {
  config.Map = map;
  config.victoryPointData = mode.VictoryPointDataRef;
  config.initialPlayerStateRef = mode.InitialPlayerStateRef;
  // The mode chooses this configuration by the scene's name, not by the map's reference.
  config.resourcePackagePointsManagerConfigRef =
      mode.GetResourcePackagePointsManagerConfigRef(SceneNameOf(assets, map));
}

// Sets no victory points or resource packages, so those of the given config stay in force.
void SpecialSettings::ApplyTo(simulation::RuntimeConfig& config) const {
  config.Map = map;
  config.initialPlayerStateRef = playerState;
  config.capturePointDataRef = capturePointData;
}

const RuntimeConfigContainerAsset& RuntimeConfigContainerAsset::Of(const lockstep::AssetDatabase& assets) {
  return FindSettings<RuntimeConfigContainerAsset>(assets, "RuntimeConfigContainerAsset");
}

void MapEntry::Visit(Fields& fields) {
  // The names in the data differ from those of the members here, so renaming a member must leave
  // these texts alone.
  fields("_asset", AssetGuid);
  fields("_maxPlayers", MaxPlayers);
  fields("_minPlayers", MinPlayers);
}

void SpecialSettings::Visit(Fields& fields) {
  fields("map", map);
  fields("playerState", playerState);
  fields("capturePointData", capturePointData);
}

void RuntimeConfigContainerAsset::Visit(Fields& fields) {
  fields("Config", Config);
  fields("battleModeConfigContainer", battleModeConfigContainer);
  fields("botComplexityConfigurationData", botComplexityConfigurationData);
  fields("maps", maps);
  fields("HardTutorial", HardTutorial);
  fields("SoftTutorial", SoftTutorial);
  fields("Ftue5Tutorial", Ftue5Tutorial);
}

}  // namespace game::battle
