// The states of the lobby, as other screens know them.
#pragma once

#include "framework/state_machine/state_machine.h"

namespace game {

struct RootLobbyStatePayload {
  InstructionPtr InitialState;  // runs before the idle state; may be none

  static const RootLobbyStatePayload Default;
};
inline const RootLobbyStatePayload RootLobbyStatePayload::Default;

class IRootLobbyState : public Implements<IStateController<RootLobbyStatePayload>> {};
class ILobbyIdleState : public Implements<IStateController<>> {};

}  // namespace game
