// How squads come into the battle.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/map_points.h"
#include "simulation/squads/recruiter.h"

namespace game::simulation {

// Counts down until squads can be recruited again.
class RecruitmentSystem : public System, public IBattleStateSystem {};

// Fills new recruiters with the cards of their player.
class RecruitmentInitSystem : public System {};

struct SquadSpawn {
  PlayerRef player;
  FPVector3 position;
  FPQuaternion rotation;
  FPVector3 destination;        // where it goes at once
  bool isSkill = false;         // a general's skill brings it
  bool isDefaultSquad = false;  // the player begins with it
};

// Every squad is made here: near its position, where there is room for it. None without such a prototype.
EntityRef InstantiateUnitSquad(Frame& frame, AssetRef<EntityPrototype> prototype, const SquadSpawn& spawn);

// None of a player who has no economy yet.
const Recruiter* TryGetRecruiter(const Frame& frame, PlayerRef player);

// The player's first place of this type, or none.
EntityRef TryGetSpawnPoint(const Frame& frame, PlayerRef player, SpawnPointType type);

}  // namespace game::simulation
