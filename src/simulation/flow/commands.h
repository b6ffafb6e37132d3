// Commands that players send, and those about the battle itself. Each domain declares its own commands beside its
// systems; command_setup.cpp numbers them.
#pragma once

#include "platform/lockstep/command.h"
#include "platform/lockstep/system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class IExecutableCommand : public Command {
 public:
  // Whether the battle takes it in its present state: by default, only while it is fought.
  virtual bool CanExecute(const Frame& frame) const;
  // For the player who sent it. Its fields come from another device: nothing in them can be relied on.
  virtual void Execute(Frame&, PlayerRef) {}
};

// Steers a scripted battle. Any other battle refuses it, or a player could decide the battle with it.
class ScenarioCommand : public IExecutableCommand {
 public:
  bool CanExecute(const Frame& frame) const override;
};

// Runs the players' commands: at most one of each player in a tick.
class CommandProcessingSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// The player gives up. A bot takes over, unless the team has no players left. Before the battle nobody knows yet who
// they are, and one could give up for all.
struct SurrenderCommand : IExecutableCommand {
  void Execute(Frame& frame, PlayerRef player) override;
};

// A device has shown the end of the battle.
struct StopGameCommand : IExecutableCommand {
  bool CanExecute(const Frame& frame) const override;
  void Execute(Frame& frame, PlayerRef player) override;
};

// The checksum that the sender has computed; see checksums.h.
struct ChecksumBroadcastCommand : IExecutableCommand {
  std::int32_t FrameNumber = 0;
  std::uint64_t Checksum = 0;

  bool CanExecute(const Frame&) const override { return true; }
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

}  // namespace game::simulation
