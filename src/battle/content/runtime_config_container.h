// The container from which the setups of all battles are made: the common part, the modes, the bots and the maps.
#pragma once

#include <string>
#include <vector>

#include "battle/content/battle_mode_config.h"
#include "battle/content/bot_complexity_configuration_data.h"

namespace game::battle {

using AssetRefMap = lockstep::AssetRef<simulation::Map>;

// The name under which the client, the backend and other players know a map; empty for a reference that names none.
std::string SceneNameOf(const lockstep::AssetDatabase& assets, AssetRefMap map);

struct MapEntry {
  AssetRefMap AssetGuid;
  std::int32_t MaxPlayers = 0;
  std::int32_t MinPlayers = 0;

  std::string SceneName(const lockstep::AssetDatabase& assets) const { return SceneNameOf(assets, AssetGuid); }
  bool IsSuitable(std::int32_t players) const { return MinPlayers <= players && players <= MaxPlayers; }
  void Visit(Fields& fields);
};

// The fixed setup of a scripted battle.
struct SpecialSettings {
  AssetRefMap map;
  lockstep::AssetRef<simulation::InitialPlayerState> playerState;
  lockstep::AssetRef<simulation::CapturePointData> capturePointData;

  void ApplyTo(simulation::RuntimeConfig& config) const;
  void Visit(Fields& fields);
};

struct RuntimeConfigContainerAsset : lockstep::Asset {
  simulation::RuntimeConfig Config;  // every battle's setup begins as a copy of it
  BattleModeConfigContainer battleModeConfigContainer;
  BotComplexityConfigurationData botComplexityConfigurationData;
  std::vector<MapEntry> maps;
  SpecialSettings HardTutorial;
  SpecialSettings SoftTutorial;
  SpecialSettings Ftue5Tutorial;

  static const RuntimeConfigContainerAsset& Of(const lockstep::AssetDatabase& assets);
  void Visit(Fields& fields);
};

// Puts the battle on the map, with the mode's victory points, starting state and supply packages.
void ApplyPlayableMap(simulation::RuntimeConfig& config, const lockstep::AssetDatabase& assets, AssetRefMap map,
                      const BattleModeConfig& mode);

}  // namespace game::battle
