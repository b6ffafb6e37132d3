/*
 * Carries a battle's frames forward one tick at a time and turns them into bytes and back. The
 * constructor lays the tree of systems out in one list, whose order then rules starting, updating
 * and the calling of component handlers. Advance takes in the inputs and runs that list, catching
 * the errors of each system by itself. A frame holds just the places of player records, which lie
 * in the simulation, so Save writes the records next to the frame's memory and Load takes them in
 * anew.
 */
#include "platform/lockstep/simulation.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game::lockstep {
namespace {

std::int32_t CheckedPlayerCount(std::int32_t count, const Rules& rules) {
  if (count < 1 || count > rules.mostPlayers) throw ArgumentOutOfRangeException("playerCount");
  return count;
}

}  // namespace

// The members are set up in the order of their declaration: the rules come first because the
// others read them, and the player count is checked before the commands are sized by it. The
// player records begin with a blank one, so that place 0 in a frame means that no data has come.
Simulation::Simulation(std::shared_ptr<const Rules> rules, const BattleStart& start, Log log)
    : _rules(std::move(rules)),
      _setup(_rules->ReadSetup(start.setup)),
      _playerCount(CheckedPlayerCount(start.playerCount, *_rules)),
      _log(std::move(log)),
      _ownedSystems(_rules->CreateSystems(*_setup)),
      _systemsByType(detail::TypeCount()),
      _signals(detail::TypeCount()),
      _players(1),
      _commands(static_cast<std::size_t>(_playerCount)) {
  AddSystems(_ownedSystems, nullptr);
  if (_systems.size() > kMostSystems) throw NotSupportedException("There are too many systems.");
  // Every component type gets an entry in both lists, even without handlers, since they are looked
  // up by the type's index. A type has both casts or neither: only the first is tested.
  for (const auto& type : _rules->components.All()) {
    auto& onAdded = _onAdded.emplace_back();
    auto& onRemoved = _onRemoved.emplace_back();
    if (!type.asOnAdded) continue;
    for (auto* const system : _systems) {
      if (auto* const handler = type.asOnAdded(*system)) onAdded.push_back({system, handler});
      if (auto* const handler = type.asOnRemoved(*system)) onRemoved.push_back({system, handler});
    }
  }
}

Simulation::~Simulation() = default;

// A group comes right before its members, at any depth. The systems A, a group G with member B,
// and C get the indexes 0, 1, 2 and 3 in the order A, G, B, C. The list holds plain pointers; the
// tree keeps the ownership.
void Simulation::AddSystems(const Systems& systems, const System* group) {
  for (const auto& system : systems) {
    system->_group = group;
    system->_index = static_cast<std::int32_t>(_systems.size());
    _systems.push_back(system.get());
    if (const auto* const inner = dynamic_cast<const SystemGroup*>(system.get())) AddSystems(inner->Members(), inner);
  }
}

// Reads the exception being handled, so it has to be called from within a catch block.
void Simulation::Report(const char* place) const {
  if (_log) _log(Severity::Error, Format("Error in {0}: {1}", place, Describe(std::current_exception())));
}

void Simulation::Report(const System& system) const { Report(ClassNameOf(system).c_str()); }

void Simulation::Advance(Frame& frame, std::span<const Input> inputs) {
  _events.Clear();
  if (frame.Number() == 0)
    for (auto* const system : _systems) {
      // Runs for systems that are off too, and while the frame's number is still 0.
      Guard(*system, [&] { system->OnInit(frame); });
      frame.Commit();
    }

  ++frame.Head().number;
  TakeIn(frame, inputs);
  for (auto* const system : _systems) {
    // Asked right before each system's turn, not once for the whole tick.
    if (!frame.IsEnabledInHierarchy(*system)) continue;
    Guard(*system, [&] { system->Update(frame); });
    frame.Commit();
    if (_onSystemRan) _onSystemRan(*system);
  }
}

void Simulation::TakeIn(Frame& frame, std::span<const Input> inputs) {
  // A command lasts for one tick. If a player has several among the inputs, the last one stays.
  for (auto& command : _commands) command.reset();
  std::uint64_t sent = 0;
  for (const auto& input : inputs) {
    const auto index = input.player.Index();
    if (index < 0 || index >= _playerCount) continue;
    const auto player = std::uint64_t{1} << index;
    switch (input.kind) {
      case InputKind::Connected: frame.Head().connected |= player; break;
      case InputKind::Disconnected: frame.Head().connected &= ~player; break;
      case InputKind::Command: _commands[static_cast<std::size_t>(index)] = _rules->commands.Read(input.bytes); break;
      case InputKind::PlayerData:
        Guard("the data of a player", [&] {
          TakeInPlayer(frame, input);
          // Not reached if the data couldn't be read, so such data raises no signal.
          sent |= player;
        });
        break;
    }
  }
  // The signals wait until all inputs are in, so a handler sees the new data of every player. They
  // go by rising index, once per player: data from 2, then 0, then 2 again sets bits 0 and 2, and
  // signals 0, then 2.
  for (std::int32_t i = 0; i < _playerCount; ++i)
    if (sent >> i & 1)
      Guard("OnPlayerDataSet", [&] { frame.Signal(&ISignalOnPlayerDataSet::OnPlayerDataSet, PlayerRef(i)); });
  frame.Commit();
}

// Appends a record and never replaces one, because other frames of this simulation may still name
// the old one. If reading fails, the frame goes on naming the record it had.
void Simulation::TakeInPlayer(Frame& frame, const Input& input) {
  auto setup = _rules->ReadPlayer(frame, input.player, input.bytes);
  frame._players[input.player.Index()] = static_cast<std::int32_t>(_players.size());
  _players.push_back({input.actor, input.bytes, std::move(setup)});
}

// Covers the names, sizes and order of the component types: each step multiplies what came before,
// so two types that change places give another number.
std::uint64_t Simulation::Fingerprint() const {
  std::uint64_t fingerprint = _rules->globals.size;
  for (const auto& type : _rules->components.All().subspan(1))
    fingerprint = (fingerprint + AssetIdOf(type.type.Name()) + type.size) * 31;
  return fingerprint;
}

std::vector<std::uint8_t> Simulation::Save(const Frame& frame, SerializeMode mode) const {
  detail::SnapshotBlocks blocks{mode, frame.Number(), frame.CalculateChecksum(), {}, Fingerprint(), {}};
  for (std::int32_t i = 0; i < _playerCount; ++i) {
    if (!frame._players[i]) continue;
    const auto& player = _players[static_cast<std::size_t>(frame._players[i])];
    blocks.players.push_back({0, PlayerRef(i), InputKind::PlayerData, player.actor, player.bytes});
  }
  // A view of the frame's own memory, which Join copies.
  const auto memory = frame._storage.Bytes();
  blocks.memory = {reinterpret_cast<const std::uint8_t*>(memory.data()), memory.size()};
  return blocks.Join();
}

// The fingerprint and the checksum are checked before anything is written, so bytes that fail them
// leave the frame as it was.
void Simulation::Load(Frame& frame, std::span<const std::uint8_t> bytes) {
  const auto blocks = detail::SnapshotBlocks::Split(bytes);
  if (blocks.fingerprint != Fingerprint()) throw FormatException("The frame was saved by another version.");
  // Before the frame takes the memory: offsets in it are followed without a check.
  const auto memory = std::as_bytes(blocks.memory);
  if (detail::ChecksumOf(memory, blocks.number) != blocks.checksum)
    throw FormatException("Checksum of deserialized frame does not match checksum in the source data");
  frame._storage.SetBytes(memory);
  // The places that the frame held belong to this simulation's list, not to the snapshot. The
  // records are read after the memory is in place, since reading them is given the frame, and no
  // signal is raised for them.
  std::ranges::fill(frame._players, 0);
  for (const auto& player : blocks.players) {
    if (player.player.Index() >= _playerCount) throw FormatException("The snapshot names unknown players.");
    TakeInPlayer(frame, player);
  }
}

}  // namespace game::lockstep
