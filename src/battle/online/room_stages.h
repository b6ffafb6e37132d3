// The two waits for the other players on the way into an online battle. The end of the battle's services cancels both.
#pragma once

#include <memory>
#include <set>
#include <string>

#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/battle_profile_holder.h"
#include "battle/online/battle_connection_issue_event.h"
#include "battle/online/session_realtime_connector.h"

namespace game::online {

// Joins the room, publishes the player's profile, waits for the others, and gives the holder their profiles and bots
// for the places that stay empty. The bots are as strong as the player whom the backend has named the room's master. In
// rooms where it has named nobody, they are the relay's master's.
class SessionRoomConnectStage final : public Object {
 public:
  SessionRoomConnectStage(std::shared_ptr<SessionRealtimeConnector> connector,
                          std::shared_ptr<battle::BattleProfileHolder> holder,
                          std::shared_ptr<battle::IBattleModeProvider> provider, std::string masterId);

  Task<bool> Execute();

 private:
  void PublishProfiles();
  void PublishBots();
  Task<bool> ReadBattleProfiles();

  const std::shared_ptr<SessionRealtimeConnector> _connector;
  const std::shared_ptr<battle::BattleProfileHolder> _holder;
  const std::shared_ptr<battle::IBattleModeProvider> _provider;
  const std::string _masterId;
  const CancellationToken _battle = BattleServices::GetBattleCancellationToken();
};

// Waits until every active player has loaded the battle, and shows on the versus screen who has.
class WaitForPlayerPreloadStage final : public Object {
 public:
  struct Result {
    int playersLoaded = 0;
    ConnectionIssueType issue = ConnectionIssueType::None;  // Without one the battle can start.
  };

  WaitForPlayerPreloadStage(std::shared_ptr<SessionRealtimeConnector> connector,
                            std::shared_ptr<battle::IBattleModeProvider> provider);

  Task<Result> Execute();

 private:
  int CountLoadedPlayers();

  const std::shared_ptr<SessionRealtimeConnector> _connector;
  const std::shared_ptr<battle::IBattleModeProvider> _provider;
  std::set<std::string> _shownAsReady;
};

}  // namespace game::online
