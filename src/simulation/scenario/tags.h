// Tags, by which scripted battles find entities and places.
#pragma once

#include "simulation/model/values.h"

namespace game::simulation {

struct TutorialStringTag {
  QString30 tag;
  void Visit(Fields& fields);
};

// For whom a scenario spawns a squad, seen from the player who sends the command.
enum class SpawnTeamType : std::int32_t { My, Ally, Enemy, Neutral };

struct TaggedSpawnPoint {
  AssetRef<EntityPrototype> squadAsset;
  QString30 tag;  // which the squad gets as well
  SpawnTeamType TeamType = SpawnTeamType::My;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// A prop that sees for a player, and the places where a scenario can put one.
struct PropsForDetection {};
struct PropsForDetectionSpawnPoint {};

}  // namespace game::simulation
