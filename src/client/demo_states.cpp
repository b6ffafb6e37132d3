/*
 * Defines a small flow of states to exercise the controllers tree. The lobby waits a second and
 * then queues the daily reward and the battle with one instruction. The battle runs an inner state
 * machine over three named stages, and goes back once that machine has ended. RegisterDemoStates
 * has to fill the container before a resolver built from it is given to FirstDemoState.
 */
#include "client/demo_states.h"

#include <string>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/logging/log_manager.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;

const LoggerOf<class BattleStageState> s_log;

// A stage of a battle: it lasts a while, then the one before it in the history runs.
class BattleStageState : public Implements<IStateController<std::string>> {
 public:
  Task<> OnStart(std::string stage, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    s_log.Information("The battle's stage is now {0}", stage);
    // Nothing is awaited here; the stage's duration comes from Execute.
    return CompletedTask();
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    // The token goes into the delay, so a cancelled client needn't wait out the second.
    co_await Delay(1s, token);
    co_return StateMachineInstruction::GoBack;
  }
};

// Has a state machine of its own.
class BattleState : public Implements<IStateController<>> {
 public:
  explicit BattleState(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    // All three entries use one class and differ only in the string that reaches OnStart.
    const auto stages = StateMachineInstruction::GoToMany({GoTo<BattleStageState>(_resolver, "deployment"),
                                                           GoTo<BattleStageState>(_resolver, "combat"),
                                                           GoTo<BattleStageState>(_resolver, "result")});
    // The inner machine is created among this state's children and gets the same token, so
    // cancelling the client reaches the stages too.
    co_await RunToDispose(Create<StateMachineController>(children, _resolver), StateMachinePayload(stages), token);
    co_return StateMachineInstruction::GoBack;
  }

 private:
  std::shared_ptr<Resolver> _resolver;
};

// Shows itself only when there is something to give.
class DailyRewardState : public Implements<IStateController<>, IOnDemandController<InstructionPtr>> {
 public:
  bool ShouldControllerRun() override { return false; }
  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(StateMachineInstruction::GoBack);
  }
};

class LobbyState : public Implements<IStateController<>> {
 public:
  explicit LobbyState(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    co_await Delay(1s, token);
    co_return StateMachineInstruction::GoToMany({GoTo<DailyRewardState>(_resolver), GoTo<BattleState>(_resolver)});
  }

 private:
  std::shared_ptr<Resolver> _resolver;
};

}  // namespace

// States are named by type in GoTo, so a new state needs its own line here.
void RegisterDemoStates(ContainerBuilder& builder) {
  RegisterController<LobbyState>(builder);
  RegisterController<DailyRewardState>(builder);
  RegisterController<BattleState>(builder);
  RegisterController<BattleStageState>(builder);
}

InstructionPtr FirstDemoState(std::shared_ptr<Resolver> resolver) { return GoTo<LobbyState>(std::move(resolver)); }

}  // namespace game
