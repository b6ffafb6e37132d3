/*
 * Finds a map in two stages. Ids from the player's inventory or from a contest first become map
 * configurations, and these are then matched by scene name with the entries of the battle content,
 * which supply the asset. The final draw is random, so a preferred map is simply a list of one.
 * The conversions between the two mode enums serve this search as well as the screens. Choosing a
 * map for play can clear the priority map, while the queries for screens leave it alone.
 */
#include "battle/launch/runtime_config_map_utils.h"

#include <algorithm>

#include "battle/content/engine_db.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/map_selection.h"
#include "meta/server/meta_server.h"
#include "platform/core/random.h"
#include "platform/localisation/localisation.h"
#include "protomodel/events/contest_match_provider.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/visual/visual_config.h"

namespace game::launch {
namespace {

using battle::BattleMode;
using battle::BattleModeExtension;
using battle::EngineDB;
using protomodel::maps::MapConfig;
using MapConfigs = std::vector<std::shared_ptr<const MapConfig>>;

const LoggerOf<RuntimeConfigMapUtils> s_log;

// An id without a configuration is logged and skipped, so the result can be shorter than the input
// or empty. ResolveRandomMap copes with an empty list.
MapConfigs FindMaps(const std::vector<protomodel::String>& ids) {
  MapConfigs maps;
  for (const auto& id : ids)
    if (auto map = MetaServer::Config()->maps.Get(id).Hold())
      maps.push_back(std::move(map));
    else
      s_log.Error("The configuration has no map {0}", id);
  return maps;
}

// Training and custom matches are fought on the maps of matchmade battles.
bool Serves(const MapConfig& map, BattleMode mode) {
  // The map's own mode is normalised first, so a map with no mode counts as a PvpMode1X1 map. Such
  // a map also serves AiMode1X1 and CustomMatch1X1, while a PvpMode2X2 map serves CustomMatch2X2
  // but not AiMode1X1.
  const auto own = RuntimeConfigMapUtils::GetBattleMode(map.battleMode);
  if (own == BattleMode::PvpMode1X1 && (mode == BattleMode::AiMode1X1 || mode == BattleMode::CustomMatch1X1))
    return true;
  return own == mode || (own == BattleMode::PvpMode2X2 && mode == BattleMode::CustomMatch2X2);
}

// Those of the player on which such battles are fought. A release may have taken some of his away.
MapConfigs FindOwnedMaps(BattleMode mode) {
  MapConfigs maps;
  for (const auto& id : MetaServer::Profile()->inventory.OrEmpty().maps)
    if (auto map = MetaServer::Config()->maps.Get(id).Hold(); map && Serves(*map, mode)) maps.push_back(std::move(map));
  return maps;
}

// Null when the id isn't in the list. This is how a selected map drops out once the player no
// longer owns it or when it doesn't serve the mode.
std::shared_ptr<const MapConfig> Find(const MapConfigs& maps, const std::string& id) {
  const auto found = std::ranges::find_if(maps, [&id](const auto& map) { return map->id == id; });
  return found == maps.end() ? nullptr : *found;
}

MapConfigs ResolvePlayerMaps(BattleMode mode) {
  const auto owned = FindOwnedMaps(mode);
  const auto protocolMode = RuntimeConfigMapUtils::GetBattleMode(mode);
  const auto selected = Find(owned, MapSelectionExt::GetSelectedMapId(protocolMode));
  // Looked up before it is cleared below. A priority map that isn't among the owned ones for this
  // mode stays set.
  const auto priority = Find(owned, PriorityMapHelper::GetPriorityMap(protocolMode));
  // The player has chosen another one, or plays it now.
  if (priority) PriorityMapHelper::ClearPriorityMap(protocolMode);
  // The selected map wins over the priority one, yet the latter has been used up either way.
  if (selected || priority) return {selected ? selected : priority};
  return owned;
}

MapChoice ResolveRandomMap(const MapConfigs& owned, const battle::RuntimeConfigContainerAsset& container,
                           BattleMode mode) {
  const auto& assets = EngineDB::Assets();
  const auto candidates =
      RuntimeConfigMapUtils::GetAvailableMapsForMaxPlayerCount(container, BattleModeExtension::GetMaxPlayers(mode));
  // A copy, because the unfiltered candidates are still needed as the fallback. With candidates A,
  // B and C, owned maps B and D leave B; owned map D alone leaves nothing, and the draw is made
  // from A, B and C.
  auto filtered = candidates;
  std::erase_if(filtered, [&](const battle::MapEntry& entry) {
    return std::ranges::none_of(owned, [&](const auto& map) { return map->sceneName == entry.SceneName(assets); });
  });
  const auto& entry = GetRandom(filtered.empty() ? candidates : filtered);
  return {entry.SceneName(assets), entry.AssetGuid};
}

}  // namespace

MapChoice RuntimeConfigMapUtils::GetAvailablePlayableMap(const battle::RuntimeConfigContainerAsset& container,
                                                         BattleMode mode) {
  // Call it once per battle: the draw is random and the priority map may be gone afterwards, so a
  // second call can give another map.
  return ResolveRandomMap(ResolvePlayerMaps(mode), container, mode);
}

MapChoice RuntimeConfigMapUtils::GetContestMatchMap(const battle::RuntimeConfigContainerAsset& container,
                                                    BattleMode mode) {
  const auto contest = GlobalServices::Get<protomodel::events::IContestMatchProvider>()->TryFindReadyToPlayContest(
      BattleModeExtension::ToContestMode(mode));
  if (!contest) throw InvalidOperationException(Format("No contest of the mode {0} is ready to play.", mode));
  // Unlike the player's maps, those of a contest aren't filtered by mode here; just the room for
  // its players counts.
  return ResolveRandomMap(FindMaps(contest->maps), container, mode);
}

std::vector<battle::MapEntry> RuntimeConfigMapUtils::GetAvailableMapsForMaxPlayerCount(
    const battle::RuntimeConfigContainerAsset& container, int players) {
  auto maps = container.maps;
  std::erase_if(maps, [players](const battle::MapEntry& entry) { return !entry.IsSuitable(players); });
  return maps;
}

BattleMode RuntimeConfigMapUtils::GetBattleMode(protomodel::requests::BattleMode mode) {
  using enum protomodel::requests::BattleMode;
  // The cast carries the number over unchanged, so both enums must agree on the values in this
  // range. A new mode beyond CustomPvpMode2X2 would turn into PvpMode1X1 until the bound is moved.
  const bool isKnown = mode > None && mode <= CustomPvpMode2X2 && mode != CommunityTournaments;
  return isKnown ? static_cast<BattleMode>(mode) : BattleMode::PvpMode1X1;
}

protomodel::requests::BattleMode RuntimeConfigMapUtils::GetBattleMode(BattleMode mode) {
  // Goes to the protocol enum and back so that the fallback to PvpMode1X1 applies in this
  // direction too.
  return BattleModeExtension::ToProtocol(GetBattleMode(BattleModeExtension::ToProtocol(mode)));
}

std::string RuntimeConfigMapUtils::GetSelectedMapId(protomodel::requests::BattleMode mode) {
  const auto id = MapSelectionExt::GetSelectedMapId(mode);
  // Applies the same test of ownership and mode as ResolvePlayerMaps, so a screen doesn't name a
  // selected map that the choice would pass over.
  return Find(FindOwnedMaps(GetBattleMode(mode)), id) ? id : "";
}

std::string RuntimeConfigMapUtils::GetMapNameTranslation(const std::string& mapId) {
  if (mapId.empty()) return RandomMapNameLocalization();
  const auto* const look = VisualConfigProvider::MapResourcesConfig().GetResource(mapId);
  return look ? Translate(look->nameLocKey) : mapId;  // A newer client may have chosen a map that this one lacks.
}

std::string RuntimeConfigMapUtils::RandomMapNameLocalization() { return Translate("Maps/RANDOM_MAP_NAME"); }

}  // namespace game::launch
