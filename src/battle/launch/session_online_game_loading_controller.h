// Loads and starts a battle whose players sit on several devices. The end of the battle's services cancels it.
#pragma once

#include <memory>

#include "battle/launch/session_local_game_load_controller.h"
#include "battle/online/battle_connection_issue_event.h"
#include "platform/tasks/task.h"

namespace game::online {
class BattleRoom;
class SessionRealtimeConnector;
}  // namespace game::online

namespace game::launch {

class SessionOnlineGameLoadingController final : public SessionLocalGameLoadController {
 public:
  SessionOnlineGameLoadingController(simulation::RuntimeConfig config,
                                     std::shared_ptr<battle::IBattleModeProvider> provider,
                                     std::shared_ptr<online::SessionRealtimeConnector> connector);

  // Loads the battle and tells the room so. False when the backend refuses the match.
  Task<bool> Preload();
  // Returns what has kept the battle from beginning, if anything has; then no runner is left.
  Task<online::ConnectionIssueType> Launch();

 private:
  Task<online::ConnectionIssueType> StartBattle(std::shared_ptr<online::BattleRoom> room);

  const std::shared_ptr<online::SessionRealtimeConnector> _connector;
};

}  // namespace game::launch
