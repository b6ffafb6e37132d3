// Gives a battle what broken or hostile devices could send. Whatever it is, two devices come to the same frame, and
// nothing breaks.
//
//   build/sanitize/src/simulation/simulation_fuzz [FOLDER_OF_INPUTS]
#include <cstdlib>

#include "platform/core/errors.h"
#include "simulation/test_battle.h"

namespace game::simulation {
namespace {

class Device {
 public:
  Device(const std::shared_ptr<const BattleRules>& rules, const BattleStart& start) : _simulation(rules, start) {
    std::vector<Input> players;
    for (int i = 0; i < 3; ++i)
      players.push_back(test::PlayerDataOf(i, test::MakePlayer(static_cast<std::uint8_t>(i % 2 + 1))));
    _simulation.Advance(_begun, players);
  }
  std::uint64_t ChecksumAfter(const Input& input) {
    _frame.CopyFrom(_begun);
    _simulation.Advance(_frame, {&input, 1});
    _simulation.Advance(_frame);
    return _frame.CalculateChecksum();
  }
  const Frame& Begun() const { return _begun; }

 private:
  Simulation _simulation;
  Frame _begun{_simulation};
  Frame _frame{_simulation};
};

class Fuzzer {
 public:
  // Takes a record as players send it, chosen by the first two bytes, and changes it: each three bytes say where and
  // into what. What is left over cuts it.
  void Send(std::span<const std::uint8_t> changes) {
    if (changes.size() < 2) return;
    const auto kind = changes[0] % 4;
    auto bytes = kind == 0 ? _start.setup : kind == 1 ? ToBytes(test::MakePlayer(1)) : CommandBytes(changes[1]);
    changes = changes.subspan(2);
    for (; changes.size() >= 3 && !bytes.empty(); changes = changes.subspan(3))
      bytes[(changes[0] * 256u + changes[1]) % bytes.size()] = changes[2];
    if (!changes.empty()) bytes.resize(changes[0] % (bytes.size() + 1));

    if (kind == 0) return ReadSetup(bytes);
    const Input input{.player = PlayerRef(0),
                      .kind = kind == 1 ? InputKind::PlayerData : InputKind::Command,
                      .bytes = std::move(bytes)};
    if (_first.ChecksumAfter(input) != _second.ChecksumAfter(input)) std::abort();
  }

 private:
  static BattleStart Start() {
    auto config = test::MakeConfig();
    config.isNewTutorial = true;
    return {3, ToBytes(config)};
  }
  std::vector<std::uint8_t> CommandBytes(std::uint8_t choice) const {
    Random random(choice);
    return test::RandomCommand(_rules->commands, _first.Begun(), random);
  }
  void ReadSetup(const std::vector<std::uint8_t>& bytes) const {
    try {
      _rules->ReadSetup(bytes);
    } catch (const FormatException&) {  // refused
    }
  }

  const std::shared_ptr<const BattleRules> _rules = std::make_shared<BattleRules>(test::LoadAssets());
  const BattleStart _start = Start();
  Device _first{_rules, _start};
  Device _second{_rules, _start};
};

}  // namespace
}  // namespace game::simulation

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static game::simulation::Fuzzer fuzzer;
  fuzzer.Send({data, size});
  return 0;
}
