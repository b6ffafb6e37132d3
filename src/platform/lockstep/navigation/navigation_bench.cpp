/*
 * Measures how long path searches, the building of a mesh and whole simulation ticks take on a
 * generated map. Two of the benchmarks also report counters, which tell whether a change in time
 * comes from more search steps or from costlier ones. Maps are made before the timed loops, and so
 * are the meshes and searches, except where the mesh itself is timed.
 */
#include <benchmark/benchmark.h>

#include "platform/testing/march_game.h"

namespace game::lockstep {
namespace {

void ThousandPathSearches(benchmark::State& state) {
  const auto map = test::MarchRules::MapWithGate(256);
  const NavMesh mesh(map.navMeshes[0], map);
  PathSearch search(mesh);
  const auto regions = RegionMask::All();
  std::int64_t steps = 0;
  std::int64_t found = 0;
  std::int64_t corners = 0;
  for (auto _ : state) {
    // Seeded anew in each iteration, so that the same thousand searches are repeated and the
    // averaged counters don't depend on the number of iterations.
    Random random(2);
    for (int i = 0; i < 1000;) {
      const auto x1 = random.Next(-128, 128);
      const auto y1 = random.Next(-128, 128);
      const auto x2 = random.Next(-128, 128);
      const auto y2 = random.Next(-128, 128);
      // A rejected pair doesn't raise i, so a thousand searches take place however many points
      // miss the ground.
      if (!mesh.Contains({x1, y1}, regions) || !mesh.Contains({x2, y2}, regions)) continue;
      const auto path = search.Find({x1, y1}, {x2, y2}, regions);
      found += !path.empty();
      corners += static_cast<std::int64_t>(path.size());
      steps += search.Steps();
      ++i;
    }
  }
  // Turns a total into the mean of one search: the division takes out the thousand, kAvgIterations
  // the iterations.
  const auto each = [&](std::int64_t value) {
    return benchmark::Counter(static_cast<double>(value) / 1000, benchmark::Counter::kAvgIterations);
  };
  state.counters["found"] = each(found);
  state.counters["steps"] = each(steps);
  state.counters["corners"] = each(corners);
}
BENCHMARK(ThousandPathSearches)->Unit(benchmark::kMillisecond);

// A player sends his whole army through the gate.
void OrderToNinety(benchmark::State& state) {
  const auto map = test::MarchRules::MapWithGate(256);
  const NavMesh mesh(map.navMeshes[0], map);
  PathSearch search(mesh);
  std::int64_t steps = 0;
  for (auto _ : state) {
    search.Forget();
    for (int i = 0; i < 90; ++i) {
      // Ten columns and nine rows, three apart: unit 25 stands at (15, 6).
      const FPVector2 slot{i % 10 * 3, i / 10 * 3};
      const auto from = mesh.FindNearest(FPVector2{-80, -90} + slot, 10, {}).position;
      const auto to = mesh.FindNearest(FPVector2{60, 50} + slot, 10, {}).position;
      search.FindAlike(from, to, RegionMask::All());
      steps += search.Steps();
    }
  }
  state.counters["steps"] = benchmark::Counter(static_cast<double>(steps), benchmark::Counter::kAvgIterations);
}
BENCHMARK(OrderToNinety)->Unit(benchmark::kMillisecond);

void BuildMesh(benchmark::State& state) {
  const auto map = test::MarchRules::MapWithGate(256);
  for (auto _ : state) benchmark::DoNotOptimize(NavMesh(map.navMeshes[0], map));
}
BENCHMARK(BuildMesh)->Unit(benchmark::kMillisecond);

// All that physics, navigation and behaviour do in a tick for four hundred units on their way.
void MarchOfFourHundred(benchmark::State& state) {
  Simulation simulation(std::make_shared<test::MarchRules>(), test::StartMarch(1, 256, 400));
  Frame frame(simulation);
  // Run untimed, so that measuring starts with the units under way.
  for (int i = 0; i < 100; ++i) simulation.Advance(frame);
  for (auto _ : state) simulation.Advance(frame);
}
BENCHMARK(MarchOfFourHundred)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game::lockstep
