// The reveals of a map and of a game mode, as the resolver knows them.
#pragma once

#include <string>

#include "framework/state_machine/state_machine.h"

namespace game::reveals {

struct NewMapStatePayload {
  std::string SceneName;
};

struct NewGameModeStatePayload {
  std::string SceneName;  // The mode's first map, which is revealed next. It may be empty.
};

class INewMapState : public Implements<IStateController<NewMapStatePayload>> {};
class INewGameModeState : public Implements<IStateController<NewGameModeStatePayload>> {};

}  // namespace game::reveals
