/*
 * Keeps two map ids per kind of battle in the device's preferences: the one picked and the one
 * that takes priority. KeysOf turns a battle mode into the names of both preferences, and
 * KeyOfPlayer turns such a name into the key that is read or written. Modes that share a name
 * share the value, so a write for one is seen by the others.
 */
#include "meta/rules/map_selection.h"

#include "platform/logging/console.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/config/config.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/requests/requests.proto.h"

namespace game {
namespace {

using protomodel::requests::BattleMode;

// The keys of the preferences. They are null for a mode that has none.
struct Keys {
  const char* selected = nullptr;
  const char* priority = nullptr;
};

// AiMode1X1 has its own selected map but shares the priority map with PvpMode1X1, so setting or
// clearing that for one does it for both.
Keys KeysOf(BattleMode battleMode) {
  switch (battleMode) {
    case BattleMode::AiMode1X1: return {"SelectedMapAiMode", "priorityMap"};
    case BattleMode::PvpMode1X1:
    case BattleMode::CustomPvpMode1X1: return {"SelectedMap", "priorityMap"};
    case BattleMode::PvpMode2X2:
    case BattleMode::CustomPvpMode2X2: return {"SelectedMap2x2", "priorityMap2X2"};
    default: return {};
  }
}

}  // namespace

std::string MapSelectionExt::GetSelectedMapId(BattleMode battleMode) {
  const auto* const key = KeysOf(battleMode).selected;
  return key ? PlayerPrefs::GetString(KeyOfPlayer(key)) : "";
}

// A mode without a key is skipped silently here, whereas the priority map's setters log it.
void MapSelectionExt::SetSelectedMapId(std::string_view id, BattleMode battleMode) {
  if (const auto* const key = KeysOf(battleMode).selected) PlayerPrefs::SetString(KeyOfPlayer(key), std::string(id));
}

std::string MapSelectionExt::GetMapIdBySceneNameAndBattleMode(std::string_view sceneName, BattleMode battleMode,
                                                              const Config& config) {
  // The first match in the map's order wins if several maps share scene and mode.
  for (const auto& [key, map] : config.maps)
    if (map->battleMode == battleMode && map->sceneName == sceneName) return map->id;
  return {};
}

void PriorityMapHelper::SetPriorityMap(const protomodel::maps::MapConfig& map) {
  if (const auto* const key = KeysOf(map.battleMode).priority)
    PlayerPrefs::SetString(KeyOfPlayer(key), map.id);
  else
    Console::Error("Unable to set {0} as priority map with battle mode {1}", map.id, map.battleMode);
}

void PriorityMapHelper::ClearPriorityMap(BattleMode battleMode) {
  if (const auto* const key = KeysOf(battleMode).priority)
    PlayerPrefs::SetString(KeyOfPlayer(key), "");
  else
    Console::Error("Unable to clear priority scene for battle mode {0}", battleMode);
}

// Custom modes have a priority key in KeysOf, yet get no map here: they share the key with the
// matchmade mode of their size, whose map mustn't be forced on them.
std::string PriorityMapHelper::GetPriorityMap(BattleMode battleMode) {
  switch (battleMode) {
    case BattleMode::AiMode1X1:
    case BattleMode::PvpMode1X1:
    // KeysOf must name a priority key for these three modes, since it is used without a check for
    // null.
    case BattleMode::PvpMode2X2: return PlayerPrefs::GetString(KeyOfPlayer(KeysOf(battleMode).priority));
    case BattleMode::CommunityTournaments:
    case BattleMode::RankedMatches:
    case BattleMode::WhatIf:
    case BattleMode::CustomPvpMode1X1:
    case BattleMode::CustomPvpMode2X2: return {};
    default: Console::Error("Unable to get priority scene for battle mode {0}", battleMode); return {};
  }
}

}  // namespace game
