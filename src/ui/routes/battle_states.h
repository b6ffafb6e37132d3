// The states of a battle and of its result, as other screens know them.
#pragma once

#include <memory>

#include "framework/state_machine/state_machine.h"

namespace game {

struct MatchData;

struct GameOverStatePayload {
  std::shared_ptr<game::MatchData> MatchData;
  bool IsReopening = false;
  int LocalPlayerId = 0;  // the player's index in the battle
};

class IRootBattleState : public Implements<IStateController<>> {};
class IGameOverState : public Implements<IStateController<GameOverStatePayload>> {};

}  // namespace game
