// The cost of full armies' views in a frame, without the simulation and without drawing.
#include <benchmark/benchmark.h>

#include <ctime>

#include "battle/views/testing/watched_battle.h"
#include "battle/views/view_helpers.h"
#include "simulation/squads/unit.h"
#include "simulation/testing/heal_all.h"

namespace game::views {
namespace {

using namespace simulation;

// One frame at 60 per second.
constexpr std::chrono::microseconds kFrame{16667};
constexpr const char* kCards[] = {"usa_infantry", "germany_infantry", "usa_rocket_team", "usa_infantry",
                                  "germany_tank"};

// Processor time of this thread alone, so waiting and other threads don't count.
double ThreadSeconds() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

void ViewsOfAFullBattle(benchmark::State& state) {
  WatchedBattle battle({.matchup = {.map = "Coastlane"}});
  battle.RunUntil([&] { return IsInBattleState(battle.State()); });
  battle.Stage().Globals<Globals>().freezeBotLogic = true;
  // Squads go alternately to both sides, and each pair shares a card. Sixteen columns, 7 m apart,
  // run from x = -55 to 50; after 32 squads the next row lies 3 m further back.
  for (int i = 0; HealAll(battle.Stage()) < 300; ++i) {
    const auto side = i % 2;
    const auto row = static_cast<float>(i / 32) * 3 + 9;
    battle.AddSquad(kCards[i / 2 % std::size(kCards)], side,
                    {static_cast<float>(i / 2 % 16) * 7 - 55, 0, side ? row : -row});
  }
  // Ten seconds of warm-up, with healing after each frame to keep the armies full.
  for (int frame = 0; frame < 600; ++frame, HealAll(battle.Stage())) battle.RunFrame(kFrame);

  double units = 0, seconds = 0;
  // Takes the ticks out of the frame's time: for a frame from 10 to 16 with a tick from 12 to 15,
  // -10 + 12 - 15 + 16 leaves 3.
  battle.AroundTicks([&] { seconds += ThreadSeconds(); }, [&] { seconds -= ThreadSeconds(); });
  for (auto _ : state) {
    seconds = -ThreadSeconds();
    battle.RunFrame(kFrame);
    state.SetIterationTime(seconds + ThreadSeconds());
    // Comes after the time is set, so healing isn't measured.
    units += HealAll(battle.Stage());
  }
  state.counters["units"] = {units, benchmark::Counter::kAvgIterations};
}
BENCHMARK(ViewsOfAFullBattle)->Iterations(1200)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game::views
