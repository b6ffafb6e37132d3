// Decides on which map a battle is fought.
#pragma once

#include <string>
#include <vector>

#include "battle/content/runtime_config_container.h"

namespace game::launch {

struct MapChoice {
  std::string sceneName;
  battle::AssetRefMap map;
};

struct RuntimeConfigMapUtils {
  // The map that the player has selected, else the one that he has just won, else any of his maps. Where none of these
  // has room for the mode's players, any map that has. Raises an error where there is no such map.
  static MapChoice GetAvailablePlayableMap(const battle::RuntimeConfigContainerAsset& container,
                                           battle::BattleMode mode);
  // The same among the maps of the mode's contest, which must be ready to play.
  static MapChoice GetContestMatchMap(const battle::RuntimeConfigContainerAsset& container, battle::BattleMode mode);
  static std::vector<battle::MapEntry> GetAvailableMapsForMaxPlayerCount(
      const battle::RuntimeConfigContainerAsset& container, int players);

  // Both take no mode and community tournaments for PvpMode1X1.
  static battle::BattleMode GetBattleMode(protomodel::requests::BattleMode mode);
  static protomodel::requests::BattleMode GetBattleMode(battle::BattleMode mode);

  // The map that the player has selected, as screens show it: empty when a random one comes in its place.
  static std::string GetSelectedMapId(protomodel::requests::BattleMode mode);
  static std::string GetMapNameTranslation(const std::string& mapId);  // the empty id stands for a random map
  static std::string RandomMapNameLocalization();
};

}  // namespace game::launch
