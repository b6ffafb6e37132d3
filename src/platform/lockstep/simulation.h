// Brings the frames of one battle from tick to tick.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <memory_resource>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/lockstep/event_list.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/input.h"
#include "platform/lockstep/rules.h"
#include "platform/lockstep/scratch.h"
#include "platform/lockstep/snapshot.h"

namespace game::lockstep {

class Simulation final {
 public:
  using Log = std::function<void(Severity severity, const std::string& text)>;

  Simulation(std::shared_ptr<const Rules> rules, const BattleStart& start, Log log = {});
  ~Simulation();
  Simulation(const Simulation&) = delete;
  Simulation& operator=(const Simulation&) = delete;

  // One tick: takes in what players sent about themselves, then runs the systems in their order. The first tick starts
  // the systems before. An error that escapes a system is logged, and the next system runs; so it is on every device.
  void Advance(Frame& frame, std::span<const Input> inputs = {});

  // Calls back after each system of a tick, to measure their times.
  void OnSystemRan(std::function<void(const System& system)> callback) { _onSystemRan = std::move(callback); }

  // Calls back for each event of the last tick, in their order.
  template <class Visitor>
  void ForEachEvent(Visitor visit) {
    _events.ForEach(visit);
  }

  // Frame::Serialize and Deserialize without compression.
  std::vector<std::uint8_t> Save(const Frame& frame, SerializeMode mode = SerializeMode::Raw) const;
  void Load(Frame& frame, std::span<const std::uint8_t> bytes);

  const Rules& GameRules() const { return *_rules; }
  const BattleSetup& Setup() const { return *_setup; }

 private:
  friend class Frame;

  struct Player {
    std::int32_t actor;
    std::vector<std::uint8_t> bytes;
    std::unique_ptr<PlayerSetup> setup;
  };
  using Handlers = std::vector<Frame::Handler>;

  void AddSystems(const Systems& systems, const System* group);
  // Errors are logged and go no further.
  template <class Place, class Function>
  void Guard(const Place& place, Function function) const {
    try {
      function();
    } catch (...) {
      Report(place);
    }
  }
  void Report(const char* place) const;
  void Report(const System& system) const;
  void TakeIn(Frame& frame, std::span<const Input> inputs);
  void TakeInPlayer(Frame& frame, const Input& input);
  std::uint64_t Fingerprint() const;

  const std::shared_ptr<const Rules> _rules;
  const std::unique_ptr<const BattleSetup> _setup;
  const std::int32_t _playerCount;
  const Log _log;
  std::function<void(const System& system)> _onSystemRan;
  const Systems _ownedSystems;

  std::pmr::monotonic_buffer_resource _signalMemory{32 << 10};  // a signal may be first raised late in a battle
  std::vector<System*> _systems;
  std::vector<System*> _systemsByType;         // the first of each type index, filled when it is first looked up
  std::vector<Handlers> _onAdded, _onRemoved;  // by component type
  std::vector<std::optional<std::pmr::vector<Frame::Handler>>> _signals;  // by type index, made when first raised
  std::vector<Player> _players;                     // all records ever taken in; frames name them by their place
  std::vector<std::unique_ptr<Command>> _commands;  // by player
  detail::EventList _events;
  Scratch<std::pair<std::uint32_t, std::int32_t>> _removing;  // types and entities whose removal is being told
};

}  // namespace game::lockstep
