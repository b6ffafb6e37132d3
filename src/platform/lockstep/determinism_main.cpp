// Prints the checksum of each tick of some battles. Programs made by different compilers must print the same; see
// scripts/check_determinism.
#include <cstdio>

#include "platform/lockstep/test_game.h"

int main() {
  using namespace game::lockstep;
  for (int seed = 0; seed < 5; ++seed) {
    Simulation simulation(std::make_shared<test::TestRules>(), test::StartWith(seed));
    Frame frame(simulation);
    while (frame.Number() < 300) {
      simulation.Advance(frame);
      std::printf("%d %d %016llx\n", seed, frame.Number(), static_cast<unsigned long long>(frame.Checksum()));
    }
  }
}
