// The state of a battle that no entity holds.
#pragma once

#include <array>

#include "simulation/flow/game_state.h"
#include "simulation/model/engine.h"
#include "simulation/skills/modifiers.h"

namespace game::simulation {

inline constexpr std::int32_t kMostTeams = 2;
inline constexpr std::int32_t kMostTeamPlayers = 4;

struct TeamPlayerSlot {
  PlayerRef player;
  Bool32 filled;
  void Visit(Fields& fields);
};

struct TeamState {
  FP initialVictoryPoints;
  FP victoryPoints;
  EntityRef headquartersRef;
  void Visit(Fields& fields);
};

struct Team {
  std::int32_t index = 0;  // from 1; 0 while there is no such team
  std::int32_t reserved = 0;
  std::array<TeamPlayerSlot, kMostTeamPlayers> slots;  // filled from the first on
  TeamState state;

  bool IsValid() const { return index != 0; }
  void Visit(Fields& fields);
};

struct Globals {
  std::array<Team, kMostTeams> teams;
  std::array<EntityRef, kMostTeamPlayers> playerAvatarRefs;  // by player
  FP timestampSeconds;                                       // the battle's clock
  FP distanceBetweenHQs;
  BuildingsModifiers neutralBuildingModifiers;
  DictionaryRef<std::int32_t, Bool32> destroyedProps;  // by the number of their collider on the map
  GameState gameState = GameState::None;
  std::int32_t gameStartFrame = 0;  // when the state became Battle
  std::int32_t killedSquadsCount = 0;
  Bool32 freezeBotLogic;
  Bool32 freezeVictoryPoints;
  Bool32 minSpeedForGroupDisabled;

  void Visit(Fields& fields);
};

}  // namespace game::simulation
