/*
 * Measures with Google Benchmark what it costs to walk, read, copy, save, checksum and advance a
 * frame. Plain arrays and a plain memcpy stand beside the walk and the frame copy for comparison.
 * The worlds are built before the timed loops, so building them doesn't count. The replaced
 * operator new counts the allocations of the whole program, which Tick reports for a battle that
 * has warmed up.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <cstring>
#include <new>

#include "platform/testing/test_game.h"

namespace {

std::int64_t s_allocations = 0;

}  // namespace

// Replaces the global operator new, so the growth of standard containers counts too. The memory
// comes from malloc, hence both forms of delete below must hand it to free.
void* operator new(std::size_t size) {
  ++s_allocations;
  if (auto* const memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

namespace game::lockstep {
namespace {

struct Position {
  FPVector3 value;
  void Visit(Fields& fields) { fields("value", value); }
};
struct Velocity {
  FPVector3 value;
  void Visit(Fields& fields) { fields("value", value); }
};

class BenchRules : public test::TestRules {
 public:
  BenchRules() { components.Add<Position, Velocity>(); }
  Systems CreateSystems(const BattleSetup&) const override { return {}; }
};

struct World {
  // Declared before the frame, which is built from it and destroyed first.
  Simulation simulation{std::make_shared<BenchRules>(), test::StartWith(1)};
  Frame frame{simulation};
};

constexpr int kEntities = 100'000;

// The measure for the walks below.
void PlainArrays(benchmark::State& state) {
  std::vector<Position> positions(kEntities);
  const std::vector<Velocity> velocities(kEntities, Velocity{{1, 2, 3}});
  for (auto _ : state) {
    for (int i = 0; i < kEntities; ++i) positions[i].value += velocities[i].value;
    // Makes the compiler treat the written positions as read; otherwise it could drop or merge
    // rounds.
    benchmark::ClobberMemory();
  }
  state.SetItemsProcessed(state.iterations() * kEntities);
}
BENCHMARK(PlainArrays);

// Writes one of two components; with an argument, other entities lie between them.
void Walk(benchmark::State& state) {
  World world;
  for (int i = 0; i < kEntities; ++i) {
    // With 1 as the argument, 200,000 entities have a Position and half of them match the filter;
    // the items counted below are still the 100,000 matches.
    for (int other = 0; other < state.range(0); ++other) world.frame.Set(world.frame.Create(), Position{});
    const auto entity = world.frame.Create();
    world.frame.Set(entity, Position{});
    world.frame.Set(entity, Velocity{{1, 2, 3}});
  }
  for (auto _ : state) {
    for (auto [entity, position, velocity] : world.frame.Filter<Position, Velocity>()) position.value += velocity.value;
    benchmark::ClobberMemory();
  }
  state.SetItemsProcessed(state.iterations() * kEntities);
}
BENCHMARK(Walk)->Arg(0)->Arg(1);

void GetByReference(benchmark::State& state) {
  World world;
  std::vector<EntityRef> entities;
  for (int i = 0; i < 4096; ++i) {
    entities.push_back(world.frame.Create());
    world.frame.Set(entities.back(), Velocity{{i, 0, 0}});
  }
  for (auto _ : state) {
    FP sum;
    for (const auto entity : entities) sum += world.frame.Get<Velocity>(entity)->value.x;
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * 4096);
}
BENCHMARK(GetByReference);

// As large as a full battle: some thousand entities with a dozen components.
struct Battle : World {
  Battle() {
    for (int i = 0; i < 4000; ++i) {
      const auto entity = test::MakeWalker(frame, i);
      frame.Set(entity, Position{});
      frame.Set(entity, Velocity{});
      if (i % 4 == 0) frame.Set(entity, test::Heavy{});
    }
  }
};

void CopyFrame(benchmark::State& state) {
  Battle battle;
  Frame copy(battle.simulation);
  for (auto _ : state) copy.CopyFrom(battle.frame);
  // The size of the saved form stands in for the frame's own, which makes the rate comparable with
  // PlainCopy. This runs after the timing has ended.
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(battle.simulation.Save(battle.frame).size()));
}
BENCHMARK(CopyFrame);

void PlainCopy(benchmark::State& state) {
  Battle battle;
  const auto bytes = battle.simulation.Save(battle.frame);
  auto copy = bytes;
  for (auto _ : state) {
    std::memcpy(copy.data(), bytes.data(), bytes.size());
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(bytes.size()));
}
BENCHMARK(PlainCopy);

void SaveFrame(benchmark::State& state) {
  Battle battle;
  for (auto _ : state) benchmark::DoNotOptimize(battle.simulation.Save(battle.frame));
}
BENCHMARK(SaveFrame);

void Checksum(benchmark::State& state) {
  Battle battle;
  for (auto _ : state) benchmark::DoNotOptimize(battle.frame.CalculateChecksum());
}
BENCHMARK(Checksum);

// A tick that does a bit of everything, without any allocation once the battle runs.
struct TickSystem : System, test::ISignalOnShock, IOnRemoved<test::Mark> {
  void Update(Frame& frame) override {
    for (auto [entity, position, velocity] : frame.Filter<Position, Velocity>()) {
      position.value += velocity.value;
      // Spreads the costly part over 16 frame numbers: index 35 leaves 3, so it goes on at numbers
      // 3, 19 and 35.
      if (entity.index % 16 != frame.Number() % 16) continue;
      if (auto* const bag = frame.Get<test::Bag>(entity)) {
        const auto items = frame.Resolve(bag->items);
        for (int i = 0; i < 8; ++i) items.Add(i);
        // The list is emptied and the prices are freed in the tick that filled them, so neither
        // grows from tick to tick.
        items.Clear();
        frame.Allocate(bag->prices).Set(entity.index, position.value.x);
        frame.Free(bag->prices);
      }
      const auto hit = frame.Create();
      // Without a Position the hit stays out of the walk above, though it has a Velocity.
      frame.Set(hit, Velocity{});
      frame.Set(hit, test::Mark{});
      frame.Signal(&test::ISignalOnShock::OnShock, entity, FP(1));
    }
    // Clears away the hits of this tick, so that the number of entities stays level.
    for (auto [entity, mark] : frame.Filter<test::Mark>()) frame.Destroy(entity);
  }
  void OnShock(Frame& frame, EntityRef entity, FP) override { frame.Raise<test::EventOnGone>(entity); }
  void OnRemoved(Frame& frame, EntityRef, test::Mark&) override { ++frame.Globals<test::Globals>().removals; }
};

class TickRules : public BenchRules {
  Systems CreateSystems(const BattleSetup&) const override { return MakeSystems<TickSystem>(); }
};

void Tick(benchmark::State& state) {
  Simulation simulation(std::make_shared<TickRules>(), test::StartWith(1));
  Frame frame(simulation);
  for (int i = 0; i < 4000; ++i) {
    const auto entity = test::MakeWalker(frame, i);
    frame.Set(entity, Position{});
    frame.Set(entity, Velocity{{1, 0, 0}});
  }
  // Lets buffers grow before the count starts: allocations made while building the battle and in
  // these ticks are left out.
  for (int i = 0; i < 100; ++i) simulation.Advance(frame);
  s_allocations = 0;
  for (auto _ : state) simulation.Advance(frame);
  // The total over the measured ticks, not a mean per tick.
  state.counters["allocations"] = static_cast<double>(s_allocations);
}
BENCHMARK(Tick);

}  // namespace
}  // namespace game::lockstep
