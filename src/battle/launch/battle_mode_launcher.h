// The launcher, through which all battles start. There is one for each request:
//
//   co_await New<BattleModeLauncher>(BattleMode::AiMode1X1)->Start(MetaServer::Profile(), MetaServer::Config());
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "battle/contracts/battle_mode_provider.h"
#include "battle/online/battle_connection_issue_event.h"
#include "framework/state_machine/instruction.h"
#include "platform/tasks/task.h"
#include "simulation/model/runtime_config.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::lobby {
struct Lobby;
}
namespace protomodel::player {
struct Profile;
}

namespace game::battle {
class BattleProfileHolder;
}
namespace game::relay {
class RelayClient;
}
namespace game::online {
class SessionRealtimeConnector;
struct MatchmakingResult;
}  // namespace game::online

namespace game::launch {

class RuntimeConfigBuilder;
struct LoadingSettings;

class BattleModeLauncher final : public Object {
 public:
  // Opens the battle's services. The game mode is the key of the battle's modifiers.
  explicit BattleModeLauncher(battle::BattleMode battleMode, std::string gameMode = {});

  // Ends when the battle has begun. A launch that fails, is refused by the backend, or is cancelled by the end of the
  // battle's services leads back to the lobby; then its failure is raised. Only a team's search has a lobby.
  Task<> Start(std::shared_ptr<protomodel::player::Profile> profile, std::shared_ptr<protomodel::config::Config> config,
               std::shared_ptr<protomodel::lobby::Lobby> lobby = nullptr, bool isAdsWatchedForPlay = false);
  Task<> StartAlternativeTutorial(const LoadingSettings& settings);

  // A custom match starts in these two steps, in the room that the client is in. The second says which state comes
  // next: the battle's or, after a failure and with a popup, the lobby's.
  Task<simulation::RuntimeConfig> CustomMatchBuildRuntimeConfig(std::shared_ptr<relay::RelayClient> client,
                                                                std::string mapName);
  Task<InstructionPtr> StartCustomMatch(std::shared_ptr<relay::RelayClient> client,
                                        std::shared_ptr<battle::BattleProfileHolder> holder);

 private:
  // Each road says whether it has led to a battle.
  Task<bool> Launch(std::shared_ptr<protomodel::player::Profile> profile,
                    std::shared_ptr<protomodel::config::Config> config, std::shared_ptr<protomodel::lobby::Lobby> lobby,
                    bool isAdsWatchedForPlay);
  Task<bool> StartOnlineGame(std::shared_ptr<protomodel::lobby::Lobby> lobby);
  Task<bool> HandleRoomConnection(online::MatchmakingResult match);
  Task<bool> StartLocalGame();
  Task<bool> StartHardTutorial();
  Task<> StartPreloadedLocalGame();

  // The steps of an online battle. Each returns what has gone wrong, if anything has. The second returns nothing at all
  // when the backend refuses the match.
  using Connector = std::shared_ptr<online::SessionRealtimeConnector>;
  Task<online::ConnectionIssueType> EnterRoom(Connector connector, std::string masterId);
  Task<std::optional<online::ConnectionIssueType>> LoadOnlineGame(Connector connector);
  Task<std::optional<online::ConnectionIssueType>> LoadCustomMatch(Connector connector);

  void SetMovementSwitches();
  Task<> LoadBattleUi();
  bool UpdateRuntimeConfigFromRoom(const online::SessionRealtimeConnector& connector);
  void RegisterParticipants(const protomodel::player::Profile& profile, const protomodel::config::Config& config);

  const battle::BattleMode _battleMode;
  const std::string _gameMode;
  const CancellationToken _battle;
  const std::shared_ptr<RuntimeConfigBuilder> _builder;
  std::shared_ptr<battle::BattleModeProvider> _provider;
  simulation::RuntimeConfig _runtimeConfig;
  int _individualSearchTimeSec = 0;
  bool _hasLeftLobby = false;
};

}  // namespace game::launch
