#include <benchmark/benchmark.h>

#include "simulation/testing/test_firing_range.h"

namespace game::simulation {
namespace {

// Three hundred soldiers who shoot at each other and don't die.
void TickOfAFight(benchmark::State& state) {
  test::FiringRange field;
  for (int i = 0; i < 100; ++i) {
    const auto squad = field.PlaceSquad(i % 2, {i % 10 * 10 - 50, 0, i / 10 * 5 - 60});
    for (const auto unit : field.Units(squad)) {
      auto& damageable = *field.frame.Get<Damageable>(unit);
      damageable.health = damageable.maxHealthBase = 10'000'000;
    }
  }
  for (int i = 0; i < 100; ++i) field.Advance();
  for (auto _ : state) field.Advance();
}
BENCHMARK(TickOfAFight);

}  // namespace
}  // namespace game::simulation
