// What the client makes do with until its features are there. Each part goes when the real one comes.
#pragma once

#include "platform/scene/component.h"
#include "ui/routes/lobby_states.h"

namespace game {

class Label;

// Shows an empty screen with the client's version, until a battle is launched.
class RootLobbyState final : public Implements<IRootLobbyState> {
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

void RegisterStandIns(ContainerBuilder& builder);

}  // namespace game
