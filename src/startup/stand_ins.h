// What the client makes do with until its features are there. Each part goes when the real one comes.
#pragma once

#include <memory>
#include <utility>

#include "framework/state_machine/state_machine.h"
#include "platform/scene/component.h"

namespace game {

class Label;

struct RootLobbyStatePayload {};

// Both show an empty screen with the client's version.
class RootLobbyState final : public Implements<IStateController<RootLobbyStatePayload>> {
 public:
  Task<InstructionPtr> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
};
class RootBattleState final : public Implements<IStateController<>> {
 public:
  Task<InstructionPtr> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
};

class EmptyScreen final : public Component {
 public:
  void Visit(Fields& fields) override { fields("_version", _version); }

 protected:
  void OnWake() override;

 private:
  Ref<Label> _version;
};

// Those two, and services that do nothing: there is no sound, and metrics end in the log.
void RegisterStandIns(ContainerBuilder& builder);

}  // namespace game
