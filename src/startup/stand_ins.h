// What the client makes do with until its features are there. Each part goes when the real one comes.
#pragma once

#include "platform/scene/component.h"
#include "ui/routes/battle_states.h"

namespace game {

class Label;

// Shows an empty screen with the client's version.
class RootBattleState final : public Implements<IRootBattleState> {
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
