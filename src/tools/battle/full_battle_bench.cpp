// Battles at their fullest, on the game's content. Prints the share of each system, to find what slows them down.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "platform/lockstep/transform.h"
#include "simulation/flow/players.h"
#include "simulation/squads/map_points.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/testing/heal_all.h"
#include "tools/battle/arena.h"
#include "tools/battle/report.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kSquads = 15;  // of a player: three vehicles, and twelve times six soldiers
constexpr const char* kVehicles[] = {"Battle/Units/usa_tank/Squad", "Battle/Units/usa_scout_car/Squad",
                                     "Battle/Units/usa_anti_tank_gun/Squad"};
// Compared with the number of the frame, so the ticks before the battle proper count as well.
constexpr std::int32_t kTicksToMeet = 1200;
constexpr std::int32_t kMeasuredTicks = 3600;

// Adds a squad of six to the game's content: four soldiers, a bazookaman and a gunner. RaiseArmy
// refers to it by the path Six, and its prototype to Six/Data.
std::shared_ptr<AssetDatabase> LoadWithLargeSquads() {
  auto assets = LoadBattleContent();
  assets->Load("Six/Data", R"({"type": "SquadData", "metaConnector": {"id": "usa_infantry"}, "UnitType": "Infantry",
      "TeamPointsCost": 4, "AttackPriority": "Battle/Sight/SoldiersFirst", "Units": [
      "Battle/Units/usa_infantry/Soldier", "Battle/Units/usa_infantry/Soldier", "Battle/Units/usa_infantry/Soldier",
      "Battle/Units/usa_infantry/Soldier", "Battle/Units/usa_infantry/Bazookaman", "Battle/Units/usa_machine_gun/Gunner"]})");
  assets->Load("Six", R"({"type": "EntityPrototype", "components": {"Transform3D": {}, "PlayerComponent": {},
      "MetaInfo": {"idHashcode": "usa_infantry"}, "Squad": {"assetConf": "Six/Data"}, "Coverable": {}, "Conqueror": {},
      "RankExperience": {"assetConf": "Battle/Rules/Ranks"}}})");
  return assets;
}

// In place of the squad that the player begins with.
void RaiseArmy(Frame& frame, PlayerRef player) {
  // Removes whatever squads the player has by now, so that each army consists of the same kSquads.
  for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>())
    if (owner.value == player) Disband(frame, entity);
  const auto place = frame.Get<Transform3D>(TryGetSpawnPoint(frame, player, SpawnPointType::DefaultSoldier))->position;
  // The first three are the vehicles, the remaining twelve are Six. All start at the same spawn
  // point.
  for (std::size_t i = 0; i < kSquads; ++i)
    InstantiateUnitSquad(frame, {AssetIdOf(i < std::size(kVehicles) ? kVehicles[i] : "Six")},
                         {.player = player, .position = place, .destination = place});
}

// Bots lead the armies; an iteration is a tick.
void FullBattle(benchmark::State& state) {
  const auto players = static_cast<std::int32_t>(state.range(0));
  const Arena arena(LoadWithLargeSquads());
  auto battle = arena.Start({.map = players == 2 ? "Coastlane" : "ThreeBridges"});
  auto& frame = battle.Stage();
  while (frame.Globals<Globals>().gameState != GameState::Battle) battle.Advance();
  for (std::int32_t i = 0; i < players; ++i) RaiseArmy(frame, PlayerRef(i));
  while (frame.Number() < kTicksToMeet && battle.Advance()) HealAll(frame);

  // Switched on after the armies have had time to meet, so the shares printed at the end cover the
  // measured ticks alone.
  battle.MeasureSystems();
  double units = 0;
  std::clock_t slowestTick = 0;
  for (auto _ : state) {
    // Processor time, not time on the clock. It covers the tick without HealAll, whereas the
    // benchmark's own time includes both.
    const auto before = std::clock();
    if (!battle.Advance()) state.SkipWithError("The battle has ended.");
    slowestTick = std::max(slowestTick, std::clock() - before);
    units += HealAll(frame);
  }
  // The sum over all ticks, which the library divides by their number.
  state.counters["units"] = {units, benchmark::Counter::kAvgIterations};
  // Battle time per second of measured time: if the measured ticks make up 120 seconds of battle
  // and take 2 seconds, it shows 60. It counts on exactly kMeasuredTicks iterations, as registered
  // below.
  state.counters["battle_seconds"] = {static_cast<double>((frame.DeltaTime() * kMeasuredTicks).ToInt()),
                                      benchmark::Counter::kIsRate};
  state.counters["slowest_ms"] = 1000.0 * static_cast<double>(slowestTick) / CLOCKS_PER_SEC;
  std::printf("\n%s\n", DescribeSystemTimes(battle).c_str());
}
// With a fixed number of iterations the library doesn't try out how many it needs, so the long
// preparation isn't repeated for that.
BENCHMARK(FullBattle)->ArgName("players")->Arg(2)->Arg(4)->Iterations(kMeasuredTicks)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game::simulation
