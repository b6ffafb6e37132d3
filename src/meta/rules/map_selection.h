// The maps that the device remembers for the player's next battles.
#pragma once

#include <string>
#include <string_view>

#include "meta/rules/messages.h"

namespace protomodel::maps {
struct MapConfig;
}

namespace game {

// The map that the player has picked. Matchmade and custom battles of one size share it; contests have none. The
// stored id isn't checked against the configuration. An empty id stands for no map.
class MapSelectionExt {
 public:
  static std::string GetSelectedMapId(protomodel::requests::BattleMode battleMode);
  static void SetSelectedMapId(std::string_view id, protomodel::requests::BattleMode battleMode);
  static std::string GetMapIdBySceneNameAndBattleMode(std::string_view sceneName,
                                                      protomodel::requests::BattleMode battleMode,
                                                      const Config& config);
};

// A map that was just won, on which the next battle of its size is played, unless that is a custom one or a contest.
class PriorityMapHelper {
 public:
  static void SetPriorityMap(const protomodel::maps::MapConfig& map);
  static void ClearPriorityMap(protomodel::requests::BattleMode battleMode);
  static std::string GetPriorityMap(protomodel::requests::BattleMode battleMode);
};

}  // namespace game
