// Gives a battle what peers could send. Whatever it is, two devices come to the same frame, and nothing breaks.
//
//   build/sanitize/src/simulation/simulation_fuzz [FOLDER_OF_INPUTS]
#include <cstdlib>

#include "platform/core/errors.h"
#include "simulation/test_battle.h"

namespace game::simulation {
namespace {

struct Device {
  Device(const std::shared_ptr<const BattleRules>& rules, const BattleStart& start)
      : simulation(rules, start), frame(simulation) {}
  Simulation simulation;
  Frame frame;
};

class Fuzzer {
 public:
  Fuzzer() {
    _first.simulation.Advance(_first.frame);
    std::vector<Input> players;
    for (int i = 0; i < 3; ++i)
      players.push_back(test::PlayerDataOf(i, test::MakePlayer(static_cast<std::uint8_t>(i % 2 + 1))));
    _first.simulation.Advance(_first.frame, players);
    _begun = _first.simulation.Save(_first.frame);
  }

  // The first byte says what the others are.
  void Send(std::span<const std::uint8_t> bytes) {
    if (bytes.empty()) return;
    const auto kind = bytes[0] % 3;
    const std::vector<std::uint8_t> sent(bytes.begin() + 1, bytes.end());
    if (kind == 2) return ReadSetup(sent);
    const Input input{.player = PlayerRef(bytes[0] / 3 % 4),
                      .kind = kind ? InputKind::Command : InputKind::PlayerData,
                      .bytes = sent};
    for (auto* const device : {&_first, &_second}) {
      device->simulation.Load(device->frame, _begun);
      device->simulation.Advance(device->frame, {&input, 1});
      device->simulation.Advance(device->frame);
    }
    if (_first.frame.Checksum() != _second.frame.Checksum()) std::abort();
  }

 private:
  static BattleStart Start() {
    auto config = test::MakeConfig();
    config.isNewTutorial = true;
    return {3, ToBytes(config)};
  }
  void ReadSetup(const std::vector<std::uint8_t>& bytes) const {
    try {
      _rules->ReadSetup(bytes);
    } catch (const FormatException&) {  // refused
    }
  }

  const std::shared_ptr<const BattleRules> _rules = std::make_shared<BattleRules>(test::LoadAssets());
  Device _first{_rules, Start()};
  Device _second{_rules, Start()};
  std::vector<std::uint8_t> _begun;
};

}  // namespace
}  // namespace game::simulation

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static game::simulation::Fuzzer fuzzer;
  fuzzer.Send({data, size});
  return 0;
}
