// Looks of maps in the menus, from where each player sees them in battle, and how events dress them and the lobby.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "framework/assets/asset_references.h"
#include "protomodel/cards/common.proto.h"
#include "services/scenes/map_visuals.h"
#include "ui/visual/look_table.h"

namespace game {

namespace lockstep {
class Session;
}

// The value is an angle in degrees.
enum class MinimapRotation : std::int32_t { rot_minus90 = -90, rot_0 = 0, rot_90 = 90, rot_180 = 180 };
std::span<const Enumerator> EnumeratorsOf(MinimapRotation);

// The scale that mirrors the minimap so that the player's own side is below.
Vector2 ToScale(MinimapRotation rotation);
float ToNormalizedFrustumAngle(MinimapRotation rotation, float value);
inline float ToAngle(MinimapRotation rotation) { return static_cast<float>(rotation); }

// The pose in which the battle's camera starts.
struct CameraViewData {
  Vector3 Position;
  Quaternion Rotation{0, 0, 0, 0};
  void Visit(Fields& fields);
};

// The viewpoint of one seat. All zeros stand for none.
struct MapViewData {
  game::CameraViewData CameraViewData;
  game::MinimapRotation MinimapRotation{};
  int CakePlayerIndex = 0;  // The player's place on the map's model in the hub.
  void Visit(Fields& fields);
};

class MapResource {
 public:
  AssetReferenceGameObjectAdapter CakeMapPref;  // The map's model in the hub.
  AssetReferenceGameObjectAdapter MapSelectionPreviewRef;
  AssetReferenceSpriteAdapter MinimapSprite;
  AssetReferenceAtlasedSpriteAdapter ItemSpriteWide;
  AssetReferenceAtlasedSpriteAdapter ItemSpriteDefault;
  AssetReferenceSpriteAdapter MapLoaderFullScreenStaticArtForOptimization;
  protomodel::cards::Rarity ItemRarity{};
  std::string nameLocKey;
  std::string descriptionLocKey;

  // Raises a KeyNotFoundException for a seat without a viewpoint.
  const MapViewData& GetMapViewSettings(int playerCount, std::uint8_t teamIdx, int playerSpotIdx) const;

  void Visit(Fields& fields);

 private:
  struct MapViewSettingsEntry {
    int playerCount = 0;
    std::uint8_t teamIndex = 0;
    int playerSpawnIndex = 0;
    MapViewData mapViewData;
    void Visit(Fields& fields);
  };

  std::vector<MapViewSettingsEntry> _mapViewSettingsEntries;
};

class MapResourcesConfig {
 public:
  // An event's map, "desert_winter", looks like the map that it is made of. These two log an error and return null when
  // neither has a look.
  MapResource* GetResource(const std::string& mapId);
  MapResource* GetMapResourceForMapEvent(const std::string& mapId);
  MapResource* TryGetResource(const std::string& id) { return FindLook(_resources, id); }

  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  LooksById<MapResource> _resources;
};

// Finds the viewpoint of a running battle's local player. It is empty until the player has a seat.
class MapViewDataResolver {
 public:
  static MapViewData GetMapViewData(const lockstep::Session& game);
  static MinimapRotation GetMinimapRotation(const lockstep::Session& game) {
    return GetMapViewData(game).MinimapRotation;
  }
  static CameraViewData GetCameraViewData(const lockstep::Session& game) { return GetMapViewData(game).CameraViewData; }
  static int GetCakePlayerIndex(const std::string& mapName, int playerCount, std::uint8_t teamIdx);
};

// Named sets of skins for the maps' scenes, and a default skin for each scene.
class MapsVisualConfig {
 public:
  std::shared_ptr<IMapVisualConfig> TryGetVisualConfig(const std::string& id) const;
  const SceneVisualConfig* TryGetDefaultMapVisualConfig(const std::string& mainSceneName) const;

  void Visit(Fields& fields);
  void OnLoaded();  // Of two records with one key the later counts, and the repetition is logged.

 private:
  class VisualConfig;

  struct SceneObjectVisualConfig {
    std::string id;
    AssetReferenceGameObjectAdapter templateRef;
    void Visit(Fields& fields);
  };

  struct MapsVisualConfigContainer {
    std::string id;
    std::vector<SceneVisualConfig> sceneVisualConfigs;
    std::vector<SceneObjectVisualConfig> sceneObjectsVisualConfigs;
    void Visit(Fields& fields);
  };

  std::vector<SceneVisualConfig> _defaultMapSkins;
  std::vector<MapsVisualConfigContainer> _resources;
  LooksById<std::shared_ptr<IMapVisualConfig>> _config;
  LooksById<SceneVisualConfig> _defaultMapScenes;
};

// Which scene the lobby shows for a look id.
class LobbyVisualConfig {
 public:
  struct LobbyMap {
    std::string id;
    std::string eventSceneName;
    void Visit(Fields& fields);
  };

  LooksById<LobbyMap> config;

  void Visit(Fields& fields) { fields("_resources", _resources); }
  void OnLoaded();

 private:
  std::vector<LobbyMap> _resources;
};

}  // namespace game
