// The search for opponents, alone or with a team. There is one stage for each search.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <string>

#include "battle/content/battle_mode.h"
#include "meta/events/meta_events.h"
#include "meta/server/player_team.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game::battle {
class IBattleLoadingScreen;
class ISessionRegionLatencyRetriever;
}  // namespace game::battle

namespace game::online {

// How long the backend may take to answer on the way to a battle. Later the player may have left his device, and no
// battle may begin by itself.
constexpr std::chrono::seconds kLongestAnswer{60};

enum class MatchmakingState : std::uint8_t { None, MatchFound, BotFound, Cancelled, FailedToFindOpponent };

struct MatchmakingResult {
  MatchmakingState Result = MatchmakingState::None;
  std::string RoomId;
  std::string MasterId;
  protomodel::matchmaking::MatchmakingRegion RoomRegion{};
};

class MatchmakingStage final : public Object {
 public:
  // `lobby` is the searching team's, if there is one. The stage follows its changes through PlayerTeam.
  MatchmakingStage(std::string mapId, battle::BattleMode battleMode, const PlayerTeam::Lobby& lobby,
                   bool isAdsWatchedForPlay);

  // Takes over the loading screen, which shows a search of this length.
  void Initialize(int individualSearchTimeSec);
  Task<MatchmakingResult> Execute();
  Task<> Cancel();  // A member of a team also leaves it.

  bool IsInTeam() const { return _isInTeam; }

 private:
  void Listen();
  // Each says whether the search has started.
  Task<bool> StartSoloSearch();
  Task<bool> StartTeamSearch();
  Task<bool> StartLedSearch();
  // Gives up a search whose start is only answered after a long time.
  Task<bool> StartSoon(Task<bool> start);
  Task<bool> FollowLeader();
  Task<> CheckLobby();

  bool IsOver() const { return _result.Result != MatchmakingState::None || _isGivenUp; }
  MatchmakingState ResolveState() const;

  void OnMatchFound(const MatchFoundInfo& match);
  void OnSearchTimedOut(const MatchSearchTimedOutInfo&) { _isGivenUp = true; }
  void OnAuthenticated(const AuthenticatedEvent& event);
  void OnServerError(const ServerErrorReceivedEvent& event);
  void OnTeamChanged(const PlayerTeam::News& news);
  void GiveUpSearch();  // A match that has been found goes on, whatever becomes of the team and the line.

  const std::string _mapId;
  const battle::BattleMode _battleMode;
  const bool _isAdsWatchedForPlay;
  const std::shared_ptr<battle::IBattleLoadingScreen> _loadingScreen;
  const CancellationToken _battle;
  const std::shared_ptr<PlayerTeam> _team;
  const std::shared_ptr<battle::ISessionRegionLatencyRetriever> _latencies;
  const bool _isInTeam;
  Subscription _teamNews;
  int _searchTimeSec = 0;
  bool _isGivenUp = false;  // The search has ended without a match, and not by the player's wish.
  MatchmakingResult _result;
};

}  // namespace game::online
