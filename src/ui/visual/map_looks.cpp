/*
 * Answers what a map looks like, from where a player sees it, and which skins its scenes wear. The
 * Visit methods bring the records in by pairing each field with its key in the data. OnLoaded then
 * copies the lists of skins and lobbies into tables keyed by id or scene name, so lookups in those
 * tables find nothing until it has run. The viewpoint needs no such step: the resolver goes from
 * the session's frame to the scene's name, from there to the map's look, and on to the seat's
 * record. A seat that a known map lacks raises an exception, while an unknown map gives zeros.
 */
#include "ui/visual/map_looks.h"

#include "framework/logging/log_manager.h"
#include "platform/lockstep/session.h"
#include "platform/logging/console.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/model/map.h"
#include "simulation/model/runtime_config.h"
#include "ui/visual/visual_config.h"

namespace game {

// The numbers repeat the enum's values, so a rotation added to the enum needs an entry here and a
// case in both switches below. The table is static, which keeps the returned span valid after the
// call.
std::span<const Enumerator> EnumeratorsOf(MinimapRotation) {
  static constexpr Enumerator kAll[] = {{-90, "rot_minus90"}, {0, "rot_0"}, {90, "rot_90"}, {180, "rot_180"}};
  return kAll;
}

// Only signs change, so sizes stay as they are: the point (3, 2) goes to (3, -2) for rot_90 and to
// (-3, -2) for rot_180.
Vector2 ToScale(MinimapRotation rotation) {
  switch (rotation) {
    case MinimapRotation::rot_0: return {1, 1};
    case MinimapRotation::rot_90: return {1, -1};
    case MinimapRotation::rot_180: return {-1, -1};
    case MinimapRotation::rot_minus90: return {-1, 1};
  }
  // Reached only by a number that is no enumerator, such as 45 cast to the type.
  throw ArgumentOutOfRangeException("rotation");
}

// A half turn flips the sign and a quarter turn halves the value, with rot_90 flipping it too. A
// value of 40 gives 40 for rot_0, -20 for rot_90, -40 for rot_180 and 20 for rot_minus90.
float ToNormalizedFrustumAngle(MinimapRotation rotation, float value) {
  switch (rotation) {
    case MinimapRotation::rot_0: return value;
    case MinimapRotation::rot_90: return value * -0.5f;
    case MinimapRotation::rot_180: return -value;
    case MinimapRotation::rot_minus90: return value * 0.5f;
  }
  throw ArgumentOutOfRangeException("rotation");
}

void CameraViewData::Visit(Fields& fields) {
  fields("_position", Position);
  fields("_rotation", Rotation);
}

void MapViewData::Visit(Fields& fields) {
  fields("_cameraViewData", CameraViewData);
  fields("_minimapRotation", MinimapRotation);
  fields("_cakePlayerIndex", CakePlayerIndex);
}

void MapResource::MapViewSettingsEntry::Visit(Fields& fields) {
  fields("_playerCount", playerCount);
  fields("_teamIndex", teamIndex);
  fields("_playerSpawnIndex", playerSpawnIndex);
  fields("_mapViewData", mapViewData);
}

// The keys follow no single pattern, and several differ from their members' names. A member can be
// renamed freely, but its string has to stay as the data spells it.
void MapResource::Visit(Fields& fields) {
  fields("cakeMapPref", CakeMapPref);
  fields("minimapSpriteRef", MinimapSprite);
  fields("_mapItemSpriteWide", ItemSpriteWide);
  fields("_mapItemSpriteDefault", ItemSpriteDefault);
  fields("_mapLoaderFullScreenStaticArtForOptimization", MapLoaderFullScreenStaticArtForOptimization);
  fields("_mapSelectionPreviewRef", MapSelectionPreviewRef);
  fields("_itemRarity", ItemRarity);
  fields("nameLocKey", nameLocKey);
  fields("descriptionLocKey", descriptionLocKey);
  fields("_mapViewSettingsEntries", _mapViewSettingsEntries);
}

// Walks the list from its end, so the later of two records for one seat counts, as in FindLook.
// The result refers into the list and is valid only while the list is unchanged.
const MapViewData& MapResource::GetMapViewSettings(int playerCount, std::uint8_t teamIdx, int playerSpotIdx) const {
  for (const auto& seat : std::views::reverse(_mapViewSettingsEntries))
    if (seat.playerCount == playerCount && seat.teamIndex == teamIdx && seat.playerSpawnIndex == playerSpotIdx)
      return seat.mapViewData;
  // The team is widened to int because a std::uint8_t may be printed as a character.
  throw KeyNotFoundException(Format("The map has no viewpoint for place {0} of team {1} among {2} players.",
                                    playerSpotIdx, int{teamIdx}, playerCount));
}

// A look of the map's own comes first. Only without one does the id's beginning decide.
MapResource* MapResourcesConfig::GetResource(const std::string& mapId) {
  auto* const look = TryGetResource(mapId);
  return look ? look : GetMapResourceForMapEvent(mapId);
}

// Cuts the id at its first underscore, so "desert_winter" and "desert_winter_2" both lead to
// "desert". The whole id is not tried here, as GetResource has already done that.
MapResource* MapResourcesConfig::GetMapResourceForMapEvent(const std::string& mapId) {
  if (const auto end = mapId.find('_'); end != std::string::npos)
    if (auto* const look = TryGetResource(mapId.substr(0, end))) return look;
  Console::Error(mapId.empty() ? "mapId is null or empty." : "No MapResource for id {0}", mapId);
  return nullptr;
}

// Looks from the seat of the first local player. The viewpoint is returned as a copy, so callers
// hold nothing that points into the configuration.
MapViewData MapViewDataResolver::GetMapViewData(const lockstep::Session& game) {
  const auto player = game.LocalPlayers().at(0);
  const auto& frame = game.VerifiedFrame();
  const auto& scene = frame.Find(frame.Setup<simulation::RuntimeConfig>().Map)->scene;
  const auto* const look = VisualConfigProvider::MapResourcesConfig().GetResource(scene);
  const auto* const spot = frame.Get<simulation::TeamPlayerSpawnSpot>(simulation::TryGetPlayerAvatarRef(frame, player));
  // Without a look or a spawn spot the result is all zeros. This has to come before the next line,
  // which uses both pointers.
  if (!look || !spot) return {};
  return look->GetMapViewSettings(frame.PlayerCount(), simulation::GetPlayerTeamIdx(frame, player), spot->index);
}

// Asks for spawn spot 0 whatever the player's own spot is, so all players of a team get the same
// index. A known map still needs a record for that spot, or the search raises an exception.
int MapViewDataResolver::GetCakePlayerIndex(const std::string& mapName, int playerCount, std::uint8_t teamIdx) {
  const auto* const look = VisualConfigProvider::MapResourcesConfig().GetResource(mapName);
  return look ? look->GetMapViewSettings(playerCount, teamIdx, 0).CakePlayerIndex : 0;
}

// One named set of skins, indexed once by the constructor and unchanged afterwards. It keeps its
// own copies of the records.
class MapsVisualConfig::VisualConfig final : public Implements<IMapVisualConfig> {
 public:
  explicit VisualConfig(const MapsVisualConfigContainer& set) {
    // insert_or_assign gives false when the name was already there, and by then the later record
    // has replaced the earlier one.
    for (const auto& scene : set.sceneVisualConfigs)
      if (!_scenesByName.insert_or_assign(scene.mainSceneName, scene).second)
        Console::Error("[VisualConfig::FillScenes] {0} already contains config for scene {1}", set.id,
                       scene.mainSceneName);
    for (auto object : set.sceneObjectsVisualConfigs) {
      // A reference with global scope is narrowed to the battle's, and other scopes stay as they
      // are. The loop takes each object by value because the set is const, and the change must
      // precede the copy into the table.
      if (object.templateRef.Scope() == AssetReferenceLifeTimeScope::Global)
        object.templateRef.SetScope(AssetReferenceLifeTimeScope::Battle);
      if (!_sceneObjectsById.insert_or_assign(object.id, object.templateRef).second)
        Console::Error("[VisualConfig::FillScenes] {0} already contains config for scene object {1}", set.id,
                       object.id);
    }
  }

  // The pointer leads into this object's table, so the caller has to keep the set alive while
  // using it.
  const SceneVisualConfig* TryGetSceneVisualConfig(const std::string& mainSceneName) const override {
    const auto found = _scenesByName.find(mainSceneName);
    return found == _scenesByName.end() ? nullptr : &found->second;
  }

  // Hands out a copy, which stays usable after the set is gone.
  std::optional<AssetReferenceGameObjectAdapter> FindSceneObject(const std::string& id) const override {
    const auto found = _sceneObjectsById.find(id);
    return found == _sceneObjectsById.end() ? std::nullopt : std::optional(found->second);
  }

 private:
  LooksById<SceneVisualConfig> _scenesByName;
  LooksById<AssetReferenceGameObjectAdapter> _sceneObjectsById;
};

void MapsVisualConfig::SceneObjectVisualConfig::Visit(Fields& fields) {
  fields("id", id);
  fields("templateRef", templateRef);
}

void MapsVisualConfig::MapsVisualConfigContainer::Visit(Fields& fields) {
  fields("id", id);
  fields("sceneVisualConfigs", sceneVisualConfigs);
  fields("sceneObjectsVisualConfigs", sceneObjectsVisualConfigs);
}

void MapsVisualConfig::Visit(Fields& fields) {
  fields("_defaultMapSkins", _defaultMapSkins);
  fields("_resources", _resources);
}

// A repeated set replaces the earlier one whole: scenes that only the first of them had are lost,
// not merged. The tables are not cleared first, so a second call would report every record as
// repeated.
void MapsVisualConfig::OnLoaded() {
  for (const auto& set : _resources)
    if (!_config.insert_or_assign(set.id, New<VisualConfig>(set)).second)
      Console::Error("[MapsVisualConfig::AfterLoad] config for {0} is already exist", set.id);
  for (const auto& skin : _defaultMapSkins)
    if (!_defaultMapScenes.insert_or_assign(skin.mainSceneName, skin).second)
      Console::Error("[MapsVisualConfig::AfterLoad] config for default skin scene of main scene {0} is already exist",
                     skin.mainSceneName);
}

// The caller shares ownership, so a set in use outlives its replacement in the table.
std::shared_ptr<IMapVisualConfig> MapsVisualConfig::TryGetVisualConfig(const std::string& id) const {
  const auto found = _config.find(id);
  return found == _config.end() ? nullptr : found->second;
}

const SceneVisualConfig* MapsVisualConfig::TryGetDefaultMapVisualConfig(const std::string& mainSceneName) const {
  const auto found = _defaultMapScenes.find(mainSceneName);
  return found == _defaultMapScenes.end() ? nullptr : &found->second;
}

void LobbyVisualConfig::LobbyMap::Visit(Fields& fields) {
  fields("id", id);
  fields("eventSceneName", eventSceneName);
}

// Has to follow Visit, which fills only the list, while users read the public table.
void LobbyVisualConfig::OnLoaded() {
  for (const auto& lobby : _resources)
    if (!config.insert_or_assign(lobby.id, lobby).second)
      LoggerOf<LobbyVisualConfig>().Error("[LobbyVisualConfig::AfterLoad] config for {0} is already exist", lobby.id);
}

}  // namespace game
