// Places of the map that belong to players.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

enum class SpawnPointType : std::int32_t { Global, DefaultSoldier, DefaultPillbox };

struct SpawnPoint {
  SpawnPointType type = SpawnPointType::Global;
  Bool32 wasSpawned;  // what appears here by itself has appeared
  void Visit(Fields& fields);
};

struct RallyPoint {};    // where new squads go
struct RespawnPoint {};  // where reinforcements appear
struct RetreatPoint {};

}  // namespace game::simulation
