// The states of the lobby, as other screens know them.
#pragma once

#include "framework/state_machine/state_machine.h"

namespace protomodel::custompopup {
struct CustomPopupTriggerConfig;
}

namespace game {

struct RootLobbyStatePayload {
  InstructionPtr InitialState;  // runs before the idle state; may be null

  static const RootLobbyStatePayload Default;
};
inline const RootLobbyStatePayload RootLobbyStatePayload::Default;

struct CustomPopupStatePayload {
  std::shared_ptr<const protomodel::custompopup::CustomPopupTriggerConfig> customPopupConfig;
};

class IRootLobbyState : public Implements<IStateController<RootLobbyStatePayload>> {};
class ILobbyIdleState : public Implements<IStateController<>> {};
class ICustomPopupState : public Implements<IStateController<CustomPopupStatePayload>> {};

}  // namespace game
