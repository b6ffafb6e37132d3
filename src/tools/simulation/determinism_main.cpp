// Plays battles and prints the checksum of every tick. Programs made by different compilers must print the same, and
// within a program it must not matter how a device comes to a frame; see scripts/check_determinism.
//
//   simulation_determinism FILE    keeps a snapshot in the file, or goes on from the one that is there
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <map>

#include "platform/core/fields.h"
#include "platform/lockstep/dump.h"
#include "platform/lockstep/session.h"
#include "platform/testing/distant_input_source.h"
#include "platform/testing/march_game.h"
#include "platform/testing/test_game.h"
#include "simulation/testing/test_battle.h"

namespace game::simulation {
namespace {

using Bytes = std::vector<std::uint8_t>;
using Checksums = std::map<std::int32_t, std::uint64_t>;

constexpr std::int32_t kTicks = 200;
constexpr std::int32_t kSnapshotTick = 100;

// Compares a frame with the checksum kept for its tick. A difference prints the whole frame and
// ends the program with 1. The tick must have an entry, as at() throws without one.
void Expect(const Checksums& checksums, const Frame& frame, const char* way) {
  if (checksums.at(frame.Number()) == frame.CalculateChecksum()) return;
  std::fprintf(stderr, "Tick %d %s comes to another frame:\n%s\n", frame.Number(), way, DumpFrame(frame).c_str());
  std::exit(1);
}

// What the other ways of playing are measured against: the checksums seen while playing together,
// the inputs that led to them, and a snapshot from the middle.
struct Battle {
  std::shared_ptr<const Rules> rules;
  Recording recording;
  Checksums checksums;
  Bytes snapshot;
};

// Four clients, near and far, and one that comes later with a snapshot.
Battle PlayTogether(const std::shared_ptr<const BattleRules>& rules, std::int32_t seed) {
  auto config = test::MakeConfig(seed);
  config.isNewTutorial = true;
  const auto hub = std::make_shared<LocalInputSource>(BattleStart{4, ToBytes(config)});
  const auto dispatcher = New<EventDispatcher>();
  Battle battle{rules, {}, {}, {}};
  // The clients share one dispatcher, so this one handler hears them all.
  const auto watch = dispatcher->simulated.Subscribe([&](Session& session) {
    const auto& frame = session.VerifiedFrame();
    // The first report of a tick stores its checksum, and each later report of that tick is
    // compared with it.
    if (battle.checksums.try_emplace(frame.Number(), frame.CalculateChecksum()).second) return;
    Expect(battle.checksums, frame, "on another client");
  });
  std::vector<std::shared_ptr<IInputSource>> sources{hub};
  for (const int delay : {2, 5, 11, 1})
    sources.push_back(std::make_shared<lockstep::test::DistantInputSource>(hub, delay));
  std::vector<std::unique_ptr<Session>> clients;
  const auto join = [&](Bytes snapshot) {
    // The size is read before the client is added, so clients take the sources in order: the hub
    // itself, then delays 2, 5 and 11, and delay 1 for the late one.
    clients.push_back(std::make_unique<Session>(rules, sources[clients.size()], dispatcher,
                                                SessionOptions{.snapshot = std::move(snapshot)}));
  };
  for (int i = 0; i < 4; ++i) join({});

  Random random(seed);
  while (hub->LastTick() < kTicks) {
    // Inputs are drawn from the first client's verified frame, and each is sent through the source
    // at its player's index.
    for (auto& input : test::RandomInputs(rules->commands, clients[0]->VerifiedFrame(), kTicks - 20, random))
      sources[static_cast<std::size_t>(input.player.Index())]->Send(std::move(input));
    // The hub may stay at tick 100 for several rounds, so the count of clients lets only one more
    // join. The test is for equality: a step that passed over tick 100 would leave the snapshot
    // empty.
    if (hub->LastTick() == kSnapshotTick && clients.size() == 4) join(battle.snapshot = clients[0]->Snapshot());
    for (const auto& client : clients) client->Update(std::chrono::milliseconds(51));
  }
  battle.recording = hub->Record();
  return battle;
}

struct Device {
  explicit Device(const Battle& battle) : simulation(battle.rules, battle.recording.start) {}
  Simulation simulation;
  // Built from the simulation, which must therefore stay declared above it.
  Frame frame{simulation};
};

// A device that is restored has new systems, which know nothing but the snapshot.
void Replay(const Battle& battle, const char* way, const Bytes& snapshot, bool restoresEveryTick) {
  auto device = std::make_unique<Device>(battle);
  if (!snapshot.empty()) device->frame.Deserialize(snapshot);
  ReplayInputSource source(battle.recording);
  // Asks for the inputs of the tick after the frame's own, so a device that starts from a snapshot
  // goes on in the middle of the recording. The loop ends where the recording has no more.
  while (const auto inputs = source.InputsOf(device->frame.Number() + 1)) {
    device->simulation.Advance(device->frame, *inputs);
    Expect(battle.checksums, device->frame, way);
    if (!restoresEveryTick) continue;
    const auto saved = device->simulation.Save(device->frame);
    device = std::make_unique<Device>(battle);
    device->simulation.Load(device->frame, saved);
  }
}

// The snapshot that the first program has kept in the file.
Bytes ShareSnapshot(const char* path, const Bytes& own) {
  std::ifstream file(path, std::ios::binary);
  if (file) return Bytes(std::istreambuf_iterator<char>(file), {});
  std::ofstream(path, std::ios::binary)
      .write(reinterpret_cast<const char*>(own.data()), static_cast<std::streamsize>(own.size()));
  return own;
}

void PlayBattle(std::int32_t seed, const char* snapshotPath) {
  auto battle = PlayTogether(std::make_shared<BattleRules>(test::LoadAssets()), seed);
  // The recording is turned into bytes and read back, so the replays below run on what was read.
  BitStream written(1 << 20);
  written.Serialize(battle.recording);
  FromBytes(written.Written(), battle.recording);
  Replay(battle, "from the recording", {}, false);
  // If this run alone differs, a system keeps something between ticks that Save and Load do not
  // carry over.
  Replay(battle, "restored at every tick", {}, true);
  if (snapshotPath)
    Replay(battle, "from another program's snapshot", ShareSnapshot(snapshotPath, battle.snapshot), false);
  // The map is sorted by tick, so the lines come in the same order in each program.
  for (const auto& [tick, checksum] : battle.checksums)
    std::printf("%d %016llx\n", tick, static_cast<unsigned long long>(checksum));
}

// Nothing is compared in here. The printed lines count only when the outputs of programs are
// compared.
void PlayAlone(const std::shared_ptr<const Rules>& rules, const BattleStart& start, int ticks) {
  Simulation simulation(rules, start);
  Frame frame(simulation);
  while (frame.Number() < ticks) {
    simulation.Advance(frame);
    std::printf("%d %016llx\n", frame.Number(), static_cast<unsigned long long>(frame.CalculateChecksum()));
  }
}

}  // namespace
}  // namespace game::simulation

int main(int argc, char** argv) {
  using namespace game::simulation;
  for (int seed = 0; seed < 2; ++seed) {
    // The file holds a single snapshot, so only seed 0 uses it. Seed 1 would read the snapshot of
    // another battle and fail against its own checksums.
    PlayBattle(seed, seed == 0 && argc > 1 ? argv[1] : nullptr);
    PlayAlone(std::make_shared<game::lockstep::test::TestRules>(), game::lockstep::test::StartWith(seed), 100);
    PlayAlone(std::make_shared<game::lockstep::test::MarchRules>(), game::lockstep::test::StartMarch(seed), 150);
  }
}
