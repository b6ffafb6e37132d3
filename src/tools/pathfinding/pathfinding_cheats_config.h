// Describes tests in which squads are spawned, and sent across a map.
#pragma once

#include <string>
#include <vector>

#include "platform/assets/asset_reference.h"
#include "platform/lockstep/prototype.h"
#include "platform/scene/math.h"

namespace game {

struct SquadAssetRecord {
  AssetReference<GameObject> View;
  lockstep::AssetRef<lockstep::EntityPrototype> Prototype;
  void Visit(Fields& fields);
};

// Wraps one record under the key "Item", so a list of units lies one level deeper than
// AvailableSquadGuids, which holds its records directly.
struct PrototypeData {
  SquadAssetRecord Item;
  void Visit(Fields& fields);
};

struct PositionOnMap {
  Vector3 Position;
  Quaternion Rotation;
  bool CameraAutoFocus = false;
  std::string MapName;
  void Visit(Fields& fields);
};

// One batch of units with its start and its goal. Both ends have their own map name and camera
// flag.
struct SpawnConfig {
  std::string CustomItemName;
  bool MoveAfterSpawn = false;
  std::vector<PrototypeData> Units;
  PositionOnMap SpawnPosition;
  PositionOnMap TargetPosition;

  // The result is a copy and is not empty, since a missing custom name becomes "Units".
  std::string GetName() const { return CustomItemName.empty() ? "Units" : CustomItemName; }
  void Visit(Fields& fields);
};

struct SpawnInOnePointSettings {
  std::vector<PrototypeData> UnitsToSpawn;
  void Visit(Fields& fields);
};

struct SpawnAndMoveGroupSettings {
  std::string Name;
  std::vector<SpawnConfig> SpawnConfigs;
  void Visit(Fields& fields);
};

struct PathfindingCheatsConfig {
  std::string Path;
  SpawnInOnePointSettings SpawnInOnePointConfig;
  std::vector<SpawnAndMoveGroupSettings> SpawnAndMoveConfigs;
  void Visit(Fields& fields);
};

struct AvailableSquadGuidsConfig {
  std::vector<std::string> Groups;
  // These are whole records, each with a view and a prototype, not bare ids as the name suggests.
  std::vector<SquadAssetRecord> AvailableSquadGuids;
  void Visit(Fields& fields);
};

}  // namespace game
