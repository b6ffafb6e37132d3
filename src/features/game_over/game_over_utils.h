// Reports a finished match, and says how it ended.
#pragma once

#include <cstdint>
#include <string>

#include "battle/statistics/match_data.h"
#include "meta/server/operations/match_operations.h"

namespace game::game_over {

enum class GameResult : std::uint8_t { Victory, Defeat };
enum class GameMode : std::uint8_t { Solo, Double };

using MatchOutcome = MatchOperations::MatchOutcome;

class GameOverUtils {
 public:
  // Tells the backend, the tutorial and analytics. It waits for as long as the backend takes to answer, and needs the
  // battle to be loaded still.
  static Task<MatchOutcome> ProcessMatchResult(std::shared_ptr<const MatchData> match);

  static GameResult GetGameResult(const MatchData& match);
  static GameMode GetGameMode(protomodel::requests::BattleMode battleMode);
  static std::string GetReasonText(const MatchData& match);
  static bool IsHardTutorialBattle();
};

bool IsSubscriptionActive();  // the local player's

}  // namespace game::game_over
