// The owners of entities, and the entities that stand for players.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

// The entity of a player itself.
struct PlayerAvatar {
  Bool32 initialized;  // its cards and economy are set up
  Bool32 isReady;      // it has all its components
  void Visit(Fields& fields);
};

// The owner of an entity; neutral entities have none.
struct PlayerComponent {
  PlayerRef value;
  void Visit(Fields& fields);
};

// On the avatar of a player who gave up.
struct Surrendered {};

// The team that an entity belongs to, from 1; 0 for none.
struct TeamComponent {
  std::uint8_t index = 0;
  void Visit(Fields& fields);
};

// A player's place in its team, from 0; on a place of the map, whom it is for.
struct TeamPlayerSpawnSpot {
  std::int32_t index = 0;
  Bool32 spawned;  // the place is taken
  void Visit(Fields& fields);
};

// Whom something concerns, seen from the player who does it.
enum class PlayerTarget : std::int32_t { Enemy, Player, All, Team };

}  // namespace game::simulation
