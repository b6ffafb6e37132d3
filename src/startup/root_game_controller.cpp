#include "startup/root_game_controller.h"

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/services/corrected_time.h"
#include "framework/state_machine/legacy_controller_runner.h"
#include "startup/connection.h"
#include "ui/effects/shader_time.h"
#include "ui/routes/battle_states.h"
#include "ui/routes/lobby_states.h"
#include "ui/windows/ui_input_controller.h"

namespace game {
namespace {

// Each lives as long as the process, and fails by itself.
template <class... Controllers>
void RunForever(const ChildrenPtr& children, const std::shared_ptr<Resolver>& resolver) {
  (Run(Create<Controllers>(children, resolver), {}, {}).Forget(), ...);
}

}  // namespace

Task<> RootGameController::OnStart(RootGameControllerPayload payload, ResourcesPtr, ChildrenPtr children,
                                   CancellationToken token) {
  RunForever<UpdateBootTimeController, UIInputController, GlobalShaderTimeUpdateController, ServerErrorController,
             LegacyControllerRunnerController>(children, _objectResolver);

  const auto first = payload.isLobby ? GoTo<IRootLobbyState>(_objectResolver, RootLobbyStatePayload::Default)
                                     : GoTo<IRootBattleState>(_objectResolver);
  _stateMachineRunner = Create<StateMachineController>(children, _objectResolver);
  co_await (*_stateMachineRunner)->Initialize(token);
  co_await _stateMachineRunner->Start(StateMachinePayload(first), token);
}

Task<InstructionPtr> RootGameController::Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) {
  return _stateMachineRunner->Execute(std::move(token));
}

}  // namespace game
