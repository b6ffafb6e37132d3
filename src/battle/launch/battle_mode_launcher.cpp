/*
 * Brings a requested battle from the lobby to its start, or leads back to the lobby if that fails.
 * Start runs Launch, which builds the runtime config, registers the participants and chooses
 * between the tutorial, an online match and a local battle against bots. An online match that
 * finds no opponent, or whose room fails, can still end in a local battle. Custom matches skip
 * Start: CustomMatchBuildRuntimeConfig has to run first on the same launcher, because
 * StartCustomMatch uses the config and the provider that it leaves behind. The methods share
 * _runtimeConfig, _provider and _hasLeftLobby, the last of which tells how far the way back is.
 */
#include "battle/launch/battle_mode_launcher.h"

#include <cmath>

#include "battle/content/engine_db.h"
#include "battle/launch/battle_loading_steps.h"
#include "battle/launch/bot_profile_creator.h"
#include "battle/launch/new_tutorial_battle_launcher.h"
#include "battle/launch/runtime_config_builder.h"
#include "battle/launch/session_online_game_loading_controller.h"
#include "battle/online/battle_room.h"
#include "battle/online/matchmaking_stage.h"
#include "battle/online/room_stages.h"
#include "battle/session/battle_unload_tools.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/state_machine/state_runner.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/battle_mode_extensions.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_facade.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/battle_states.h"
#include "ui/routes/lobby_states.h"
#include "ui/windows/ui_service.h"

namespace game::launch {
namespace {

using battle::BattleMode;
using battle::BattleModeExtension;
using online::ConnectionIssueType;
using online::MatchmakingState;
using protomodel::config::Config;
using protomodel::lobby::Lobby;
using protomodel::player::Profile;
using protomodel::requests::BattleModeExtensions;

const LoggerOf<BattleModeLauncher> s_log;

CancellationToken OpenBattleServices() {
  BattleServices::Initialize();
  return BattleServices::GetBattleCancellationToken();
}

// A fall back to bots comes here after StartOnlineGame has already noted a friend or a random
// ally, so this overwrites that entry. In modes other than 2x2 there is no ally to note.
void NoteBotAlly(BattleMode mode) {
  BattleAnalytics::BattleStats().allyType = BattleModeExtension::Is2X2(mode) ? AllyType::Bot : AllyType::None;
}

void ReportIssue(ConnectionIssueType issue, online::ConnectionIssueNextStepType nextStep) {
  online::BattleConnectionIssueEvent event{issue, nextStep};
  // The count is taken from the registered holder at the time of the report. The report therefore
  // has to go out before the cached profiles are cleared or the battle is unloaded.
  if (issue == ConnectionIssueType::NotAllPlayersConnectedToRoom)
    event.DebugInformation =
        std::to_string(BattleServices::Get<battle::BattleProfileHolder>()->CachedBattleProfiles().size());
  GlobalServices::Get<IAnalyticTechStream>()->Send(event);
}

// The start is the one of a match that was found, or of a custom one.
void LogFailedStart(std::string_view start, ConnectionIssueType issue) {
  // Callers filter out None beforehand, so what reaches the default branch is an issue without a
  // text of its own. The start's name appears only in the first group's message.
  switch (issue) {
    case ConnectionIssueType::NotInRoomState:
    case ConnectionIssueType::LoadedPlayersLessThen2:
    case ConnectionIssueType::NotAllPlayersLoaded:
      return s_log.Warning("{0} waitForPreloadStage waitForPreloadResult false", start);
    case ConnectionIssueType::ActiveRunnerIsEmpty:
    case ConnectionIssueType::BattleDidntStartInTimeout:
    case ConnectionIssueType::RoomIsNull:
      return s_log.Information("StartOnlineGame exit: opponent didn't start his game");
    case ConnectionIssueType::NotConnectToRoom: return s_log.Warning("Failed to connect to room");
    default: return s_log.Warning("{0}", issue);
  }
}

// A search without an opponent isn't reported as a fault.
void ReportFallBackToBots(ConnectionIssueType issue) {
  const auto level = issue == ConnectionIssueType::MatchNotFound ? LogLevel::Information : LogLevel::Warning;
  s_log.Write(level, nullptr, "The battle is fought against bots: {0}", issue);
  ReportIssue(issue, online::ConnectionIssueNextStepType::LocalGameWithBots);
}

// Just two modes have a text for this. For another mode the task is complete at once, and the
// caller gives up the launch without a popup.
Task<> ShowFailedToFindOpponentPopup(BattleMode mode) {
  const bool isTournament = mode == BattleMode::CommunityTournaments;
  if (!isTournament && mode != BattleMode::RankedMatches) {
    s_log.Error("Can't find locales for {0} for mode {1}", "ShowFailedToFindOpponentPopup", mode);
    return CompletedTask();
  }
  const auto payload = isTournament
                           ? SomethingWentWrongPayload::CommunityTournamentNotFindOpponent()
                           : SomethingWentWrongPayload(SomethingWentWrongSeverity::RankedMatchesCannotFindOpponent);
  return RunSomethingWentWrong(payload.AboveLoadingScreen());
}

std::shared_ptr<online::SessionRealtimeConnector> ConfigureSessionRealtimeConnector(
    BattleMode mode, const battle::IBattleProfileData& player, const online::MatchmakingResult& match) {
  auto config = online::RoomProfileConfig::For(player.id, player.country, mode);
  config.Room = match.RoomId;
  config.MatchmakingRegion = ToLower(ToString(match.RoomRegion));
  // The last argument says whether the local player is the room's master, which holds when the
  // match names the player's own id as MasterId.
  const std::shared_ptr<online::SessionRealtimeConnector> connector =
      New<online::RegularSessionRealtimeConnector>(std::move(config), match.MasterId == player.id);
  connector->InitConnector();
  BattleServices::Register(connector);
  return connector;
}

}  // namespace

BattleModeLauncher::BattleModeLauncher(BattleMode battleMode, std::string gameMode)
    : _battleMode(battleMode),
      _gameMode(std::move(gameMode)),
      _battle(OpenBattleServices()),
      _builder(GlobalServices::Get<RuntimeConfigBuilder>()) {}

Task<> BattleModeLauncher::Start(std::shared_ptr<Profile> profile, std::shared_ptr<Config> config,
                                 std::shared_ptr<Lobby> lobby, bool isAdsWatchedForPlay) {
  if (co_await GlobalServices::Get<INewTutorialFacade>()->TryLoadSoftTutorial(profile->gameInfo.OrEmpty().battlesWon))
    co_return;
  // The three pointers are moved into the launch, so the profile has to be read for the soft
  // tutorial before this line.
  const auto launch = Launch(std::move(profile), std::move(config), std::move(lobby), isAdsWatchedForPlay);
  // Ended waits without raising, which leaves room for the way back to the lobby. A failure is
  // raised at the very end, once the lobby has been restored; a launch that merely returned false
  // ends quietly there.
  co_await launch.Ended();
  if (!launch.Error() && co_await launch) co_return;
  s_log.Information("The launch of a battle of the mode {0} is given up", _battleMode);
  co_await ReturnToLobby(_hasLeftLobby, _runtimeConfig.Map, launch.Error());
  co_await launch;  // raises its failure
}

// This road bypasses Launch, so neither a runtime config nor participants are prepared here.
Task<> BattleModeLauncher::StartAlternativeTutorial(const LoadingSettings& settings) {
  return GlobalServices::Get<INewTutorialBattleLauncher>()->StartAlternativeTutorial(settings);
}

Task<bool> BattleModeLauncher::Launch(std::shared_ptr<Profile> profile, std::shared_ptr<Config> config,
                                      std::shared_ptr<Lobby> lobby, bool isAdsWatchedForPlay) {
  const auto searchTime = FindSearchTime(_battleMode);
  // Rounded up to whole seconds, so the time shown isn't shorter than the configured one: a sum of
  // 12.5 becomes 13. A mode without matchmaking gets 0.
  _individualSearchTimeSec = static_cast<int>(std::ceil(searchTime.searchSeconds + searchTime.randomDeltaSeconds));
  _provider = New<battle::BattleModeProvider>(
      battle::BattleDescription{.BattleMode = _battleMode,
                                .BattleModeConfig = _builder->GetBattleModeConfig(_battleMode),
                                .IsAdsWatchedForPlay = isAdsWatchedForPlay,
                                .SearchOpponentSec = static_cast<float>(_individualSearchTimeSec),
                                .GameMode = _gameMode});
  // The config has to be complete before the participants are registered, since the bots'
  // prototype and the tutorial's id are read from it.
  _runtimeConfig = co_await _builder->BuildRuntimeConfig(_provider);
  // The battle's services may have ended during the wait. Without this check the launch would go
  // on to register participants for a battle that is over.
  _battle.ThrowIfCancelled();
  RegisterParticipants(*profile, *config);

  SetMovementSwitches();

  // The tutorial is checked first, so a tutorial config never reaches matchmaking. Of the rest, a
  // player with unfinished tutorials or a training battle gets bots, and the others search online.
  if (_runtimeConfig.isTutorial) co_return co_await StartHardTutorial();
  if (TutorialController::IsAllTutorialsCompleted() && !_provider->IsTraining)
    co_return co_await StartOnlineGame(std::move(lobby));
  co_return co_await StartLocalGame();
}

// Has to run after the runtime config is built, since building assigns the whole config and would
// discard these switches. Both Launch and StartCustomMatch keep to that order.
void BattleModeLauncher::SetMovementSwitches() {
  auto& movement = _runtimeConfig.MovementCheats;
  movement.UseCustomFormationCreation = movement.EnableSpawnPointCorrection = !_runtimeConfig.isTutorial;
  movement.IsStuckRegistrationOn = false;
}

void BattleModeLauncher::RegisterParticipants(const Profile& profile, const Config& config) {
  const auto holder = New<battle::BattleProfileHolder>();
  holder->CacheProfile(profile, config, 0, true);
  // One request serves both the building orders in the config and the pool of profiles below, so
  // that the two describe the same bots.
  const auto bots = BotProfileCreator::Request::For(_runtimeConfig.botPrototypeRef, _provider->IsTraining);
  _runtimeConfig.chosenBotBuildingOrderIndexes = bots.chosenBotBuildingOrderIndexes;
  holder->SetBotProfilesPool(
      BotProfileCreator::GenerateBotProfilesPool(profile, config, bots, _provider->MaxPlayers()));
  BattleServices::Register(_provider);
  BattleServices::Register(holder);
  // A tutorial id of 1 or more gives the record the tutorial's label; with 0 it gets the label of
  // the mode.
  ResetBattleAnalytics(_runtimeConfig.currentTutorialId >= 1
                           ? std::string(BattleModeExtensions::kTutorialLabel)
                           : BattleModeExtensions::GetLabel(BattleModeExtension::ToProtocol(_battleMode)),
                       *holder->PlayerProfile());
}

Task<bool> BattleModeLauncher::StartOnlineGame(std::shared_ptr<Lobby> lobby) {
  const auto stage = New<online::MatchmakingStage>(battle::SceneNameOf(battle::EngineDB::Assets(), _runtimeConfig.Map),
                                                   _battleMode, std::move(lobby), _provider->IsAdsWatchedForPlay);
  if (BattleModeExtension::Is2X2(_battleMode))
    BattleAnalytics::BattleStats().allyType = stage->IsInTeam() ? AllyType::Friend : AllyType::Random;
  co_await OpenBattleLoadingScreen(_runtimeConfig.isTutorial, _battleMode, _individualSearchTimeSec);
  _battle.ThrowIfCancelled();
  stage->Initialize(_individualSearchTimeSec);

  // The clock starts after the loading screen is open and the stage is initialized, so only the
  // search itself is measured. Parts of a second are dropped: 7.9 seconds are noted as 7.
  // Cancelled searches are noted too, as the result is checked later.
  const auto start = GameTime::SinceStart();
  const auto match = co_await stage->Execute();
  _battle.ThrowIfCancelled();
  BattleAnalytics::BattleStats().enemySearchTimeSeconds =
      std::chrono::floor<std::chrono::seconds>(GameTime::SinceStart() - start).count();

  // The lobby hasn't been left yet at this point, so _hasLeftLobby is still false when Start leads
  // the player back.
  if (match.Result == MatchmakingState::Cancelled || match.Result == MatchmakingState::FailedToFindOpponent) {
    ZellAnalytics::BattleSearchCancel();
    if (match.Result == MatchmakingState::FailedToFindOpponent) co_await ShowFailedToFindOpponentPopup(_battleMode);
    co_return false;
  }
  co_await LoadBattleUi();
  co_await UIService::UnloadAllWindows();
  // A search may also end without a room and without being given up. An empty room id then means a
  // battle against bots, for which the battle's UI is already loaded.
  if (!match.RoomId.empty()) co_return co_await HandleRoomConnection(match);
  ReportFallBackToBots(ConnectionIssueType::MatchNotFound);
  co_return co_await StartLocalGame();
}

Task<bool> BattleModeLauncher::HandleRoomConnection(online::MatchmakingResult match) {
  s_log.Information("HandleRoomConnection matchmakingResult {0} roomId {1} masterId {2} region {3}", match.Result,
                    match.RoomId, match.MasterId, match.RoomRegion);
  const auto holder = BattleServices::Get<battle::BattleProfileHolder>();
  const auto player = holder->PlayerProfile();
  // Kept from before the room is entered, for the local launch at the end of this method, which
  // puts these bots back after clearing the profiles.
  auto ownBots = holder->BotProfilesPool();
  const auto connector = ConfigureSessionRealtimeConnector(_battleMode, *player, match);

  const auto roomIssue = co_await EnterRoom(connector, match.MasterId);
  // The optional has three meanings: None is a battle that has begun, another value is an issue
  // that bots can make up for, and an empty one is a refusal. The refusal returns false, so no
  // bots step in.
  std::optional issue = roomIssue;
  if (roomIssue == ConnectionIssueType::None) issue = co_await LoadOnlineGame(connector);
  if (!issue || issue == ConnectionIssueType::None) co_return issue.has_value();
  LogFailedStart("HandleRoomConnection", *issue);
  ReportFallBackToBots(*issue);
  connector->DeinitConnector();
  // The room was entered, so the issue comes from LoadOnlineGame, which names one only after its
  // preload has succeeded. The local battle can build on that preload. A failure to enter the room
  // has preloaded nothing and needs the full local launch below.
  if (roomIssue == ConnectionIssueType::None) {
    co_await StartPreloadedLocalGame();
    co_return true;
  }

  // The local launch draws the teams anew, which the room's participants wouldn't fit.
  holder->ClearCachedProfiles();
  holder->CacheProfile(player, true);
  holder->SetBotProfilesPool(std::move(ownBots));
  co_return co_await StartLocalGame();
}

Task<ConnectionIssueType> BattleModeLauncher::EnterRoom(Connector connector, std::string masterId) {
  const auto holder = BattleServices::Get<battle::BattleProfileHolder>();
  if (!co_await New<online::SessionRoomConnectStage>(connector, holder, _provider, masterId)->Execute())
    co_return ConnectionIssueType::NotConnectToRoom;
  // The order matters: the room's map is taken over last, so a room that fails the earlier checks
  // leaves _runtimeConfig with its own map for the local launch.
  const bool isFit = online::ValidateRoom(*connector->Room(), _provider->GetPlayersPerTeam()) &&
                     holder->CachedBattleProfiles().size() >= _provider->MaxPlayers() &&
                     UpdateRuntimeConfigFromRoom(*connector);
  co_return isFit ? ConnectionIssueType::None : ConnectionIssueType::NotAllPlayersConnectedToRoom;
}

bool BattleModeLauncher::UpdateRuntimeConfigFromRoom(const online::SessionRealtimeConnector& connector) {
  const auto name = online::MapOf(*connector.Room());
  const auto map = _builder->GetMapGuidByName(name);
  // An id of 0 stands for a name that the builder doesn't know. The config stays untouched then,
  // and EnterRoom reports the room as unfit.
  if (map.id == 0) {
    s_log.Error("The room has the unknown map {0}", name);
    return false;
  }
  battle::ApplyPlayableMap(_runtimeConfig, battle::EngineDB::Assets(), map, RequireModeConfig(*_provider));
  return true;
}

Task<std::optional<ConnectionIssueType>> BattleModeLauncher::LoadOnlineGame(Connector connector) {
  // Created only after EnterRoom, so that the loader gets the config with the room's map. Its
  // Launch has to wait until the other players have preloaded as well.
  const auto loader = New<SessionOnlineGameLoadingController>(_runtimeConfig, _provider, connector);
  if (!co_await loader->Preload()) co_return std::nullopt;
  const auto loaded = co_await New<online::WaitForPlayerPreloadStage>(connector, _provider)->Execute();
  if (loaded.issue != ConnectionIssueType::None) co_return loaded.issue;
  co_return co_await loader->Launch();
}

Task<simulation::RuntimeConfig> BattleModeLauncher::CustomMatchBuildRuntimeConfig(
    std::shared_ptr<relay::RelayClient> client, std::string mapName) {
  _provider = New<battle::BattleModeProvider>(
      battle::BattleDescription{.BattleMode = _battleMode,
                                .BattleModeConfig = _builder->GetBattleModeConfig(_battleMode),
                                .IsTraining = true,
                                .GameMode = _gameMode});
  // The builder is given nothing but the provider, so the chosen map has to be named there before
  // the config is built.
  _provider->CurrentMapName = std::move(mapName);
  BattleServices::Register(_provider);
  _runtimeConfig = co_await _builder->BuildRuntimeConfig(_provider);
  s_log.Information("_runtimeConfig.Map.Id {0}", _runtimeConfig.Map.id);
  // The room carries the map as a scene name, and UpdateRuntimeConfigFromRoom turns the room's map
  // name back into a map.
  online::SetRoomMap(*client, battle::SceneNameOf(battle::EngineDB::Assets(), _runtimeConfig.Map));
  co_return _runtimeConfig;
}

Task<InstructionPtr> BattleModeLauncher::StartCustomMatch(std::shared_ptr<relay::RelayClient> client,
                                                          std::shared_ptr<battle::BattleProfileHolder> holder) {
  const auto player = holder->PlayerProfile();
  ResetBattleAnalytics(BattleModeExtensions::GetLabel(BattleModeExtension::ToProtocol(_battleMode)), *player);
  SetMovementSwitches();
  _runtimeConfig.chosenBotBuildingOrderIndexes =
      BotProfileCreator::Request::For(_runtimeConfig.botPrototypeRef, true).chosenBotBuildingOrderIndexes;
  const Connector connector = New<online::CustomMatchesSessionRealtimeConnector>(
      std::move(client), online::RoomProfileConfig::For(player->id, "", _battleMode));
  connector->InitConnector();
  BattleServices::Register(connector);
  BattleServices::Register(holder);

  const auto load = LoadCustomMatch(connector);
  // Waits without raising, because a failure here must still unload the battle and yield the
  // lobby's state as the next one.
  co_await load.Ended();
  // An exception and a refusal both become an empty issue. Neither is sent as a connection issue,
  // and both get the default popup; the exception is logged as well.
  const auto issue = load.Error() ? std::nullopt : load.Result();
  const auto resolver = GlobalServices::Get<Resolver>();
  if (issue == ConnectionIssueType::None) co_return GoTo<IRootBattleState>(resolver);

  if (load.Error()) s_log.Error("The custom match has failed to load: {0}", Describe(load.Error()));
  if (issue) {
    LogFailedStart("StartCustomMatch", *issue);
    ReportIssue(*issue, online::ConnectionIssueNextStepType::ReturnBackToHangar);
  }
  connector->DeinitConnector();
  co_await session::BattleUnloadTools::UnloadBattleAndLoadMeta(
      battle::SceneNameOf(battle::EngineDB::Assets(), _runtimeConfig.Map), lockstep::SessionRunner::Default());
  auto apology = SomethingWentWrongPayload::CustomMatchNotAllPlayersConnected();
  if (issue == ConnectionIssueType::NotConnectToRoom)
    apology = SomethingWentWrongPayload(SomethingWentWrongSeverity::CustomMatchJoinRoomFailed,
                                        Translate("CustomMatches/REASON_LINE_LOST"));
  if (!issue) apology = SomethingWentWrongPayload::DefaultNonBlocking();  // The others were there.
  // The popup isn't awaited, since the switch to the lobby happens only once this method has
  // returned its instruction.
  RunSomethingWentWrong(apology.AboveLoadingScreen()).Forget();
  co_return GoTo<IRootLobbyState>(resolver, RootLobbyStatePayload::Default);
}

Task<std::optional<ConnectionIssueType>> BattleModeLauncher::LoadCustomMatch(Connector connector) {
  // Only the hangar goes here. The switch to the battle's state is left to the instruction that
  // StartCustomMatch returns.
  co_await UnloadHangar();
  if (const auto issue = co_await EnterRoom(connector, {}); issue != ConnectionIssueType::None) co_return issue;
  co_return co_await LoadOnlineGame(connector);
}

Task<> BattleModeLauncher::LoadBattleUi() {
  co_await LeaveLobby();
  // Set between the two waits: if the wait for the battle's state fails, the way back already
  // knows that the lobby is gone, and if leaving fails, it stays false.
  _hasLeftLobby = true;
  co_await WaitForBattleState();
}

// The player sees a search of the usual length before a battle against bots.
Task<bool> BattleModeLauncher::StartLocalGame() {
  NoteBotAlly(_battleMode);
  co_await OpenBattleLoadingScreen(_runtimeConfig.isTutorial, _battleMode,
                                   _battleMode == BattleMode::AiMode1X1 ? 0 : _individualSearchTimeSec);
  _battle.ThrowIfCancelled();
  // After an online attempt the lobby has already been left, and leaving it a second time is
  // skipped.
  if (!_hasLeftLobby) co_await LoadBattleUi();
  co_await DelayFrames(2, _battle);
  co_return co_await New<SessionLocalGameLoadController>(_runtimeConfig, _provider)->StartLocalGame();
}

Task<> BattleModeLauncher::StartPreloadedLocalGame() {
  NoteBotAlly(_battleMode);
  std::shared_ptr<battle::IBattleModeProvider> provider;
  // Without a registered provider nothing is started, and the task is complete at once.
  if (!BattleServices::TryGet(provider)) return CompletedTask();
  return New<SessionLocalGameLoadController>(_runtimeConfig, provider)->StartPreloadedLocalGame();
}

// The application starts in this battle, without a lobby before it. Whoever hasn't won it then comes from there.
Task<bool> BattleModeLauncher::StartHardTutorial() {
  // Without handlers nobody would hear the request for the battle's state, so the loading screen
  // and the change of state are skipped.
  if (GlobalServices::Get<IStateRunner>()->OnControllerRunRequested.HasHandlers()) {
    co_await UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(true);
    co_await LoadBattleUi();
  }
  // Set even when there was no lobby to leave, so that a failed tutorial is led back as from a
  // battle.
  _hasLeftLobby = true;
  co_return co_await New<TutorialLoadController>(_runtimeConfig, _provider)->StartTutorial();
}

}  // namespace game::launch
