#include "battle/launch/battle_mode_launcher.h"

#include <cmath>

#include "battle/launch/battle_loading_steps.h"
#include "battle/launch/bot_profile_creator.h"
#include "battle/launch/new_tutorial_battle_launcher.h"
#include "battle/launch/runtime_config_builder.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/battle_mode_extensions.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_facade.h"

namespace game::launch {
namespace {

using battle::BattleMode;
using battle::BattleModeExtension;
using protomodel::config::Config;
using protomodel::lobby::Lobby;
using protomodel::player::Profile;
using protomodel::requests::BattleModeExtensions;

const LoggerOf<BattleModeLauncher> s_log;

CancellationToken OpenBattleServices() {
  BattleServices::Initialize();
  return BattleServices::GetBattleCancellationToken();
}

void NoteBotAlly(BattleMode mode) {
  BattleAnalytics::BattleStats().allyType = BattleModeExtension::Is2X2(mode) ? AllyType::Bot : AllyType::None;
}

}  // namespace

BattleModeLauncher::BattleModeLauncher(BattleMode battleMode, std::string gameMode)
    : _battleMode(battleMode), _gameMode(std::move(gameMode)), _battle(OpenBattleServices()) {}

Task<> BattleModeLauncher::Start(std::shared_ptr<Profile> profile, std::shared_ptr<Config> config,
                                 std::shared_ptr<Lobby> lobby, bool isAdsWatchedForPlay) {
  if (co_await GlobalServices::Get<INewTutorialFacade>()->TryLoadSoftTutorial(profile->gameInfo.OrEmpty().battlesWon))
    co_return;
  const auto launch = Launch(std::move(profile), std::move(config), std::move(lobby), isAdsWatchedForPlay);
  co_await launch.Ended();
  if (!launch.Error() && co_await launch) co_return;
  s_log.Warning("The launch of a battle of the mode {0} is given up", _battleMode);
  co_await (_hasLeftLobby ? AbandonBattle(_runtimeConfig.Map) : LoadMetaOnCancel());
  co_await launch;  // raises its failure
}

Task<> BattleModeLauncher::StartAlternativeTutorial(const LoadingSettings& settings) {
  return GlobalServices::Get<INewTutorialBattleLauncher>()->StartAlternativeTutorial(settings);
}

Task<bool> BattleModeLauncher::Launch(std::shared_ptr<Profile> profile, std::shared_ptr<Config> config,
                                      std::shared_ptr<Lobby> lobby, bool isAdsWatchedForPlay) {
  const auto builder = GlobalServices::Get<RuntimeConfigBuilder>();
  const auto searchTime = FindSearchTime(_battleMode);
  _individualSearchTimeSec = static_cast<int>(std::ceil(searchTime.searchSeconds + searchTime.randomDeltaSeconds));
  _provider = New<battle::BattleModeProvider>(
      battle::BattleDescription{.BattleMode = _battleMode,
                                .BattleModeConfig = builder->GetBattleModeConfig(_battleMode),
                                .IsAdsWatchedForPlay = isAdsWatchedForPlay,
                                .SearchOpponentSec = static_cast<float>(_individualSearchTimeSec),
                                .GameMode = _gameMode});
  _runtimeConfig = co_await builder->BuildRuntimeConfig(_provider);
  _battle.ThrowIfCancelled();
  RegisterParticipants(*profile, *config);

  auto& movement = _runtimeConfig.MovementCheats;
  movement.UseCustomFormationCreation = movement.EnableSpawnPointCorrection = !_runtimeConfig.isTutorial;
  movement.IsStuckRegistrationOn = false;

  if (_runtimeConfig.isTutorial) co_return co_await StartHardTutorial();
  if (TutorialController::IsAllTutorialsCompleted() && !_provider->IsTraining)
    co_return co_await StartOnlineGame(std::move(lobby));
  co_return co_await StartLocalGame();
}

void BattleModeLauncher::RegisterParticipants(const Profile& profile, const Config& config) {
  const auto holder = New<battle::BattleProfileHolder>();
  holder->CacheProfile(profile, config, 0, true);
  const auto bots = BotProfileCreator::Request::For(_runtimeConfig.botPrototypeRef, _provider->IsTraining);
  _runtimeConfig.chosenBotBuildingOrderIndexes = bots.chosenBotBuildingOrderIndexes;
  holder->SetBotProfilesPool(
      BotProfileCreator::GenerateBotProfilesPool(profile, config, bots, _provider->MaxPlayers()));
  BattleServices::Register(_provider);
  BattleServices::Register(holder);
  ResetBattleAnalytics(_runtimeConfig.currentTutorialId >= 1
                           ? std::string(BattleModeExtensions::kTutorialLabel)
                           : BattleModeExtensions::GetLabel(BattleModeExtension::ToProtocol(_battleMode)),
                       *holder->PlayerProfile());
}

// The client has no relay yet, so a search ends as one does that finds no room: with bots.
Task<bool> BattleModeLauncher::StartOnlineGame(std::shared_ptr<Lobby>) { return StartLocalGame(); }

// The player sees a search of the usual length before a battle against bots.
Task<bool> BattleModeLauncher::StartLocalGame() {
  NoteBotAlly(_battleMode);
  co_await OpenBattleLoadingScreen(_runtimeConfig.isTutorial, _battleMode,
                                   _battleMode == BattleMode::AiMode1X1 ? 0 : _individualSearchTimeSec);
  _battle.ThrowIfCancelled();
  co_await LeaveLobby();
  _hasLeftLobby = true;
  co_await WaitForBattleState();
  co_await DelayFrames(2, _battle);
  co_return co_await New<SessionLocalGameLoadController>(_runtimeConfig, _provider)->StartLocalGame();
}

Task<> BattleModeLauncher::StartPreloadedLocalGame() {
  NoteBotAlly(_battleMode);
  std::shared_ptr<battle::IBattleModeProvider> provider;
  if (!BattleServices::TryGet(provider)) return CompletedTask();
  return New<SessionLocalGameLoadController>(_runtimeConfig, provider)->StartPreloadedLocalGame();
}

// The application starts in this battle, without a lobby before it.
Task<bool> BattleModeLauncher::StartHardTutorial() {
  _hasLeftLobby = true;
  return New<TutorialLoadController>(_runtimeConfig, _provider)->StartTutorial();
}

}  // namespace game::launch
