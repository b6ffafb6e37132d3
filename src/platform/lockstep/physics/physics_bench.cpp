/*
 * Times a collision world under the load of a battle: short sight lines, line casts that gather
 * all their hits, and the refilling of the entities' colliders. The worlds are built outside the
 * timed loops from a fixed seed, so that runs can be compared. The two line benchmarks share one
 * loop and differ in the cast they hand to it.
 */
#include <benchmark/benchmark.h>

#include "platform/lockstep/math/random.h"
#include "platform/lockstep/physics/collision_world.h"

namespace game::lockstep {
namespace {

// A battle's map and four hundred units in two lines.
CollisionWorld MakeWorld(Random& random) {
  std::vector<StaticCollider> obstacles(450);
  for (auto& obstacle : obstacles) {
    const auto x = random.Next(-125, 125);
    const auto z = random.Next(-125, 125);
    const auto width = random.Next(1, 5);
    const auto length = random.Next(1, 5);
    const auto turn = random.Next(0, 3);
    obstacle.shape = Shape3D::Box({width, 2, length});
    obstacle.position = {x, 1, z};
    // The same draw decides layer and rotation: only obstacles of layer 0 are turned, and these
    // are the ones that the sight lines below look for.
    obstacle.layer = turn;
    if (turn == 0) obstacle.rotation.y = random.Next(0, 90);
  }
  return CollisionWorld(obstacles);
}

// The generator is taken by value, so each call places the units alike and leaves the caller's
// generator where it was.
void AddUnits(CollisionWorld& world, Random random) {
  world.ClearEntities();
  for (int i = 0; i < 400; ++i) {
    const auto x = random.Next(FP(-110), FP(110));
    const auto z = random.Next(FP(-40), FP(40));
    const auto turn = random.Next(0, 360);
    world.AddEntity({i, 1}, Shape3D::Box({0.5_fp, 1, 0.5_fp}), {x, 1, z}, FPQuaternion::Yaw(turn), 14, false);
  }
  world.BuildEntities();
}

template <class Cast>
void TenThousand(benchmark::State& state, Cast cast) {
  Random random(1);
  auto world = MakeWorld(random);
  AddUnits(world, random);
  std::int64_t hits = 0;
  for (auto _ : state) {
    // A fresh copy makes each iteration cast the same lines. The hits per iteration then don't
    // depend on how many iterations are run, and a change in that number means that the answers
    // have changed.
    auto draws = random;
    for (int i = 0; i < 10'000; ++i) {
      const auto x = draws.Next(FP(-110), FP(110));
      const auto z = draws.Next(FP(-40), FP(40));
      const auto dx = draws.Next(FP(-40), FP(40));
      const auto dz = draws.Next(FP(-40), FP(40));
      hits += cast(world, FPVector3{x, 1, z}, FPVector3{x + dx, 1, z + dz});
    }
  }
  state.counters["hits"] = benchmark::Counter(static_cast<double>(hits), benchmark::Counter::kAvgIterations);
}

void TenThousandSightLines(benchmark::State& state) {
  TenThousand(state, [](const auto& world, auto from, auto to) {
    return !world.IsLineFree(from, to, {.layers = 1U, .triggers = false});
  });
}
BENCHMARK(TenThousandSightLines)->Unit(benchmark::kMillisecond);

void TenThousandLineCasts(benchmark::State& state) {
  std::vector<Hit> found;
  TenThousand(state, [&](const auto& world, auto from, auto to) {
    found.clear();
    world.LineCastAll(from, to, {}, found);
    return found.size();
  });
}
BENCHMARK(TenThousandLineCasts)->Unit(benchmark::kMillisecond);

void CollidersOfOneTick(benchmark::State& state) {
  Random random(1);
  auto world = MakeWorld(random);
  // Covers clearing, adding and building; the obstacles stay as they are.
  for (auto _ : state) AddUnits(world, random);
}
BENCHMARK(CollidersOfOneTick)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game::lockstep
