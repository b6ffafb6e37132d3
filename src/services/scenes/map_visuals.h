// The looks of a scene: an event may dress a map differently, and weak devices get fewer props.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "framework/assets/asset_references.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/app/preset_tier.h"

namespace game {

// The skin of one map's scene.
struct SceneVisualConfig {
  std::string mainSceneName;
  std::string skinSceneName;       // The scene that is loaded over it; empty for none.
  bool isActiveSkinScene = false;  // Whether that scene becomes the active one.
  AssetReferenceGameObjectAdapter battleCameraVFXTemplateRef;
  void Visit(Fields& fields);
};

// One look of the maps.
class IMapVisualConfig : public virtual Object {
 public:
  // Returns null when the look doesn't dress that scene.
  virtual const SceneVisualConfig* TryGetSceneVisualConfig(const std::string& mainSceneName) const = 0;
  // The template that replaces the map's own at the places of that id; nullopt when the look has none.
  virtual std::optional<AssetReferenceGameObjectAdapter> FindSceneObject(const std::string& id) const = 0;
};

struct MapVisualHelper {
  // The scene that gives the current map its look: the skin that is loaded over it, or its own. Empty outside battles.
  static std::string loadedVisualSceneName;

  // The looks by their ids; null for an unknown one.
  using FindVisual = std::function<std::shared_ptr<IMapVisualConfig>(const std::string& mapsVisual)>;
  using FindDefaultSkin = std::function<const SceneVisualConfig*(const std::string& mainSceneName)>;
  static void Initialize(protomodel::player::GetProfile getProfile, protomodel::config::GetConfig getConfig,
                         FindVisual findVisual, FindDefaultSkin findDefaultSkin = {});

  // The look that applies now: of the first active event that has one, or else of the configuration. Null before the
  // first login.
  static std::shared_ptr<IMapVisualConfig> TryGetVisualConfig();
  // The skin that a scene has while no look applies, or null.
  static const SceneVisualConfig* TryGetDefaultSceneVisualConfig(const std::string& mainSceneName);
};

// A place in a scene where the current look, or else the scene itself, puts an object.
class SceneObjectSpawner final : public Component {
 public:
  Ref<GameObject> spawnedGO;  // null until it is loaded
  void Visit(Fields& fields) override;

 protected:
  void Validate() override;
  void OnWake() override { TrySpawnPrefab().Forget(); }

 private:
  Task<> TrySpawnPrefab();

  std::string _id;
  AssetReferenceGameObjectAdapter _defaultPrefab;
};

// Puts props into a scene that only devices of one tier show.
class SceneGraphicTierPropsLoader final : public Component {
 public:
  struct Data {
    PresetTier Tier = PresetTier::Low;
    AssetReferenceGameObjectAdapter Asset;
    void Visit(Fields& fields);
  };

  // Tells the device's tier; nullopt while it isn't known.
  static void SetTier(std::function<std::optional<PresetTier>()> getTier);

  void Visit(Fields& fields) override { fields("_props", _props); }

 protected:
  void OnFirstFrame() override;

 private:
  std::vector<Data> _props;
};

// Makes the components known to scenes.
void RegisterSceneObjects();

}  // namespace game
