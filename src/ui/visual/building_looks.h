// Looks of buildings, in battle and in the menus.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "framework/assets/asset_references.h"
#include "platform/graphics/material.h"
#include "platform/lockstep/asset.h"
#include "protomodel/cards/common.proto.h"
#include "simulation/buildings/construction_type.h"
#include "ui/visual/side_colour.h"

namespace game {

namespace simulation {
struct BuildingData;
}

class BuildingResource {
 public:
  std::string nameLocKey;
  std::string descLocKey;
  std::string shieldNameLocKey;

  lockstep::AssetRef<simulation::BuildingData> BuildingDataRef() const { return {lockstep::AssetIdOf(_buildingData)}; }
  const std::string& MenuSpriteAddress() const { return _menuSpriteRef.Reference(); }
  bool IsValid() const { return _modelRef.IsValid() && _minimapIconRef.IsValid(); }

  Task<Ref<GameObject>> LoadModel() { return _modelRef.LoadAsync(); }
  const std::string& ModelAddress() const { return _modelRef.Reference(); }
  void ReleaseModelHandle() { _modelRef.Release(); }
  Task<Ref<Sprite>> LoadMinimapIcon() { return _minimapIconRef.LoadAsync(); }
  Task<Ref<Sprite>> LoadMenuSprite(SideColour colour = {}) { return LoadInColour(_menuSpriteRef, colour); }
  Task<Ref<Sprite>> LoadTypeIcon() { return _typeIconRef.LoadAsync(); }
  Task<Ref<Sprite>> LoadTypeSelectedIcon() { return _typeSelectedIconRef.LoadAsync(); }
  Task<Ref<Sprite>> LoadSpecializationIcon() { return _specializationIconRef.LoadAsync(); }

  void Visit(Fields& fields);

 private:
  friend class BuildingResourcesConfig;

  // The three keys by which callers know a building. One without a card has no id.
  std::string _buildingData;  // The path among the battle's assets.
  std::string _id;
  protomodel::cards::Nation _nation{};
  simulation::ConstructionType _constructionType{};

  AssetReferenceGameObjectAdapter _modelRef;
  AssetReferenceSpriteAdapter _minimapIconRef;
  AssetReferenceSpriteAdapter _menuSpriteRef;
  AssetReferenceSpriteAdapter _typeIconRef;
  AssetReferenceSpriteAdapter _typeSelectedIconRef;
  AssetReferenceSpriteAdapter _specializationIconRef;
};

// The materials that show whose side a building of one nation is on.
struct TeamMaterialConfig {
  protomodel::cards::Nation nation{};
  Ref<Material> player;
  std::vector<Ref<Material>> materialsPerEnemies;
  void Visit(Fields& fields);
};

class BuildingResourcesConfig {
 public:
  using DataRef = lockstep::AssetRef<simulation::BuildingData>;

  Color AllyColor;
  Color EnemyColor;

  const TeamMaterialConfig* GetTeamMaterialConfig(protomodel::cards::Nation nation) const;  // May be null.

  // These raise a KeyNotFoundException for a building without a look.
  BuildingResource& GetResource(DataRef data);
  BuildingResource& GetResource(const std::string& buildingId);
  BuildingResource& GetResource(int buildingIdHashcode);

  BuildingResource* TryGetResource(DataRef data);
  BuildingResource* TryGetResource(const std::string& buildingId);
  BuildingResource* TryGetResource(int buildingIdHashcode);
  BuildingResource* TryGetResource(protomodel::cards::Nation nation, simulation::ConstructionType type);

  void Visit(Fields& fields);
  void OnLoaded();  // Of two buildings with one key the first counts, and the second is logged.

 private:
  std::vector<BuildingResource> _resources;
  std::vector<TeamMaterialConfig> _teamMaterialConfigs;
  std::unordered_map<std::uint64_t, BuildingResource*> _configByAssetGuid;
  std::unordered_map<int, BuildingResource*> _configByIdHash;
  std::map<std::pair<protomodel::cards::Nation, simulation::ConstructionType>, BuildingResource*>
      _configByIdNationAndType;
};

}  // namespace game
