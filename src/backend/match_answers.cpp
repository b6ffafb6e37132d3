#include <algorithm>
#include <utility>

#include "backend/answers.h"
#include "backend/ranked_tickets.h"
#include "backend/rewards.h"
#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/daily_offer_ops.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/server_need_sender.h"
#include "net/calls/match_calls.h"
#include "platform/core/format.h"
#include "platform/core/guid.h"
#include "platform/core/id_hash.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/clock.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/tutorial/tutorial.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::cards::Nation;
using protomodel::config::BattleResultConfig;
using protomodel::player::PlayerStatus;
using protomodel::requests::BattleMode;
using protomodel::requests::MatchState;

// The rating of a nation, which never falls below 0. Returns by how much it has changed.
int AddRating(int delta, Nation nation, const Config& config, Profile& profile) {
  auto& rating = profile.rating[nation];
  delta = std::max(delta, -rating);
  rating += delta;
  profile.ratingTotalMax = std::max(profile.ratingTotalMax, profile.RatingTotalCurrent());
  if (const int league = profile.LeagueIdx(config); league > profile.highestLeague) {
    profile.highestLeague = profile.leagues.Set().highestLeague = league;
    DailyLootboxOps::Refresh(profile, config, true);
  }
  if (delta != 0) ServerNeedSender::UpdateProfileNeeds(profile, config);
  return delta;
}

// What a battle brings to players of a rating; nothing in modes without rewards.
BattleResultConfig FindResult(BattleMode mode, Nation nation, int rating, const Config& config) {
  BattleResultConfig result;
  for (const auto& entry : config.battleResultsByMode.Get(mode).OrEmpty().battleResult.Get(nation).OrEmpty().configs)
    if (entry->minRating <= rating) result = *entry;
  return result;
}

BeginMatchResponse::Result BeginMatch(const MatchState& state, const Config& config, Player& player) {
  using Result = BeginMatchResponse::Result;
  const auto ticket = CheckTicket(state.battleMode, state.adsWatched, config, player);
  if (ticket == TicketCheck::NotEnoughTickets) return Result::NotEnoughTickets;
  if (ticket == TicketCheck::AdsLimitReached) return Result::AdsLimitReached;
  LoseLeftMatch(config, player);  // with its own ticket
  TakeTicket(state.battleMode, state.adsWatched, config, player);
  auto& profile = player.profile;
  auto& game = profile.gameInfo.Set();
  auto& battle = game.lastBattle.Set() = {};
  battle.matchId = NewGuid();
  battle.time = Now();
  battle.matchNation = profile.SelectedNation();
  battle.ratingBefore = profile.CurrentRating();
  ++game.battlesStarted;
  player.match = {.device = player.device, .room = std::exchange(player.foundRoom, {})};
  // What is asked for if he leaves. The rest of the report may be long, and is written with each change.
  auto& noted = player.match.state;
  noted.matchId = battle.matchId;
  noted.isTraining = state.isTraining;
  noted.opponentRating = state.opponentRating;
  // Clients name a tournament's battle only at its end.
  noted.battleMode =
      state.battleMode == BattleMode::None ? BattleMode::CommunityTournaments : BattleMode(state.battleMode);
  player.searchedBattle = BattleMode::None;
  player.searchResult = {};
  player.status = ActivityOf(player);
  return Result::Success;
}

// What a defeat takes of a rating, the league decides.
int ApplyLeague(int loss, int rating, const Config& config) {
  const auto league = config.GetLeague(rating);
  return league ? static_cast<int>(loss * league->multiplierDefeat) : loss;
}

// Giving up at once would otherwise earn more than fighting. Whoever has closed the game gave up then, and not when he
// comes back.
bool IsPaid(bool isWin, const MatchState& state, const Player& player) {
  constexpr auto kEarliestPaidSurrender = 2 * protomodel::kMinute;
  const auto end = player.match.leftSince != 0 ? player.match.leftSince : Now();
  return isWin || !state.surrender || end - player.profile.gameInfo->lastBattle->time >= kEarliestPaidSurrender;
}

// A battle that counts for the rating also earns points for the pass.
void EndRatedMatch(bool isWin, bool isPaid, const MatchState& state, int eloCoefficient, const Config& config,
                   Profile& profile, MatchResultResponse& response) {
  auto& game = *profile.gameInfo;
  const int rating = game.lastBattle->ratingBefore;
  const auto changes = isWin ? EloRating::Calculate(rating, state.opponentRating, eloCoefficient, state.draw)
                             : EloRating::Calculate(state.opponentRating, rating, eloCoefficient, state.draw);
  const int loss = ApplyLeague(changes.loser, isWin ? state.opponentRating : profile.RatingTotalCurrent(), config);
  response.playerRatingDelta = AddRating(isWin ? changes.winner : loss, game.lastBattle->matchNation, config, profile);
  response.opponentRatingDelta = isWin ? loss : changes.winner;
  game.wonLastPVPBattleBefore = std::exchange(game.wonLastPVPBattle, isWin);
  game.pvpStreakBefore = std::exchange(game.pvpStreak, isWin ? game.pvpStreak + 1 : 0);
  if (!isPaid || profile.battlePass.OrEmpty().id.empty()) return;
  if (const auto points = BattlePassOps::ProcessMatchEnd(profile, config, isWin))
    response.addedItems.emplace_back(*points);
}

// Units that have fought learn from it.
void AddMasteryPoints(bool isWin, const protomodel::requests::MatchStatistics& statistics, const Config& config,
                      Profile& profile, ItemTokens& addedItems) {
  constexpr int kPointsForWin = 3;
  constexpr int kPointsForLoss = 1;
  for (const auto& [id, card] : profile.inventory.OrEmpty().cards) {
    if (statistics.createdUnitsById.Get(IdHash(id)) == 0 || !config.cards.Get(id).OrEmpty().unitParameters) continue;
    std::ranges::move(Grant(Format("mp_{0}#{1}", id, isWin ? kPointsForWin : kPointsForLoss), config, profile),
                      std::back_inserter(addedItems));
  }
}

// The items of a reward, each so many times.
ItemTokens GrantTimes(int times, const Items& reward, const Config& config, Profile& profile) {
  ItemTokens added;
  for (const auto& item : reward)
    std::ranges::move(Grant(Format("{0}#{1}", item->Id, item->Amount * times), config, profile),
                      std::back_inserter(added));
  return added;
}

// The end of the battle that the player has begun last. Subscribers get at once what others get for watching an ad.
template <class Request>
bool EndMatch(bool isWin, const Request& request, const Config& config, Player& player, MatchResultResponse& response) {
  auto& profile = player.profile;
  auto& game = profile.gameInfo.Set();
  auto& battle = game.lastBattle.Set();
  if (battle.matchId.empty() || battle.matchId != request.matchId || battle.completed) return false;
  auto state = request.matchState.OrEmpty();
  // A battle that is given up on a lost line is named as it was begun.
  if (state.battleMode == BattleMode::None) state.battleMode = player.match.state.battleMode;
  const auto result = FindResult(state.battleMode, battle.matchNation, battle.ratingBefore, config);
  const auto& rated = isWin ? result.winningReward : result.losingReward;
  const auto& training = isWin ? result.trainingWinningReward : result.trainingLosingReward;
  battle.rewardsDoubled = result.adsRewardMultiplier > 1 && profile.GetSubscriptionStatus(Now(), false);
  const bool isPaid = IsPaid(isWin, state, player);
  if (isPaid)
    response.addedItems = battle.rewards =
        GrantTimes(battle.rewardsDoubled ? result.adsRewardMultiplier : 1,
                   ItemParser::Parse(state.isTraining ? training : rated, config), config, profile);
  if (!state.isTraining && result.eloCoefficient != 0)
    EndRatedMatch(isWin, isPaid, state, result.eloCoefficient, config, profile, response);
  if (isPaid && !state.isTraining)
    AddMasteryPoints(isWin, request.EndMatchParameters.OrEmpty(), config, profile, response.addedItems);
  battle.completed = true;
  player.match.state = {};
  player.ticket.clear();
  ++(isWin ? game.battlesWon : game.battlesLost);
  ++game.battleStatistics.Set().battleEndedByNation[battle.matchNation];
  game.wonLastBattle = isWin;
  game.streak = isWin ? game.streak + 1 : 0;
  game.lastBattleTime = Now();
  // A newcomer who looks for an opponent in 1v1 first meets a bot, and has won his 1v1 battle all the same.
  if (state.battleMode == BattleMode::AiMode1X1 && !state.isTraining) state.battleMode = BattleMode::PvpMode1X1;
  if (isPaid) ServerNeedSender::ProcessEndMatchEvents(request.EndMatchParameters.OrEmpty(), state, profile, config);
  return true;
}

// Whoever tells of his last battle has fought on. Who tells of an earlier one may be fighting the last one on another
// device, which only its result can still show.
void HearOfResult(const std::string& matchId, Player& player) {
  if (matchId == player.profile.gameInfo.OrEmpty().lastBattle.OrEmpty().matchId)
    player.match.leftSince = 0;
  else
    player.match.Leave();
}

// Who has closed the game in a battle has seen no result.
void WriteOfLeftBattle(Profile& profile) {
  constexpr auto kId = "left_battle";
  protomodel::player::mail::Parcel letter;
  letter.id = kId;
  letter.timestamp = Now();
  letter.type = protomodel::player::mail::ParcelType::TextNotification;
  letter.title = "Letters/FRONT_REPORT";
  letter.message = "Letters/LEFT_BATTLE";
  auto& mailbox = profile.mailbox.Set();
  mailbox.old.Remove(kId);  // It may come again.
  mailbox.new_.Set(kId, letter);
}

// The multiplier includes the reward that the player has had already. Points for the pass aren't multiplied.
bool MultiplyReward(const DoubleMatchRewardRequest& request, const Config& config, Profile& profile,
                    DoubleMatchRewardResponse& response) {
  auto& battle = profile.gameInfo.Set().lastBattle.Set();
  const auto mode = request.matchState.OrEmpty().battleMode;
  const int multiplier = FindResult(mode, battle.matchNation, battle.ratingBefore, config).adsRewardMultiplier;
  if (battle.matchId != request.matchId || !battle.completed || battle.rewardsDoubled || multiplier < 2) return false;
  battle.rewardsDoubled = true;
  response.addedItems = GrantTimes(multiplier - 1, ItemParser::Parse(battle.rewards, config), config, profile);
  return true;
}

}  // namespace

PlayerStatus ActivityOf(const Player& player) {
  if (!player.match.IsOn()) return PlayerStatus::Online;
  const auto mode = player.match.state.battleMode;
  if (mode == BattleMode::AiMode1X1) return PlayerStatus::Play_Training;
  const bool isOfTeams = mode == BattleMode::PvpMode2X2 || mode == BattleMode::CustomPvpMode2X2;
  return isOfTeams ? PlayerStatus::Play_2x2 : PlayerStatus::Play_1x1;
}

bool LoseLeftMatch(const Config& config, Player& player) {
  LoseMatchRequest request;
  request.matchState = std::exchange(player.match.state, {});
  request.matchId = request.matchState->matchId;
  request.matchState->surrender |= std::exchange(player.match.isSeated, false);
  const auto& battle = player.profile.gameInfo.OrEmpty().lastBattle.OrEmpty();
  const auto mode = request.matchState->battleMode;
  if (!request.matchState->surrender || request.matchState->isTraining || mode == BattleMode::AiMode1X1 ||
      FindResult(mode, battle.matchNation, battle.ratingBefore, config).eloCoefficient == 0)
    return false;
  MatchResultResponse unseen;
  if (!EndMatch(false, request, config, player, unseen)) return false;
  if (player.match.leftSince != 0) WriteOfLeftBattle(player.profile);
  return true;
}

void AddMatchAnswers(const Config& config, Answers& answers) {
  answers.On(calls::GetProfile, [](const auto&...) { return true; });
  answers.On(calls::SaveClient, [](Player& player, const auto& request, const auto&) {
    if (request.clientInfo) player.profile.clientInfo = request.clientInfo;
    return true;
  });

  answers.On(calls::BeginMatch, [&config](Player& player, const auto& request, auto& response) {
    const auto result = BeginMatch(request.matchState.OrEmpty(), config, player);
    if (result == BeginMatchResponse::Result::Success) response.matchId = player.profile.gameInfo->lastBattle->matchId;
    return result;
  });
  answers.On(calls::WinMatch, [&config](Player& player, const auto& request, auto& response) {
    HearOfResult(request.matchId, player);
    return EndMatch(true, request, config, player, response);
  });
  answers.On(calls::LoseMatch, [&config](Player& player, const auto& request, auto& response) {
    HearOfResult(request.matchId, player);
    return EndMatch(false, request, config, player, response);
  });
  answers.On(calls::DoubleMatchReward, [&config](Player& player, const auto& request, auto& response) {
    return MultiplyReward(request, config, player.profile, response);
  });
  answers.On(calls::CompleteTutorialBattle, [&config](Player& player, const auto& request, auto& response) {
    using Result = CompleteTutorialBattleResponse::Result;
    const auto& reward = config.tutorialBattleRewards.Get(request.battle);
    if (!reward) return Result::UnknownBattleValue;
    player.match.state = {};
    if (!AddOnce(request.battle, player.profile.tutorialInfo.Set().completedBattles)) return Result::AlreadyCompleted;
    if (reward->incrementBattleCount) {
      auto& games = player.profile.gameInfo.Set();
      ++games.battlesWon;
      games.battlesStarted = std::max(games.battlesStarted, games.battlesWon);  // its beginning may have counted
    }
    response.addedItems = Grant(reward->reward, config, player.profile);
    response.playerRatingDelta =
        AddRating(reward->ratingDelta, player.profile.SelectedNation(), config, player.profile);
    return Result::Success;
  });

  answers.Refuse(calls::GetMatch, calls::GetMatchPreviews);
}

}  // namespace game
