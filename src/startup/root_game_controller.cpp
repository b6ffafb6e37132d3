#include "startup/root_game_controller.h"

#include "battle/contracts/battle_mode_provider.h"
#include "battle/session/battle_unload_tools.h"
#include "features/events/draw/draw_featured_items.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/logging/log_manager.h"
#include "framework/services/corrected_time.h"
#include "framework/state_machine/state_runner.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "startup/connection.h"
#include "ui/effects/shader_time.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/battle_states.h"
#include "ui/routes/lobby_states.h"
#include "ui/windows/ui_input_controller.h"

namespace game {
namespace {

// They run until the process ends. One that fails doesn't end the others.
template <class... Controllers>
void RunForever(const ChildrenPtr& children, const std::shared_ptr<Resolver>& resolver) {
  (Run(Create<Controllers>(children, resolver), {}, {}).Forget(), ...);
}

// Nothing leads back from the lobby, so the machine need not remember the battles before it, nor their results.
class ForgetBattles final : public Implements<IStateMachineDecorator, IStateMachineHooks> {
 public:
  Task<> OnStart(std::shared_ptr<IStateMachineInternalApi> machine, ResourcesPtr, ChildrenPtr,
                 CancellationToken) override {
    _machine = machine;
    machine->AddHooks(SharedOf<IStateMachineHooks>(this));
    return CompletedTask();
  }
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(EmptyPayloadType());
  }
  Task<> OnBeforeStart(RunnerPtr) override {
    const auto machine = _machine.lock();
    if (machine && machine->GetCurrentInstruction()->GetTypeOfState() == Type::Of<IRootLobbyState>()) {
      auto& history = machine->GetStateMachineInstructionsInStack();
      history.erase(history.begin(), history.end() - 1);
    }
    return CompletedTask();
  }

 private:
  std::weak_ptr<IStateMachineInternalApi> _machine;
};

std::vector<RunnerOf<IStateMachineDecorator>> Decorators(const ChildrenPtr& children) {
  return {children->Create<IStateMachineDecorator>([] { return New<ForgetBattles>(); })};
}

// Unloads a battle that still runs; it would otherwise go on unseen.
Task<> EndBattle() {
  std::shared_ptr<battle::IBattleModeProvider> battle;
  if (!BattleServices::TryGet(battle)) return CompletedTask();
  return session::BattleUnloadTools::UnloadBattleAndLoadMeta(battle->CurrentMapName,
                                                             lockstep::SessionRunner::Default());
}

// Whatever fails on the way to the lobby, the next step comes all the same.
Task<> Anyway(Task<> step) {
  co_await step.Ended();
  if (const auto error = step.Error(); error && !IsCausedByCancellation(error))
    LoggerOf<RootGameController>().Error(error, "The game goes on after another failure");
}

}  // namespace

Task<> RootGameController::OnStart(RootGameControllerPayload payload, ResourcesPtr, ChildrenPtr children,
                                   CancellationToken token) {
  RunForever<UpdateBootTimeController, UIInputController, GlobalShaderTimeUpdateController, ServerErrorController,
             StateRunnerController, events::DrawFeaturedItemsCacheUpdateController>(children, _objectResolver);

  const auto first = payload.isLobby ? GoTo<IRootLobbyState>(_objectResolver, RootLobbyStatePayload::Default)
                                     : GoTo<IRootBattleState>(_objectResolver);
  return StartMachine(first, std::move(children), std::move(token));
}

Task<> RootGameController::StartMachine(InstructionPtr first, ChildrenPtr children, CancellationToken token) {
  _stateMachineRunner = Create<StateMachineController>(children, _objectResolver);
  co_await (*_stateMachineRunner)->Initialize(token);
  co_await _stateMachineRunner->Start(StateMachinePayload(first, &Decorators), token);
}

// A state that fails doesn't end the game: the player is told, and begins again in the lobby.
Task<InstructionPtr> RootGameController::Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) {
  while (true) {
    const auto machine = _stateMachineRunner->Execute(token);
    co_await machine.Ended();
    const auto error = machine.Error();
    if (!error || token.IsCancelled() || IsCausedByCancellation(error)) co_return co_await machine;
    LoggerOf<RootGameController>().Error(error, "A root state has failed");
    co_await Anyway(TryRunThroughLifecycleToDispose(*_stateMachineRunner, token));
    co_await Anyway(EndBattle());
    co_await Anyway(WithCancellation(
        RunSomethingWentWrong(SomethingWentWrongPayload::DefaultNonBlocking().AboveLoadingScreen()), token));
    co_await NextFrame(token);  // a lobby that fails at once mustn't keep the frame from ending
    co_await StartMachine(GoTo<IRootLobbyState>(_objectResolver, RootLobbyStatePayload::Default), children, token);
  }
}

}  // namespace game
