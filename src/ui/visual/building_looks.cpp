/*
 * Loads the looks of buildings and finds them by asset, by id or by nation and construction type.
 * Visit reads the entries, and OnLoaded must follow it to build the three indexes that the lookups
 * use. The TryGetResource methods give null for an unknown key, and the GetResource methods pass
 * that result to RequireLook, which raises the error.
 */
#include "ui/visual/building_looks.h"

#include "framework/logging/log_manager.h"
#include "ui/visual/look_table.h"

namespace game {
namespace {

// Searches without inserting, so an unknown key leaves the index unchanged.
template <class Index>
BuildingResource* Find(const Index& index, const typename Index::key_type& key) {
  const auto found = index.find(key);
  return found == index.end() ? nullptr : found->second;
}

void LogDuplicate(const std::string& key, const char* index) {
  LoggerOf<BuildingResourcesConfig>().Error("Duplicate entry: {0}, {1}", key, index);
}

}  // namespace

void BuildingResource::Visit(Fields& fields) {
  fields("_buildingDataRef", _buildingData);
  fields("_id", _id);
  fields("_nation", _nation);
  fields("_constructionType", _constructionType);
  fields("_modelRef", _modelRef);
  fields("_minimapIconRef", _minimapIconRef);
  fields("_menuSpriteRef", _menuSpriteRef);
  fields("_typeIconRef", _typeIconRef);
  fields("_typeSelectedIconRef", _typeSelectedIconRef);
  fields("_specializationIconRef", _specializationIconRef);
  fields("nameLocKey", nameLocKey);
  fields("descLocKey", descLocKey);
  fields("shieldNameLocKey", shieldNameLocKey);
}

void TeamMaterialConfig::Visit(Fields& fields) {
  fields("nation", nation);
  fields("player", player);
  fields("materialsPerEnemies", materialsPerEnemies);
}

void BuildingResourcesConfig::Visit(Fields& fields) {
  fields("_resources", _resources);
  fields("_allyColor", AllyColor);
  fields("_enemyColor", EnemyColor);
  fields("_teamMaterialConfigs", _teamMaterialConfigs);
}

// The indexes hold pointers into _resources, so that vector must not grow or be reordered
// afterwards. A duplicate in one index doesn't keep a building out of the others.
void BuildingResourcesConfig::OnLoaded() {
  for (auto& look : _resources) {
    if (!_configByAssetGuid.try_emplace(look.BuildingDataRef().id, &look).second)
      LogDuplicate(look._buildingData, "_configByAssetGuid");
    // Buildings without an id are skipped, or they would all collide on the same hash.
    if (!look._id.empty() && !_configByIdHash.try_emplace(IdHash(look._id), &look).second)
      LogDuplicate(look._id, "_configByIdHash");
    // Type None is skipped too, so several buildings of one nation may have it without being
    // logged as duplicates.
    if (look._constructionType != simulation::ConstructionType::None &&
        !_configByIdNationAndType.try_emplace({look._nation, look._constructionType}, &look).second)
      LogDuplicate(Format("{0} {1}", look._nation, look._constructionType), "_configByIdNationAndType");
  }
}

// Gives the first entry for the nation, as a pointer into the vector.
const TeamMaterialConfig* BuildingResourcesConfig::GetTeamMaterialConfig(protomodel::cards::Nation nation) const {
  const auto found = std::ranges::find(_teamMaterialConfigs, nation, &TeamMaterialConfig::nation);
  return found == _teamMaterialConfigs.end() ? nullptr : &*found;
}

BuildingResource& BuildingResourcesConfig::GetResource(DataRef data) {
  return RequireLook(TryGetResource(data), "building", ToString(data));
}

BuildingResource& BuildingResourcesConfig::GetResource(const std::string& buildingId) {
  return RequireLook(TryGetResource(buildingId), "building", buildingId);
}

BuildingResource& BuildingResourcesConfig::GetResource(int buildingIdHashcode) {
  return RequireLook(TryGetResource(buildingIdHashcode), "building", buildingIdHashcode);
}

BuildingResource* BuildingResourcesConfig::TryGetResource(DataRef data) { return Find(_configByAssetGuid, data.id); }

// Uses the same IdHash as OnLoaded, so an id and its hash code lead to the same entry.
BuildingResource* BuildingResourcesConfig::TryGetResource(const std::string& buildingId) {
  return TryGetResource(IdHash(buildingId));
}

BuildingResource* BuildingResourcesConfig::TryGetResource(int buildingIdHashcode) {
  return Find(_configByIdHash, buildingIdHashcode);
}

// Type None gives null for every nation, because OnLoaded doesn't index it.
BuildingResource* BuildingResourcesConfig::TryGetResource(protomodel::cards::Nation nation,
                                                          simulation::ConstructionType type) {
  return Find(_configByIdNationAndType, {nation, type});
}

}  // namespace game
