/*
 * Declares the sub-screen with the match graphs: its payload names the match and the local
 * player's index, and Prepare makes the window's model from them.
 */
#pragma once

#include <memory>

#include "features/game_over/graphs_window.h"
#include "features/game_over/sub_screen_state.h"

namespace game::game_over {

class GameOverAnalyticsHandler;

struct GameOverGraphsStatePayload {
  // Shared and const: the state keeps the match alive while it reads it, and can't change it.
  std::shared_ptr<const MatchData> Match;
  int LocalPlayerRef = 0;  // the player's index in the battle
};

class GameOverGraphsState final : public SubScreenState<GameOverGraphsWindow, GameOverGraphsStatePayload> {
 public:
  GameOverGraphsState(std::shared_ptr<Resolver> resolver, std::shared_ptr<GameOverAnalyticsHandler> analytics)
      : SubScreenState(std::move(resolver)), _analytics(std::move(analytics)) {}

 private:
  Task<> Prepare(GameOverGraphsStatePayload payload) override;

  const std::shared_ptr<GameOverAnalyticsHandler> _analytics;
};

}  // namespace game::game_over
