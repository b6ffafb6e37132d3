// Recruitment, by which squads come into the battle.
#pragma once

#include <optional>

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/map_points.h"
#include "simulation/squads/recruiter.h"

namespace game::simulation {

// Counts down until squads can be recruited again.
class RecruitmentSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Fills new recruiters with the cards of their player.
class RecruitmentInitSystem : public System, public IOnAdded<Recruiter> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, Recruiter& recruiter) override;
};

struct SquadSpawn {
  PlayerRef player;
  FPVector3 position;
  FPQuaternion rotation;
  FPVector3 destination;           // where it goes at once
  bool isSkill = false;            // a general's skill brings it
  bool isDefaultSquad = false;     // the player begins with it
  bool findFreeSpawnPoint = true;  // near the position, where there is room
};

// Every squad is made here. Empty without such a prototype; one that isn't of a squad is only put into its place.
EntityRef InstantiateUnitSquad(Frame& frame, AssetRef<EntityPrototype> prototype, const SquadSpawn& spawn);
// Reads only the spawn's place, its player and whether a skill brings it.
EntityRef InstantiateUnit(Frame& frame, AssetRef<EntityPrototype> prototype, const SquadSpawn& spawn);

struct Recruitment {
  PlayerRef player;
  EntityRef creator;  // has the recruiter
  std::int32_t squadHash = 0;
  bool isSkill = false;
  bool cheat = false;                   // costs nothing and asks for nothing
  bool instant = false;                 // whenever it is wanted
  std::optional<FPVector3> spawnPoint;  // in place of the recruiter's, and where the squad stays
};

// Empty when the squad can't be recruited now; then nothing has changed.
EntityRef TryRecruitUnit(Frame& frame, const Recruitment& recruitment);

// Empty for a player who has no economy yet.
EntityRef TryGetRecruiterRef(const Frame& frame, PlayerRef player);
const Recruiter* TryGetRecruiter(const Frame& frame, PlayerRef player);

// The player's first place of this type, or none.
EntityRef TryGetSpawnPoint(const Frame& frame, PlayerRef player, SpawnPointType type);

}  // namespace game::simulation
