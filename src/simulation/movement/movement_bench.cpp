/*
 * Measures two costs with a hundred squads: a tick while they march, and giving the orders alone.
 * Both benchmarks build a March, whose constructor sets up the battle outside the timed loop.
 */
#include <benchmark/benchmark.h>

#include "simulation/movement/movable.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"
#include "simulation/testing/test_battle.h"

namespace game::simulation {
namespace {

// Four players with 25 squads each, who march from one end of the map to the other and back.
class March {
 public:
  March() {
    std::vector<Input> players;
    for (int i = 0; i < 4; ++i)
      players.push_back(test::PlayerDataOf(i, test::MakePlayer(static_cast<std::uint8_t>(i % 2 + 1))));
    simulation.Advance(frame, players);
    for (int i = 0; i < 100; ++i)
      squads[i % 4].push_back(InstantiateUnitSquad(frame, {AssetIdOf("Squads/Rifles")},
                                                   {.player = PlayerRef(i % 4), .position = {i - 50, 0, -50}}));
  }

  void Order() {
    // Starts at -40, so the first order leads to 40, away from the squads' start at -50, and the
    // next one back.
    _z = -_z;
    for (int i = 0; i < 4; ++i) MoveSquadsGroup(frame, squads[i], {.target = {i * 20 - 30, 0, _z}});
    // Units get their targets after the groups, since these are built from the squads' command
    // positions, one step aside for each index.
    for (const auto [entity, unit] : frame.Filter<Unit>())
      if (const auto* const squad = frame.Get<Squad>(unit.squad))
        TrySetMoveTarget(frame, entity, squad->activeCommandPosition + FPVector3{unit.squadIndex, 0, 0});
  }

  // Must be declared before frame, which is built from it.
  Simulation simulation{std::make_shared<BattleRules>(test::LoadAssets()), {4, ToBytes(test::MakeConfig())}};
  Frame frame{simulation};
  std::vector<EntityRef> squads[4];

 private:
  std::int32_t _z = -40;
};

void TickOfAMarch(benchmark::State& state) {
  March march;
  for (auto _ : state) {
    // True in frames 1, 401, 801 and so on, so those ticks include the cost of the orders.
    if (march.frame.Number() % 400 == 1) march.Order();
    march.simulation.Advance(march.frame);
  }
}
BENCHMARK(TickOfAMarch);

void OrderToMarch(benchmark::State& state) {
  March march;
  for (auto _ : state) march.Order();
}
BENCHMARK(OrderToMarch);

}  // namespace
}  // namespace game::simulation
