#pragma once

#include "framework/state_machine/state_machine.h"

namespace game {

// The desktop's menu over a battle, as other screens know it.
class IBattleMenuState : public Implements<IStateController<>> {};

}  // namespace game
