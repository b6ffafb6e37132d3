#include <benchmark/benchmark.h>

#include "platform/lockstep/math/random.h"
#include "platform/lockstep/navigation/path_search.h"

namespace game::lockstep {
namespace {

constexpr int kMapSize = 256;

// Houses, walls and woods, some of them turned.
std::vector<StaticCollider> Obstacles() {
  Random random(1);
  std::vector<StaticCollider> obstacles(450);
  for (auto& obstacle : obstacles) {
    const auto x = random.Next(-125, 125);
    const auto z = random.Next(-125, 125);
    const auto width = random.Next(1, 5);
    const auto length = random.Next(1, 5);
    const auto turn = random.Next(0, 3);
    obstacle.shape = Shape3D::Box({width, 2, length});
    obstacle.position = {x, 1, z};
    if (turn == 0) obstacle.rotation.y = random.Next(0, 90);
  }
  return obstacles;
}

void ThousandPathSearches(benchmark::State& state) {
  const auto obstacles = Obstacles();
  const NavMesh mesh({"test", 1, ~0U}, kMapSize, obstacles, {});
  PathSearch search(mesh);
  std::int64_t steps = 0;
  std::int64_t found = 0;
  std::int64_t corners = 0;
  for (auto _ : state) {
    Random random(2);
    for (int i = 0; i < 1000;) {
      const auto x1 = random.Next(-128, 128);
      const auto y1 = random.Next(-128, 128);
      const auto x2 = random.Next(-128, 128);
      const auto y2 = random.Next(-128, 128);
      if (!mesh.Contains({x1, y1}, {}) || !mesh.Contains({x2, y2}, {})) continue;
      const auto path = search.Find({x1, y1}, {x2, y2}, {});
      found += !path.empty();
      corners += static_cast<std::int64_t>(path.size());
      steps += search.Steps();
      ++i;
    }
  }
  const auto each = [&](std::int64_t value) {
    return benchmark::Counter(static_cast<double>(value) / 1000, benchmark::Counter::kAvgIterations);
  };
  state.counters["found"] = each(found);
  state.counters["steps"] = each(steps);
  state.counters["corners"] = each(corners);
}
BENCHMARK(ThousandPathSearches)->Unit(benchmark::kMillisecond);

void BuildMesh(benchmark::State& state) {
  const auto obstacles = Obstacles();
  for (auto _ : state) benchmark::DoNotOptimize(NavMesh({"test", 1, ~0U}, kMapSize, obstacles, {}));
}
BENCHMARK(BuildMesh)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game::lockstep
