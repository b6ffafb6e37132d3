// The search for opponents, alone or with a team. There is one stage for each search.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "battle/content/battle_mode.h"
#include "meta/events/meta_events.h"
#include "platform/tasks/task.h"

namespace game::battle {
class IBattleLoadingScreen;
}

namespace game::online {

enum class MatchmakingState : std::uint8_t { None, MatchFound, BotFound, Cancelled, FailedToFindOpponent };

struct MatchmakingResult {
  MatchmakingState Result = MatchmakingState::None;
  std::string RoomId;
  std::string MasterId;
  protomodel::matchmaking::MatchmakingRegion RoomRegion{};
};

class MatchmakingStage final : public Object {
 public:
  using Lobby = protomodel::lobby::Lobby;

  MatchmakingStage(std::string mapId, battle::BattleMode battleMode, std::shared_ptr<Lobby> lobby,
                   bool isAdsWatchedForPlay);

  // Takes over the loading screen, which shows a search of this length.
  void Initialize(int individualSearchTimeSec);
  Task<MatchmakingResult> Execute();
  Task<> Cancel();  // A member of a team also leaves it.

  bool IsInTeam() const;

 private:
  void Listen();
  // Each says whether the search has started.
  Task<bool> StartSoloSearch();
  Task<bool> StartTeamSearch();
  Task<bool> FollowLeader();
  Task<> CheckLobby();

  bool IsOver() const { return _result.Result != MatchmakingState::None || _isGivenUp; }
  MatchmakingState ResolveState() const;

  void OnMatchFound(const MatchFoundInfo& match);
  void OnSearchTimedOut(const MatchSearchTimedOutInfo&) { _isGivenUp = true; }
  void OnLobbyRemoved(const LobbyRemovedEvent&) { _isGivenUp = true; }
  void OnLobbyChanged(const LobbyChangedEvent& event) { ChangeLobby(event.lobby, event.maxWaitingTimeSec); }
  void OnAuthenticated(const AuthenticatedEvent& event) { ChangeLobby(event.lobby, -1); }
  void OnServerError(const ServerErrorReceivedEvent& event);
  void ChangeLobby(std::shared_ptr<Lobby> lobby, int maxWaitingTimeSec);

  const std::string _mapId;
  const battle::BattleMode _battleMode;
  const bool _isAdsWatchedForPlay;
  const std::shared_ptr<battle::IBattleLoadingScreen> _loadingScreen;
  const CancellationToken _battle;
  std::shared_ptr<Lobby> _lobby;
  int _searchTimeSec = 0;
  bool _isGivenUp = false;  // The search has ended without a match, and not by the player's wish.
  MatchmakingResult _result;
};

}  // namespace game::online
