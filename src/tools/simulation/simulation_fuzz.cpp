// Gives a battle what broken or hostile devices could send. Whatever it is, two devices come to the same frame, and
// nothing breaks.
//
//   build/sanitize/src/tools/simulation/simulation_fuzz [FOLDER_OF_INPUTS]
#include <cstdlib>

#include "platform/core/errors.h"
#include "simulation/testing/test_battle.h"

namespace game::simulation {
namespace {

using Bytes = std::vector<std::uint8_t>;

// In a battle of three, which the first player joins last.
class Device {
 public:
  Device(const std::shared_ptr<const BattleRules>& rules, const Bytes& setup) : _simulation(rules, {3, setup}) {
    const Input others[] = {test::PlayerDataOf(1, test::MakePlayer(2)), test::PlayerDataOf(2, test::MakePlayer(1))};
    _simulation.Advance(_waiting, others);
    ChecksumAfter(test::PlayerDataOf(0, test::MakePlayer(1)));
    _begun.CopyFrom(_frame);
  }
  std::uint64_t ChecksumAfter(const Input& input) {
    _frame.CopyFrom(input.kind == InputKind::PlayerData ? _waiting : _begun);
    _simulation.Advance(_frame, {&input, 1});
    for (int i = 0; i < 4; ++i) _simulation.Advance(_frame);
    return _frame.CalculateChecksum();
  }
  const Frame& Begun() const { return _begun; }

 private:
  Simulation _simulation;
  Frame _waiting{_simulation};
  Frame _begun{_simulation};
  Frame _frame{_simulation};
};

// Each three bytes say where and into what. What is left over cuts the record.
Bytes Changed(Bytes record, std::span<const std::uint8_t> changes) {
  for (; changes.size() >= 3; changes = changes.subspan(3))
    record[(changes[0] * 256u + changes[1]) % record.size()] = changes[2];
  if (changes.size() == 2) record.resize((changes[0] * 256u + changes[1]) % (record.size() + 1));
  return record;
}

class Fuzzer {
 public:
  // The first two bytes choose a record as players send it, the others change it.
  void Send(std::span<const std::uint8_t> bytes) {
    if (bytes.size() < 2) return;
    const auto choice = bytes[0] % 64;
    const auto changes = bytes.subspan(2);
    if (choice == 0) return Start(Changed(_setup, changes));

    Random random(bytes[1]);
    const bool isCommand = choice <= _rules->commands.Count() + 1;  // the last number is no command's
    const auto record = isCommand ? test::RandomCommand(_rules->commands, choice, _first.Begun(), random)
                                  : ToBytes(test::MakePlayer(1));
    const Input input{.player = PlayerRef(0),
                      .kind = isCommand ? InputKind::Command : InputKind::PlayerData,
                      .bytes = Changed(record, changes)};
    if (_first.ChecksumAfter(input) != _second.ChecksumAfter(input)) std::abort();
  }

 private:
  static Bytes Setup() {
    auto config = test::MakeConfig();
    config.isNewTutorial = true;
    return ToBytes(config);
  }
  void Start(const Bytes& setup) const {
    try {
      Device device(_rules, setup);
      device.ChecksumAfter({.player = PlayerRef(0), .bytes = _rules->commands.Write(SurrenderCommand())});  // to a bot
    } catch (const FormatException&) {                                                                      // refused
    }
  }

  const std::shared_ptr<const BattleRules> _rules = std::make_shared<BattleRules>(test::LoadAssets());
  const Bytes _setup = Setup();
  Device _first{_rules, _setup};
  Device _second{_rules, _setup};
};

}  // namespace
}  // namespace game::simulation

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static game::simulation::Fuzzer fuzzer;
  fuzzer.Send({data, size});
  return 0;
}
