#include <cmath>

#include "backend/answers.h"
#include "backend/daily_quests.h"
#include "net/calls/match_calls.h"
#include "platform/core/guid.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/tutorial/tutorial.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::cards::Nation;
using protomodel::config::BattleResultConfig;

// The rating of a nation, which never falls below 0. Returns by how much it has changed.
int AddRating(int delta, Nation nation, const Config& config, Profile& profile) {
  auto& rating = profile.rating[nation];
  delta = std::max(delta, -rating);
  rating += delta;
  profile.ratingTotalMax = std::max(profile.ratingTotalMax, profile.RatingTotalCurrent());
  profile.highestLeague = std::max(profile.highestLeague, profile.LeagueIdx(config));
  profile.leagues.Set().highestLeague = profile.highestLeague;
  return delta;
}

// What a battle brings to players of a rating; nothing in modes without rewards.
BattleResultConfig FindResult(protomodel::requests::BattleMode mode, Nation nation, int rating, const Config& config) {
  BattleResultConfig result;
  for (const auto& entry : config.battleResultsByMode.Get(mode).OrEmpty().battleResult.Get(nation).OrEmpty().configs)
    if (entry->minRating <= rating) result = *entry;
  return result;
}

// The end of the battle that the player has begun last.
template <class Request>
bool EndMatch(bool isWin, const Request& request, const Config& config, Profile& profile,
              MatchResultResponse& response) {
  auto& game = *profile.gameInfo;
  auto& battle = *game.lastBattle;
  if (battle.matchId.empty() || battle.matchId != request.matchId || battle.completed) return false;
  const auto& state = request.matchState.OrEmpty();
  const auto rating = profile.rating.Get(battle.matchNation);
  const auto result = FindResult(state.battleMode, battle.matchNation, rating, config);
  if (state.isTraining) {
    battle.rewards = Grant(isWin ? result.trainingWinningReward : result.trainingLosingReward, config, profile);
  } else {
    battle.rewards = Grant(isWin ? result.winningReward : result.losingReward, config, profile);
    const auto chance = 1 / (1 + std::pow(10, (state.opponentRating - rating) / 400.0));
    const auto delta = std::lround(result.eloCoefficient * ((isWin ? 1 : 0) - chance));
    response.playerRatingDelta = AddRating(static_cast<int>(delta), battle.matchNation, config, profile);
    response.opponentRatingDelta = -response.playerRatingDelta;
    game.wonLastPVPBattle = isWin;
    game.pvpStreak = isWin ? game.pvpStreak + 1 : 0;
  }
  response.addedItems = battle.rewards;
  battle.completed = true;
  ++(isWin ? game.battlesWon : game.battlesLost);
  ++game.battleStatistics.Set().battleEndedByNation[battle.matchNation];
  game.wonLastBattle = isWin;
  game.streak = isWin ? game.streak + 1 : 0;
  game.lastBattleTime = Now();
  CountBattle(request.EndMatchParameters.OrEmpty(), state, config, profile);
  return true;
}

}  // namespace

void AddMatchAnswers(const Config& config, Answers& answers) {
  answers.On(calls::GetProfile, [](const auto&...) { return true; });
  answers.On(calls::SaveClient, [](Player& player, const auto& request, const auto&) {
    if (request.clientInfo) player.profile.clientInfo = request.clientInfo;
    return true;
  });

  answers.On(calls::BeginMatch, [](Player& player, const auto&...) {
    auto& game = *player.profile.gameInfo;
    auto& battle = game.lastBattle.Set();
    battle = {};
    battle.matchId = NewGuid();
    battle.time = Now();
    battle.matchNation = player.profile.SelectedNation();
    battle.ratingBefore = player.profile.CurrentRating();
    ++game.battlesStarted;
    return true;
  });
  answers.On(calls::WinMatch, [&config](Player& player, const auto& request, auto& response) {
    return EndMatch(true, request, config, player.profile, response);
  });
  answers.On(calls::LoseMatch, [&config](Player& player, const auto& request, auto& response) {
    return EndMatch(false, request, config, player.profile, response);
  });
  answers.On(calls::DoubleMatchReward, [&config](Player& player, const auto& request, auto& response) {
    auto& battle = *player.profile.gameInfo->lastBattle;
    if (battle.matchId != request.matchId || !battle.completed || battle.rewardsDoubled) return false;
    battle.rewardsDoubled = true;
    for (const auto& item : battle.rewards)
      std::ranges::move(Grant(item, config, player.profile), std::back_inserter(response.addedItems));
    return true;
  });
  answers.On(calls::CompleteTutorialBattle, [&config](Player& player, const auto& request, auto& response) {
    using Result = CompleteTutorialBattleResponse::Result;
    const auto& reward = config.tutorialBattleRewards.Get(request.battle);
    if (!reward) return Result::UnknownBattleValue;
    if (!AddOnce(request.battle, player.profile.tutorialInfo.Set().completedBattles)) return Result::AlreadyCompleted;
    response.addedItems = Grant(reward->reward, config, player.profile);
    response.playerRatingDelta =
        AddRating(reward->ratingDelta, player.profile.SelectedNation(), config, player.profile);
    return Result::Success;
  });

  answers.Refuse(calls::GetMatch, calls::GetMatchPreviews);
}

}  // namespace game
