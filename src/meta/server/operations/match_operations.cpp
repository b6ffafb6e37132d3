/*
 * Takes battles from their begin to their reward, and handles the account calls around them. A
 * successful BeginMatch stores the match's id, which WinMatch and LoseMatch use when their state
 * names no match, and which DoubleMatchReward compares with the last battle in the profile. So the
 * begin has to finish before the end is reported. A victory or defeat first moves the bot index,
 * then awaits the report, then raises the events of the profile, the battle, the items and the
 * rating, in that order.
 */
#include "meta/server/operations/match_operations.h"

#include <algorithm>
#include <limits>

#include "meta/server/operations/begun_match.h"
#include "meta/server/operations/operation.h"
#include "net/calls/match_calls.h"
#include "net/service/service_manager.h"
#include "platform/device/application.h"
#include "protomodel/match/match.proto.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using protomodel::player::LastBattle;
using protomodel::requests::MatchState;
using protomodel::requests::MatchStatistics;
using SourceType = ItemGainedEvent::SourceType;

const LoggerOf<RemoteServer> s_log;

// The idempotence keys of the match begins: a match that ends while one is pending was perhaps never begun.
std::string s_lastPendingBeginMatchId;
// Read only by the log in EndMatch, to show which begin last succeeded beside the one still
// pending.
std::string s_lastSuccessBeginMatchId;
// Kept after the match has ended, because DoubleMatchReward still needs it.
std::string s_begunMatchId;

// Parts that are absent count as empty ones, so without a last battle its matchId is empty.
LastBattle GetLastBattle() { return CurrentProfile()->gameInfo.OrEmpty().lastBattle.OrEmpty(); }

// How good bots are for this player.
void ChangeBotIndex(int change, int highest) {
  auto& botIndex = CurrentProfile()->clientInfo.Set().botIndex;
  // The inner max keeps the upper bound from falling below the lower one, which std::clamp doesn't
  // allow. With highest 4, an index of 4 stays 4 after a change of 1; with highest -1 it becomes
  // 0.
  botIndex = std::clamp(botIndex + change, 0, std::max(highest, 0));
}

// Reports a battle with the call of a victory or of a defeat.
template <class Call>
Task<MatchOperations::MatchOutcome> EndMatch(Call call, bool isWin, protomodel::Part<MatchStatistics> param,
                                             MatchState state) {
  // The state's own id goes first. It is copied, since the state is moved into the request below
  // and the stored id may change during the wait.
  const std::string matchId = state.matchId.empty() ? s_begunMatchId : std::string(state.matchId);
  // With no id there is no match to report, so nothing is sent and the outcome is zero ratings and
  // no items.
  if (matchId.empty()) co_return {};
  const auto answer = co_await Ask(call, std::move(param), matchId, std::move(state));
  if (!answer) co_return {};
  const auto delta = answer->playerRatingDelta;
  // Logs what doesn't fit together: a victory that costs rating, a defeat that brings some, or a
  // begin still pending. A win with -5 is logged, one with 0 isn't. The outcome is returned all
  // the same.
  if ((isWin ? delta < 0 : delta > 0) || !s_lastPendingBeginMatchId.empty()) {
    const auto profile = CurrentProfile();
    s_log.Error(isWin ? "Player={0} tag={1} Win matchId={2} (pendingId={3} successId={4}) but ratingDelta={5} "
                        "opponentDelta={6}"
                      : "Player={0} tag={1} Lose matchId={2} (pendingId={3} successId={4}) but ratingDelta={5} "
                        "opponentDelta={6}",
                profile->Id(), profile->Tag(), matchId, s_lastPendingBeginMatchId, s_lastSuccessBeginMatchId, delta,
                answer->opponentRatingDelta);
  }
  // The ratings are passed on from a refusal too, but Items() is empty unless the result is a
  // success.
  co_return {delta, answer->opponentRatingDelta, answer.Items()};
}

void RaiseBattleEnd(bool win, int ratingDelta, const Items& items = {}) {
  RaiseProfileChanged();
  const auto profile = CurrentProfile();
  MetaServer::Raise<BattleEndEvent>(win, profile->gameInfo.OrEmpty().pvpStreak);
  RaiseItemsGained(items, {SourceType::Match});
  if (ratingDelta != 0) MetaServer::Raise<RatingReceivedEvent>(profile->SelectedNation(), ratingDelta);
}

}  // namespace

Task<std::shared_ptr<protomodel::player::Profile>> MatchOperations::GetProfile() {
  if (!co_await Ask(calls::GetProfile)) co_return nullptr;
  RaiseProfileChanged();
  // Taken from the server's state, where Ask puts the profile of an answer if the call takes it.
  co_return MetaServer::Profile();
}

Task<std::shared_ptr<rpc::GetConfigResponse>> MatchOperations::GetConfig(std::vector<std::string> configHashes) {
  co_return (co_await Ask(calls::GetConfig, {configHashes.begin(), configHashes.end()})).response;
}

Task<> MatchOperations::DeleteProfile() {
  // Without an answer the account may still exist, so the client keeps its login and goes on
  // running.
  if (!co_await Ask(calls::DeleteProfile)) {
    s_log.Error("Nobody has answered whether the account is deleted");
    co_return;
  }
  // The login is reset and the connection closed before the quit is requested, so both are done
  // when the application ends.
  MetaServer::Instance()->Services()->GetAuthenticator()->Reset();
  MetaServer::Disconnect();
  Application::RequestQuit();
}

Task<Outcome<bool>> MatchOperations::BeginMatch(MatchState state, CancellationToken token) {
  // Built here and not inside Ask, because its key is needed below. All retries send this one
  // message, so the backend can recognise a repeat by the key.
  const auto message = calls::BeginMatch.Message(std::move(state));
  // Set before the wait, so that a battle ending meanwhile is logged with it. A failed or
  // cancelled begin leaves it set until a later one succeeds.
  s_lastPendingBeginMatchId = message.idempotenceKey;
  const auto answer = co_await AskWith(calls::BeginMatch, message, token);
  if (answer.IsSuccess()) {
    s_lastSuccessBeginMatchId = message.idempotenceKey;
    s_lastPendingBeginMatchId.clear();
    // The answer to a repeated request may come after another device has begun a match.
    s_begunMatchId = answer->matchId.empty() ? GetLastBattle().matchId : answer->matchId;
  } else {
    // Also reached without a response, as Result() then gives the value 0.
    s_log.Error("BeginMatch request was cancelled or unsuccessful. Response {0}", answer.Result());
  }
  RaiseProfileChanged();
  co_return answer.Success();
}

// Gives the id to code outside this unnamed namespace. It is empty before the first successful
// begin.
std::string BegunMatchId() { return s_begunMatchId; }

Task<MatchOperations::MatchOutcome> MatchOperations::WinMatch(MatchStatistics param, MatchState state, bool isEasyGame,
                                                              int maxBotIndex) {
  // The index stays below maxBotIndex: 5 allows 0 to 4. A win that wasn't easy adds 0 but still
  // brings the index into this range.
  ChangeBotIndex(isEasyGame ? 1 : 0, maxBotIndex - 1);
  // Shared with the request instead of moved into it, because the statistics are read again after
  // the answer.
  const auto statistics = std::make_shared<MatchStatistics>(std::move(param));
  auto outcome = co_await EndMatch(calls::WinMatch, true, statistics, std::move(state));
  RaiseBattleEnd(true, outcome.playerRatingDelta, outcome.items);
  // The best card comes from the client's own statistics, so its event is raised even if the
  // report got no answer.
  const auto& byPlayer = statistics->matchStatistics.OrEmpty().unitsStatisticsByPlayer;
  const auto& cardId = byPlayer.Get(CurrentProfile()->Id()).OrEmpty().MostValuableCardId;
  if (!cardId.empty()) MetaServer::Raise<UnitBecameMVPEvent>(cardId);
  co_return outcome;
}

Task<MatchOperations::MatchOutcome> MatchOperations::LoseMatch(MatchStatistics param, MatchState state) {
  // The index falls by one, but not below 0. It can't rise here, so the upper bound is left open.
  ChangeBotIndex(-1, std::numeric_limits<int>::max());
  auto outcome = co_await EndMatch(calls::LoseMatch, false, std::move(param), std::move(state));
  RaiseBattleEnd(false, outcome.playerRatingDelta, outcome.items);
  co_return outcome;
}

Task<MatchOperations::MatchOutcome> MatchOperations::CompleteTutorialBattle(protomodel::tutorial::TutorialBattle battle,
                                                                            MatchStatistics param) {
  using Result = rpc::CompleteTutorialBattleResponse::Result;
  const auto answer = co_await Ask(calls::CompleteTutorialBattle, battle, std::move(param));
  MatchOutcome outcome;
  // A battle completed earlier counts like a success. Its tokens are parsed directly, since
  // Items() would give nothing for a result other than Success. Without a response the result is
  // 0, a failure, so neither test lets a null response through.
  if (answer.IsSuccess() || answer.Result() == Result::AlreadyCompleted)
    outcome = {answer->playerRatingDelta, 0, ParseTokens(answer->addedItems)};
  else if (answer)
    s_log.Error("Unable to process tutorial battle: {0}", answer->result);
  // The items aren't passed on, so no ItemGainedEvent is raised; the caller finds them in the
  // outcome.
  RaiseBattleEnd(false, outcome.playerRatingDelta);
  co_return outcome;
}

Task<Rewards<bool>> MatchOperations::DoubleMatchReward(MatchState state) {
  const auto battle = GetLastBattle();
  // Asks only for the battle begun here, once it is completed and not yet doubled. The test for an
  // empty id is needed because two empty ids would be equal when nothing has begun.
  if (!battle.matchId.empty() && battle.matchId == s_begunMatchId && battle.completed && !battle.rewardsDoubled)
    co_return TakeRewards(co_await Ask(calls::DoubleMatchReward, battle.matchId, std::move(state)),
                          {SourceType::X2AdRewards});
  // TakeRewards raises this in the other branch; here nothing is asked and the rewards are empty.
  RaiseProfileChanged();
  co_return {};
}

Task<rpc::GetMatchResponse> MatchOperations::GetMatch(std::string matchReportId) {
  // Both parts are set, so a caller can read them even when no answer came. A refusal is passed on
  // as it is.
  rpc::GetMatchResponse none;
  none.match.Set();
  none.statistics.Set();
  co_return (co_await Ask(calls::GetMatch, matchReportId)).ResponseOr(std::move(none));
}

Task<rpc::GetMatchPreviewsResponse> MatchOperations::GetMatchPreviews(std::string playerId) {
  // The return type has no verdict, so a default response for want of an answer looks like an
  // empty one.
  co_return (co_await Ask(calls::GetMatchPreviews, playerId)).ResponseOr();
}

}  // namespace game
