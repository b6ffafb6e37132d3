// The player's account, and battles from their begin to their record.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "meta/server/operations/results.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game {

class MatchOperations {
 public:
  // Null when the call failed.
  static Task<std::shared_ptr<protomodel::player::Profile>> GetProfile();
  static Task<std::shared_ptr<rpc::GetConfigResponse>> GetConfig(std::vector<std::string> configHashes);

  // Deletes the account. Then the client forgets it and quits.
  static Task<> DeleteProfile();

  // Asks until there is an answer or the token is cancelled.
  static Task<Outcome<bool>> BeginMatch(protomodel::requests::MatchState state, CancellationToken token);

  // These tell of the last match that has begun, and wait until the backend knows.
  struct MatchOutcome {
    int playerRatingDelta = 0;
    int opponentRatingDelta = 0;
    Items items;
  };
  static Task<MatchOutcome> WinMatch(protomodel::requests::MatchStatistics param,
                                     protomodel::requests::MatchState state, bool isEasyGame, int maxBotIndex);
  static Task<MatchOutcome> LoseMatch(protomodel::requests::MatchStatistics param,
                                      protomodel::requests::MatchState state);
  static Task<MatchOutcome> CompleteTutorialBattle(protomodel::tutorial::TutorialBattle battle,
                                                   protomodel::requests::MatchStatistics param);

  // Once for each completed match.
  static Task<Rewards<bool>> DoubleMatchReward(protomodel::requests::MatchState state);

  static Task<rpc::GetMatchResponse> GetMatch(std::string matchReportId);
  static Task<rpc::GetMatchPreviewsResponse> GetMatchPreviews(std::string playerId);
};

}  // namespace game
