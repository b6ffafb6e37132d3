/*
 * Measures what a crowded battle costs: one tick, a copy of the frame, a save and a checksum.
 * Every benchmark builds its own FullBattle ahead of the timed loop, so loading assets and placing
 * squads isn't counted.
 */
#include <benchmark/benchmark.h>

#include "simulation/squads/recruitment.h"
#include "simulation/testing/test_battle.h"

namespace game::simulation {
namespace {

// Four players with fifty squads each.
class FullBattle {
 public:
  FullBattle() {
    std::vector<Input> players;
    for (int i = 0; i < 4; ++i)
      players.push_back(test::PlayerDataOf(i, test::MakePlayer(static_cast<std::uint8_t>(i % 2 + 1))));
    simulation.Advance(frame, players);
    // Needs the players' data from the tick above. The squads stand in a row from x = -100 to x =
    // 99, their owners taking turns.
    for (int i = 0; i < 200; ++i)
      InstantiateUnitSquad(frame, {AssetIdOf("Squads/Rifles")},
                           {.player = PlayerRef(i % 4), .position = {i - 100, 0, 0}});
  }

  Simulation simulation{std::make_shared<BattleRules>(test::LoadAssets()), {4, ToBytes(test::MakeConfig())}};
  Frame frame{simulation};
};

void TickOfABattle(benchmark::State& state) {
  FullBattle battle;
  for (auto _ : state) battle.simulation.Advance(battle.frame);
}
BENCHMARK(TickOfABattle);

void CopyABattle(benchmark::State& state) {
  FullBattle battle;
  // Made once outside the loop, so that only CopyFrom is timed.
  Frame copy(battle.simulation);
  for (auto _ : state) copy.CopyFrom(battle.frame);
}
BENCHMARK(CopyABattle);

void SaveABattle(benchmark::State& state) {
  FullBattle battle;
  for (auto _ : state) benchmark::DoNotOptimize(battle.simulation.Save(battle.frame));
  state.counters["bytes"] = static_cast<double>(battle.simulation.Save(battle.frame).size());
}
BENCHMARK(SaveABattle);

void ChecksumOfABattle(benchmark::State& state) {
  FullBattle battle;
  for (auto _ : state) benchmark::DoNotOptimize(battle.frame.CalculateChecksum());
}
BENCHMARK(ChecksumOfABattle);

}  // namespace
}  // namespace game::simulation
