// Bases of the tutorial's nodes.
#pragma once

#include <string>
#include <utility>

#include "platform/graph/graph.h"
#include "platform/lockstep/command.h"
#include "platform/lockstep/values.h"
#include "services/guidance/game_triggers.h"
#include "tutorial/ui/i_tutorial_window.h"

namespace game::lockstep {
class Frame;
class Session;
}  // namespace game::lockstep

namespace game::tutorial {

using graph::Branch;
using graph::ClassesOf;
using graph::EventNode;
using graph::Exit;
using graph::FlowNode;
using graph::GraphEvents;
using graph::Input;
using graph::Node;
using graph::Output;
using graph::ValueNode;
using graph::WaitingNode;

// Keeps the overlay loaded.
class WindowHold final : public Object {
 public:
  Task<Ref<ITutorialWindow>> Load(CancellationToken token);  // null when it can't be loaded
  void Release() { _resources.End(); }

 private:
  Subscription _resources;
};

// Has the overlay do something, and keeps it until the graph ends or comes here again.
class WindowNode : public WaitingNode {
 public:
  void OnEnd() override { _window.Release(); }

 protected:
  Task<> Run(CancellationToken token) final;
  virtual Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken token) = 0;

 private:
  WindowHold _window;
};

// Does one thing at once.
template <auto Action>
class Does final : public FlowNode {
 protected:
  void Run() override { Action(); }
};

// Ends when the trigger has fired, which may be at once.
Task<> WaitForTrigger(std::shared_ptr<GameTrigger> trigger, CancellationToken token);

void SendToBattle(const lockstep::Command& command);  // for the player at this device; nothing without a battle
lockstep::EntityRef FindSquad(const std::string& tag);

void RegisterEventNodes();
void RegisterGeneralNodes();
void RegisterWindowNodes();
void RegisterHudNodes();
void RegisterBattleNodes();
void RegisterSceneNodes();
void RegisterBlockerNodes();

// All of them, with the triggers that they wait for.
void RegisterNodes();

}  // namespace game::tutorial
