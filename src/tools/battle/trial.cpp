/*
 * Runs a battle without bots, whose first units are cleared away so that the caller can put his
 * own squads in. The constructor goes on to the battle state and removes all units; after that
 * Spawn adds squads, and LeaderOf gives a leader only as long as his squad lives.
 */
#include "tools/battle/trial.h"

#include "platform/core/format.h"
#include "simulation/flow/players.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// No bot has been asked for, so none gives orders.
std::vector<Participant> WithoutOrders(const std::vector<RuntimePlayer>& players) {
  std::vector<Participant> participants;
  for (const auto& player : players) participants.push_back({.setup = player});
  return participants;
}

}  // namespace

Trial::Trial(const Arena& arena, const std::vector<RuntimePlayer>& players, Simulation::Log log, std::string_view map)
    : _battle(arena.Start(MakeConfig(arena.Assets(), map, 1), WithoutOrders(players), std::move(log))) {
  while (frame.Globals<Globals>().gameState < GameState::Battle) _battle.Advance();
  frame.Globals<Globals>().freezeVictoryPoints = true;
  Run(1);
  for (const auto [entity, unit] : frame.Filter<Unit>()) {
    frame.Destroy(unit.squad);
    frame.Destroy(entity);
  }
  Run(0.2_fp);
}

EntityRef Trial::Spawn(const std::string& card, FPVector3 place, std::int32_t player) {
  // The destination is the place itself and no free point is looked for, so the squad has nowhere
  // to walk to.
  const auto squad = InstantiateUnitSquad(
      frame, AssetRef<EntityPrototype>::Parse(Format("Battle/Units/{0}/Squad", card)),
      {.player = PlayerRef(player), .position = place, .destination = place, .findFreeSpawnPoint = false});
  // The time passes for the whole battle, not only for the new squad: five calls in a row cost
  // everybody a second.
  Run(0.2_fp);
  return squad;
}

EntityRef Trial::LeaderOf(EntityRef squad) const {
  const auto* const component = frame.IsValid(squad) ? frame.Get<Squad>(squad) : nullptr;
  return component && component->isAlive ? component->leader : EntityRef();
}

PlayerRef Trial::OwnerOf(EntityRef entity) const { return frame.Get<PlayerComponent>(entity)->value; }

}  // namespace game::simulation
