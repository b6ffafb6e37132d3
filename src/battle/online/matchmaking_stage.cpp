/*
 * Runs one search for an opponent, solo or as a team, and returns how it ended. Execute subscribes
 * to the server's news, starts the search or follows the team's leader, and then waits for an
 * outcome within a time limit. The handlers and Cancel write the shared result while Execute
 * waits, and the waits poll for it. If nothing has been decided by the end, the matchmaking config
 * chooses between bots and failure.
 */
#include "battle/online/matchmaking_stage.h"

#include "battle/contracts/battle_loading_screen.h"
#include "battle/contracts/region_latency.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/all_messages.h"
#include "services/guidance/tutorial_controller.h"

namespace game::online {
namespace {

using battle::BattleMode;
using battle::BattleModeExtension;
using protomodel::lobby::LobbyStatus;

const LoggerOf<MatchmakingStage> s_log;

constexpr std::chrono::seconds kServerResponseDelay{12};
constexpr std::chrono::seconds kCheckLobbyStatus{10};

}  // namespace

// A lobby with a single member is treated as a solo search.
MatchmakingStage::MatchmakingStage(std::string mapId, BattleMode battleMode, const PlayerTeam::Lobby& lobby,
                                   bool isAdsWatchedForPlay)
    : _mapId(std::move(mapId)),
      _battleMode(battleMode),
      _isAdsWatchedForPlay(isAdsWatchedForPlay),
      _loadingScreen(GlobalServices::Get<battle::IBattleLoadingScreen>()),
      _battle(BattleServices::GetBattleCancellationToken()),
      _team(GlobalServices::Get<PlayerTeam>()),
      _latencies(GlobalServices::Get<battle::ISessionRegionLatencyRetriever>()),
      _isInTeam(lobby && lobby->members.size() > 1) {}

void MatchmakingStage::Initialize(int individualSearchTimeSec) {
  _searchTimeSec = individualSearchTimeSec;
  _loadingScreen->EnableCancelButton(TutorialController::IsCompleted(simulation::TutorialId::FTUE2, true) &&
                                     !IsInTeam());
  // The screen holds only a weak reference, so its button can't keep a finished stage alive; a
  // click after that does nothing. The stage must itself be owned by a shared pointer.
  _loadingScreen->SetOnClickCancel([stage = std::weak_ptr(SharedOf(this))] {
    const auto alive = stage.lock();
    return alive ? alive->Cancel() : CompletedTask();
  });
}

Task<MatchmakingResult> MatchmakingStage::Execute() {
  // Must come before the start, since a match can be announced while the start call is still open.
  Listen();
  if (co_await (IsInTeam() ? StartTeamSearch() : StartSoon(StartSoloSearch()))) {
    // The search time is read only now, because a led search has just replaced it with the
    // server's value. The delay leaves room for the server's own verdict: 30 seconds of search
    // give a wait of 42.
    const auto limit = std::chrono::seconds(_searchTimeSec) + kServerResponseDelay;
    // The team would search on, and its other member be sent to a battle of his own.
    if (!co_await WaitUntil([this] { return IsOver(); }, limit, _battle) && IsInTeam()) Cancel().Forget();
  } else if (_result.Result == MatchmakingState::None) {
    _result.Result = MatchmakingState::Cancelled;
  }

  MetaServer::UnsubscribeListener(this);
  _teamNews.End();
  _loadingScreen->EnableCancelButton(false);
  // Still undecided means that the time ran out without a match, a cancellation or another
  // verdict.
  if (_result.Result == MatchmakingState::None) _result.Result = ResolveState();
  co_return _result;
}

void MatchmakingStage::Listen() {
  MetaServer::Subscribe<MatchFoundInfo>(this, &MatchmakingStage::OnMatchFound);
  MetaServer::Subscribe<ServerErrorReceivedEvent>(this, &MatchmakingStage::OnServerError);
  // A solo search hears of its timeout from the server; a team hears of changes to its lobby
  // instead.
  if (!IsInTeam()) return MetaServer::Subscribe<MatchSearchTimedOutInfo>(this, &MatchmakingStage::OnSearchTimedOut);
  _teamNews = _team->Changed.Subscribe([this](const PlayerTeam::News& news) { OnTeamChanged(news); });
}

Task<bool> MatchmakingStage::StartSoloSearch() {
  const auto result = co_await MetaServer::StartSoloGameSearching(
      _mapId, BattleModeExtension::ToProtocol(_battleMode), _isAdsWatchedForPlay, _latencies->GetLatencyByRegions());
  co_return result == rpc::StartSoloGameSearchingResponse::Result::Success;
}

Task<bool> MatchmakingStage::StartLedSearch() {
  const auto response = co_await MetaServer::StartGameSearch();
  _searchTimeSec = response.maxWaitingTime;
  co_return response.result == rpc::StartGameSearchResponse::Result::Success;
}

// The match may be known before the answer to the call.
Task<bool> MatchmakingStage::StartSoon(Task<bool> start) {
  const auto isKnown = [&] { return start.IsDone() || IsOver(); };
  if (!co_await WaitUntil(isKnown, kLongestAnswer, _battle)) Cancel().Forget();
  // True here means "go on to the wait in Execute", not that the call succeeded. If a match
  // arrives while the call is still open, its answer is no longer needed; if the call is done, its
  // own result counts.
  co_return !start.IsDone() || co_await start;
}

// The team may have been dissolved while the loading screen opened. No news would come of it any more.
Task<bool> MatchmakingStage::StartTeamSearch() {
  if (!_team->Current()) co_return false;
  if (!_team->IsLed()) {
    s_log.Trace("[Execute] start delayed cancellation. Cooldown: {0}",
                std::chrono::milliseconds(kCheckLobbyStatus).count());
    co_return co_await FollowLeader();
  }
  co_return co_await StartSoon(StartLedSearch());
}

// A member has no time limit of his own, so his search counts as started only when it has found a match. Since he got
// ready his leader may have begun to search, found a match or given up again.
Task<bool> MatchmakingStage::FollowLeader() {
  // Picks up a match that the team received before this stage began to listen.
  if (const auto match = _team->TakeMatch()) OnMatchFound(*match);
  const auto hasStatus = [this](LobbyStatus status) { return _team->Current() && _team->Current()->status == status; };
  // Gives the leader up to 10 seconds to move the lobby on from Ready. If it isn't searching after
  // that, the server is asked; the wait below runs meanwhile and ends with a match or a
  // cancellation.
  co_await WaitUntil([&] { return IsOver() || !hasStatus(LobbyStatus::Ready); }, kCheckLobbyStatus, _battle);
  if (!IsOver() && !hasStatus(LobbyStatus::Searching)) CheckLobby().Forget();
  co_await WaitUntil([this] { return IsOver(); }, _battle);
  // For any other outcome Execute skips its timed wait, and an undecided result becomes Cancelled.
  co_return _result.Result == MatchmakingState::MatchFound;
}

// The news that the leader searches may have been missed. The call itself tells of the lobby as a change.
Task<> MatchmakingStage::CheckLobby() {
  if (const auto& team = _team->Current()) s_log.Information("[Execute] start cancellation: {0}", team->status);
  const auto response = co_await MetaServer::GetLobbyInfo();
  // A match or a cancellation may have come in while the request was under way, and must not be
  // overridden by the old question.
  if (IsOver()) co_return;
  if (response.lobby && response.lobby->status == LobbyStatus::Searching)
    co_return s_log.Information("[Execute] cancellation canceled with new lobby: {0}", response.lobby->id);
  s_log.Information("[Execute] cancel with lobby: {0}. Result: {1}", response.lobby.OrEmpty().id, response.result);
  co_await Cancel();
}

Task<> MatchmakingStage::Cancel() {
  // Stopping the search changes the lobby, which asks for a cancellation again.
  if (std::exchange(_result.Result, MatchmakingState::Cancelled) == MatchmakingState::Cancelled) co_return;
  if (!IsInTeam()) {
    co_await MetaServer::StopSoloGameSearching();
    s_log.Information("Cancelled solo game searching by user");
    co_return;
  }
  // Only the leader stops the search; leader and member alike then leave the team.
  if (_team->IsLed()) co_await MetaServer::StopGameSearch();
  co_await _team->Leave();
  s_log.Information("Cancelled 2vs2 searching by user");
}

// A mode without settings for its matchmaking allows bots.
MatchmakingState MatchmakingStage::ResolveState() const {
  const auto config = MetaServer::Config();
  const auto rating = static_cast<float>(MetaServer::Profile()->CurrentRating());
  const auto mode = BattleModeExtension::ToProtocol(_battleMode);
  // Bots are the answer if the config allows them at this rating or has no entry for the mode.
  // Otherwise contests and community tournaments fail openly, and any other mode is logged as an
  // error but still gets bots.
  if (config->IsPlayWithBotEnabled(rating, mode) || !config->FindMatchmakingByModeConfig(rating, mode))
    return MatchmakingState::BotFound;
  if (BattleModeExtension::IsContestMode(_battleMode) || _battleMode == BattleMode::CommunityTournaments)
    return MatchmakingState::FailedToFindOpponent;
  s_log.Error(
      "Wrong resolved state. This case needs to be covered. isContestBattle=False isCommunityBattle=False "
      "RoomWasFound=False");
  return MatchmakingState::BotFound;
}

void MatchmakingStage::OnMatchFound(const MatchFoundInfo& match) {
  _result = {MatchmakingState::MatchFound, match.roomName, match.roomMasterId, match.roomRegion};
}

void MatchmakingStage::OnServerError(const ServerErrorReceivedEvent& event) {
  // The connection was taken over by another session, so the fate of a solo search is settled at
  // the next authentication: without a lobby in it, the search is given up.
  if (event.errorType == protomodel::rpc::RpcErrorType::ConcurrentAccess && !IsInTeam())
    MetaServer::Subscribe<AuthenticatedEvent>(this, &MatchmakingStage::OnAuthenticated);
}

void MatchmakingStage::OnAuthenticated(const AuthenticatedEvent& event) {
  if (!event.lobby) GiveUpSearch();
}

void MatchmakingStage::GiveUpSearch() {
  // A lobby may change or vanish once its match is found, and that must not turn the match into a
  // cancellation.
  if (_result.Result != MatchmakingState::MatchFound) Cancel().Forget();
}

void MatchmakingStage::OnTeamChanged(const PlayerTeam::News& news) {
  const auto& [before, now, maxWaitingTimeSec, isDissolved] = news;
  s_log.Trace("[OnLobbyChanged] start");
  if (isDissolved) {
    s_log.Information("[OnLobbyRemoved] lobby removed.");
    // The lobby is already gone, so the search is only flagged as given up, with no call to stop
    // it or to leave.
    _isGivenUp = true;
    return;
  }
  // A shrinking lobby, such as from two members to one, ends the search just like a missing one.
  if (!now || (before && now->members.size() < before->members.size())) {
    s_log.Information("[OnLobbyChanged] lobby is null: {0}.", !now);
    GiveUpSearch();
  }
  // From here on only a change of status matters, and that takes a lobby both before and after.
  if (!now || !before || now->status == before->status) return;
  s_log.Trace("[OnLobbyChanged] lobby: {0}", now->id);
  if (now->status != LobbyStatus::Searching) {
    s_log.Information("[OnLobbyChanged] cancel search. Lobby status: {0}", now->status);
    return GiveUpSearch();
  }
  // A negative time means that the news carries none, and the earlier limit stays.
  if (maxWaitingTimeSec >= 0) {
    _searchTimeSec = maxWaitingTimeSec;
    _loadingScreen->Setup(_searchTimeSec);
  }
  _loadingScreen->EnableCancelButton(_team->IsLed());
}

}  // namespace game::online
