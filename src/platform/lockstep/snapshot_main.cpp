// Runs a battle, prints the checksums of its second half and leaves a snapshot of its middle in the file that it is
// given. When the file exists, it goes on from there, and must print the same; see scripts/check_determinism.
#include <cstdio>
#include <fstream>
#include <iterator>

#include "platform/lockstep/test_game.h"

int main(int, char** arguments) {
  using namespace game::lockstep;
  constexpr std::int32_t kMiddle = 150;
  Simulation simulation(std::make_shared<test::TestRules>(), test::StartWith(1));
  Frame frame(simulation);
  std::ifstream existing(arguments[1], std::ios::binary);
  if (existing) {
    const std::vector<char> bytes{std::istreambuf_iterator(existing), {}};
    simulation.Load(frame, {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
  } else {
    while (frame.Number() < kMiddle) simulation.Advance(frame);
    const auto bytes = simulation.Save(frame);
    std::ofstream(arguments[1], std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  }
  while (frame.Number() < 2 * kMiddle) {
    simulation.Advance(frame);
    std::printf("%d %016llx\n", frame.Number(), static_cast<unsigned long long>(frame.Checksum()));
  }
}
