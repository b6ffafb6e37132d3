#include "simulation/squads/recruitment.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"

namespace game::simulation {

EntityRef InstantiateUnitSquad(Frame& frame, AssetRef<EntityPrototype> prototype, const SquadSpawn& spawn) {
  const auto squad = frame.Create(prototype);
  if (!squad) return {};
  frame.Set(squad, PlayerComponent{spawn.player});
  frame.GetOrAdd<TeamComponent>(squad)->index = GetPlayerTeamIdx(frame, spawn.player);
  frame.Set(squad, Transform3D{spawn.position, spawn.rotation});
  return squad;
}

const Recruiter* TryGetRecruiter(const Frame& frame, PlayerRef player) {
  for (const auto [entity, recruiter, owner] : frame.Filter<Recruiter, PlayerComponent>())
    if (owner.value == player) return &recruiter;
  return nullptr;
}

EntityRef TryGetSpawnPoint(const Frame& frame, PlayerRef player, SpawnPointType type) {
  for (const auto [entity, point, transform, owner] : frame.Filter<SpawnPoint, Transform3D, PlayerComponent>())
    if (owner.value == player && point.type == type) return entity;
  return {};
}

}  // namespace game::simulation
