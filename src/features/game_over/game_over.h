// The screens after a battle: its result and rewards, the units' statistics and the graphs.
#pragma once

#include "platform/core/event.h"
#include "platform/core/object.h"

namespace game {
class ContainerBuilder;
class Resolver;
struct MatchData;
}  // namespace game

namespace game::game_over {

class IGameOverObserver : public virtual Object {
 public:
  Event<const MatchData&> OnGameOver;  // before the result is shown, and again when the player returns to it

  void FireGameOver(const MatchData& match) { OnGameOver.Raise(match); }
};

void RegisterGameOver(ContainerBuilder& builder);
// The backend may have been away when the last battle was won, and until the game was closed or another player logged
// in. It hears of the victory now, or at the next login of whoever has won.
void TellLastVictory(Resolver& services);

}  // namespace game::game_over
