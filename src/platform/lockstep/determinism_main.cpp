// Prints the checksum of each tick of some battles. Programs made by different compilers must print the same; see
// scripts/check_determinism.
#include <cstdio>

#include "platform/lockstep/march_game.h"
#include "platform/lockstep/test_game.h"

namespace game::lockstep {
namespace {

void Play(const std::shared_ptr<const Rules>& rules, const BattleStart& start, int ticks) {
  Simulation simulation(rules, start);
  Frame frame(simulation);
  while (frame.Number() < ticks) {
    simulation.Advance(frame);
    std::printf("%d %016llx\n", frame.Number(), static_cast<unsigned long long>(frame.Checksum()));
  }
}

}  // namespace
}  // namespace game::lockstep

int main() {
  using namespace game::lockstep;
  for (int seed = 0; seed < 5; ++seed) {
    Play(std::make_shared<test::TestRules>(), test::StartWith(seed), 300);
    Play(std::make_shared<test::MarchRules>(), test::StartMarch(seed), 1000);
  }
}
