/*
 * Two ways of taking victory points, of which at most one acts in a tick: DataInUse lets a system
 * through only if useNewSystem in the battle's data matches it. Both then count the capture points
 * held by each team and turn the counts into losses. The losses run through ForEachTeam, which
 * stops as soon as the state is no longer Battle.
 */
#include "simulation/economy/victory_points_systems.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "platform/lockstep/frame.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/signals.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/victory_points.h"
#include "simulation/model/runtime_config.h"

namespace game::simulation {
namespace {

// Null while the battle doesn't take victory points in this way.
const VictoryPointData* DataInUse(const Frame& frame, bool newSystem) {
  const auto& globals = frame.Globals<Globals>();
  const auto* const data = frame.Find(frame.Setup<RuntimeConfig>().victoryPointData);
  return data && data->useNewSystem == newSystem && !globals.freezeVictoryPoints &&
                 std::ranges::all_of(globals.teams, &Team::IsValid)
             ? data
             : nullptr;
}

// By team.
std::array<std::int32_t, kMostTeams> CountHeldPoints(const Frame& frame) {
  // Team indices start at 1 and the array at 0, so team 2 is counted in held[1]. Update compares
  // held with positions in Globals::teams, which works only while team n stands at position n - 1.
  std::array<std::int32_t, kMostTeams> held{};
  // A point without an owning player or with team 0 counts for nobody.
  for (const auto [entity, mark, owner, team] : frame.Filter<VictoryPointsDebiting, PlayerComponent, TeamComponent>())
    if (owner.value && team.index != 0) ++held.at(team.index - 1U);
  return held;
}

// Goes on to the next team only while no team has lost: a battle has one loser.
template <class Lose>
void ForEachTeam(Frame& frame, Lose lose) {
  auto& globals = frame.Globals<Globals>();
  for (std::size_t i = 0; i < globals.teams.size() && globals.gameState == GameState::Battle; ++i)
    lose(globals.teams[i], i);
}

}  // namespace

void VictoryPointsSystem::Update(Frame& frame) {
  if (!DataInUse(frame, false)) return;
  ForEachTeam(frame, [&](Team& team, std::size_t) { AutoDeductVictoryPoints(frame, team); });
  const auto held = CountHeldPoints(frame);
  ForEachTeam(frame, [&](Team& team, std::size_t index) {
    // On a tie every team has the maximum and nobody loses here. With 2 points against 1, only the
    // team with 1 goes on to lose.
    if (held[index] == std::ranges::max(held)) return;
    VictoryPointsChange(frame, team);
    frame.Signal(&ISignalOnPlayerLooseVictoryPoints::OnPlayerLooseVictoryPoints, team.index);
  });
}

void VPDeductingPerPointSystem::Update(Frame& frame) {
  const auto* const data = DataInUse(frame, true);
  if (!data) return;
  const auto held = CountHeldPoints(frame);
  const auto total = std::accumulate(held.begin(), held.end(), 0);
  ForEachTeam(frame, [&](Team& team, std::size_t index) {
    // Here a tie hits both teams, as each then has the minimum.
    if (held[index] == std::ranges::min(held))
      ChangeVictoryPoints(frame, team, *data, -data->autoDeductPerSec * frame.DeltaTime());
  });
  for (std::size_t holder = 0; holder < held.size(); ++holder)
    ForEachTeam(frame, [&](Team& team, std::size_t index) {
      // The check for a holder with points also keeps total from being zero in the division. With
      // 2 points against 1, total is 3: the second team loses 2/3 of DeltaTime, the first 1/3.
      if (index != holder && held[holder] > 0)
        ChangeVictoryPoints(frame, team, *data, -(frame.DeltaTime() * held[holder] / total));
    });
}

}  // namespace game::simulation
