// The steps that all loaders of battles share, each in its own order.
#pragma once

#include <exception>
#include <string>

#include "battle/content/room_player_profile.h"
#include "battle/content/runtime_config_container.h"
#include "battle/contracts/battle_mode_provider.h"
#include "platform/tasks/task.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/matchmaking/matchmaking.proto.h"
#include "telemetry/analytics/battle_analytics.h"

namespace game::battle {
class BattleProfileHolder;
}
namespace game::lockstep {
class Session;
}
namespace game::session {
class IRoomPlayers;
}

namespace game::launch {

// A map's scene, and the skin that dresses it at the moment.
struct BattleScenes {
  std::string scene;
  std::string skinScene;  // empty for none
  bool isActiveSkinScene = false;

  static BattleScenes Of(const simulation::RuntimeConfig& config);
};

// Loads the battle's own scene, of which only the pools wake yet, and registers what views need to be warmed up.
Task<> PreparePreloadingServices();
// The views that are labelled with the scene's name, up to its first underscore.
Task<> PreloadMapAssets(const std::string& scene);
Task<> LoadBattleScenes(BattleScenes scenes);
// Wakes the rest of the battle's scene on the loaded map, with the camera's input off, and names the map in the mode's
// provider.
void EnterMap(const BattleScenes& scenes);
void SetCameraInput(bool isEnabled);
void InitializeCameraView(lockstep::Session& game);
// Starts the music of that scene, if it has any, and ends the lobby's.
Task<> InitMusic(std::string visualScene);

// The battle's beginning, as the backend is told of it. Community tournaments go without a mode.
protomodel::requests::MatchState MakeMatchState(const battle::IBattleModeProvider& provider, int opponentRating,
                                                protomodel::cards::Nation opponentNation);
// Begins the battle's analytics record.
void ResetBattleAnalytics(std::string battleModeLabel, const battle::IBattleProfileData& player);
BattleAnalytics::ProfileData ToAnalytics(const battle::IBattleProfileData& profile);
// Adds with and against whom the player fights. Without a room, bots play for all others.
void NoteParticipants(const battle::BattleProfileHolder& holder, const session::IRoomPlayers* room);
// The start is in real seconds since start-up.
void SendSceneLoadingTime(const BattleScenes& scenes, double start);

// How long a player of the local player's rating searches for opponents; zeros for a mode without matchmaking.
protomodel::matchmaking::SearchTimeConfig FindSearchTime(battle::BattleMode mode);
// Shows it without its cancel button.
Task<> OpenBattleLoadingScreen(bool isTutorial, battle::BattleMode mode, int searchSeconds);
Task<> UnloadHangar();
// Unloads the hangar, and switches the application to the battle's state.
Task<> LeaveLobby();
// The lobby takes some frames to close. The wait is bounded, since a request that no screen hears is lost.
Task<> WaitForBattleState();

// The way back to the lobby from a launch that is given up, which also ends the battle's services. The player is told,
// unless the launch was cancelled or its search has found no opponent.
Task<> ReturnToLobby(bool hasLeftLobby, battle::AssetRefMap map, std::exception_ptr failure);

}  // namespace game::launch
