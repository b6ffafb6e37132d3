// Loads and starts a battle that runs entirely on this device. There is one loader for each battle; what it has loaded
// stays with the battle until that is unloaded.
#pragma once

#include <memory>
#include <string>

#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/battle_profile_holder.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/task.h"
#include "simulation/flow/game_state.h"
#include "simulation/model/runtime_config.h"

namespace game::battle {
class IBattleHudWindow;
class IBattleLoadingScreen;
}  // namespace game::battle
namespace game::simulation {
struct EventOnGameStateChanged;
}
namespace game::views {
class DelayedAppearingTargetDisplayInstantiator;
}

namespace game::launch {

// The end of the battle's services cancels a load.
class SessionLocalGameLoadController : public virtual Object {
 public:
  SessionLocalGameLoadController(simulation::RuntimeConfig config,
                                 std::shared_ptr<battle::IBattleModeProvider> provider);

  // False when the backend doesn't begin the match.
  Task<bool> StartLocalGame();
  // For an online launch that falls back to bots with its scenes and assets loaded.
  Task<> StartPreloadedLocalGame() { return LaunchLocalGame(0); }

 protected:
  // Awaits a step, and goes no further where the battle has ended meanwhile.
  Task<> Step(Task<> step) const;
  // Gives up after a while: no battle begins by itself when the backend comes back after a long time.
  Task<bool> BeginMatch(protomodel::requests::MatchState state) const;
  Task<> ShowVersusScreen(std::string sceneName) const;
  Ref<lockstep::SessionRunner> StartLocalGameInternal() const;
  bool IsPast(simulation::GameState state) const { return _gameState > state; }
  Task<> WaitUntilPast(simulation::GameState state) const;

  simulation::RuntimeConfig _runtimeConfig;
  const std::shared_ptr<battle::IBattleModeProvider> _battleModeProvider;
  const std::shared_ptr<battle::BattleProfileHolder> _holder;
  const std::shared_ptr<battle::IBattleLoadingScreen> _loadingScreen;
  const std::shared_ptr<battle::IBattleHudWindow> _hud;
  const std::shared_ptr<views::DelayedAppearingTargetDisplayInstantiator> _landingMarkers;
  const CancellationToken _battle;

 private:
  const battle::IBattleProfileData& SeatParticipants();  // returns the first opponent
  Task<> LaunchLocalGame(double timeBeforeVersusScreen);
  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);

  simulation::GameState _gameState = simulation::GameState::None;
};

// Starts the default runner with all players on this device. Its messages go to the log.
Ref<lockstep::SessionRunner> StartLocalRunner(std::shared_ptr<lockstep::IInputSource> source, lockstep::GameMode mode);
void LogSimulation(lockstep::Severity severity, const std::string& text);

}  // namespace game::launch
