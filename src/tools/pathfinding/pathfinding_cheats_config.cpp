/*
 * Hands the fields of the test configuration to a Fields visitor, each under a fixed string key. A
 * struct names only its own members, so nested ones are left to their own Visit: groups hold spawn
 * configs, which hold units and two map positions.
 */
#include "tools/pathfinding/pathfinding_cheats_config.h"

namespace game {

void SquadAssetRecord::Visit(Fields& fields) {
  fields("View", View);
  fields("Prototype", Prototype);
}

void PrototypeData::Visit(Fields& fields) { fields("Item", Item); }

void PositionOnMap::Visit(Fields& fields) {
  fields("Position", Position);
  fields("Rotation", Rotation);
  fields("CameraAutoFocus", CameraAutoFocus);
  fields("MapName", MapName);
}

void SpawnConfig::Visit(Fields& fields) {
  fields("CustomItemName", CustomItemName);
  fields("MoveAfterSpawn", MoveAfterSpawn);
  fields("Units", Units);
  fields("SpawnPosition", SpawnPosition);
  fields("TargetPosition", TargetPosition);
}

void SpawnInOnePointSettings::Visit(Fields& fields) { fields("UnitsToSpawn", UnitsToSpawn); }

void SpawnAndMoveGroupSettings::Visit(Fields& fields) {
  fields("Name", Name);
  fields("SpawnConfigs", SpawnConfigs);
}

void PathfindingCheatsConfig::Visit(Fields& fields) {
  fields("Path", Path);
  // Here and in the fields below, key and member name differ. Renaming the member leaves the key
  // alone.
  fields("_spawnInOnePointSettings", SpawnInOnePointConfig);
  fields("_spawnAndMoveSettings", SpawnAndMoveConfigs);
}

void AvailableSquadGuidsConfig::Visit(Fields& fields) {
  fields("_groups", Groups);
  fields("_availableSquadGuids", AvailableSquadGuids);
}

}  // namespace game
