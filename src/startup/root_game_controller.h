#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "framework/state_machine/state_machine.h"

namespace game {

struct RootGameControllerPayload {
  bool isLobby = true;  // or else a battle has been started already
};

// The top of the client's tree: what runs beside everything, and the main state machine. Ends with that, and with its
// result.
class RootGameController final : public Implements<IStateController<RootGameControllerPayload>> {
 public:
  explicit RootGameController(std::shared_ptr<Resolver> objectResolver) : _objectResolver(std::move(objectResolver)) {}

  Task<> OnStart(RootGameControllerPayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;

 private:
  Task<> StartMachine(InstructionPtr first, ChildrenPtr children, CancellationToken token);

  std::shared_ptr<Resolver> _objectResolver;
  std::optional<RunnerOf<StateMachineController>> _stateMachineRunner;
};

}  // namespace game
