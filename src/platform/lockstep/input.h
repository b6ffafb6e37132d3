// Input, which enters a battle from outside, tick by tick.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/lockstep/values.h"

namespace game {
class Fields;
}

namespace game::lockstep {

enum class InputKind : std::uint8_t { PlayerData, Command, Connected, Disconnected };

struct Input {
  std::int32_t tick = 0;
  PlayerRef player;
  InputKind kind = InputKind::Command;
  std::int32_t actor = 0;           // of player data: who sent it, said by the source and not by the sender
  std::vector<std::uint8_t> bytes;  // of player data and commands
  void Visit(Fields& fields);
};

struct BattleStart {
  std::int32_t playerCount = 1;
  std::vector<std::uint8_t> setup;  // see Rules::ReadSetup
  void Visit(Fields& fields);
};

// Decides for all clients of a battle what belongs to which tick. It waits for no slow client and forgets nothing, so
// that one that comes back with a snapshot can catch up.
class IInputSource {
 public:
  virtual ~IInputSource() = default;

  virtual BattleStart Start() const = 0;
  // The inputs of a tick, good until the next call; nothing as long as something may still be added to them.
  virtual std::optional<std::span<const Input>> InputsOf(std::int32_t tick) = 0;
  // Ticks that are decided already. A client that lags behind catches up.
  virtual std::int32_t LastTick() const = 0;
  // Enters the battle at the next tick that isn't decided; commands of one player at one tick each.
  virtual void Send(Input input) = 0;
};

// All that a battle needs to run again.
struct Recording {
  BattleStart start;
  std::int32_t lastTick = 0;
  std::vector<Input> inputs;  // by rising tick
  void Visit(Fields& fields);
};

// For clients of this process: a tick is decided when the first of them asks for it.
class LocalInputSource : public IInputSource {
 public:
  explicit LocalInputSource(BattleStart start) : _recording{std::move(start), 0, {}} {}

  BattleStart Start() const override { return _recording.start; }
  std::optional<std::span<const Input>> InputsOf(std::int32_t tick) override;
  std::int32_t LastTick() const override { return _recording.lastTick; }
  void Send(Input input) override;

  const Recording& Record() const { return _recording; }

 private:
  Recording _recording;
  std::vector<Input> _waiting;
};

// Runs a recording. What is sent to it is dropped.
class ReplayInputSource : public IInputSource {
 public:
  explicit ReplayInputSource(Recording recording) : _recording(std::move(recording)) {}

  BattleStart Start() const override { return _recording.start; }
  std::optional<std::span<const Input>> InputsOf(std::int32_t tick) override;
  std::int32_t LastTick() const override { return 0; }  // at its own pace, never in a hurry
  void Send(Input) override {}

 private:
  const Recording _recording;
};

}  // namespace game::lockstep
