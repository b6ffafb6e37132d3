/*
 * Takes the player from the lobby into a tutorial battle, and back to the lobby if the start
 * fails. StartAlternativeTutorial keeps the settings and runs Launch, which opens a loading
 * screen, builds the configs, leaves the lobby and has a load controller begin the battle. The
 * steps pass their results on through _configs, so CreateConfig has to come before the analytics
 * and the loader. A soft tutorial uses the battle loading screen, other tutorials a chapter
 * screen, and a null _chapterScreen is how later steps tell that there is no chapter. The screen
 * is closed after success and failure alike, and only then is a failure raised.
 */
#include "battle/launch/new_tutorial_battle_launcher.h"

#include "battle/content/engine_db.h"
#include "battle/contracts/battle_loading_screen.h"
#include "battle/launch/battle_loading_steps.h"
#include "battle/launch/bot_profile_creator.h"
#include "battle/launch/runtime_config_builder.h"
#include "battle/launch/runtime_config_map_utils.h"
#include "framework/assets/view_loader.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/random.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/battle_mode_extensions.h"
#include "ui/popups/loading_screen.h"

namespace game::launch {
namespace {

using battle::IBattleProfileData;
using protomodel::requests::BattleModeExtensions;

const LoggerOf<NewTutorialBattleLauncher> s_log;

// Loading takes half a second on a fast machine, and the chapter's title would only flash up.
constexpr GameTime::Duration kTimeForTitle = std::chrono::milliseconds(2500);

// An empty authored reference means that the map's author left the choice open, so the value
// already there stays.
template <class T>
void Override(lockstep::AssetRef<T>& value, lockstep::AssetRef<T> authored) {
  if (authored) value = authored;
}

// Returns the bot's battle profile, and the build orders that were drawn for it.
std::pair<std::shared_ptr<IBattleProfileData>, std::vector<std::uint8_t>> CreateBot(
    battle::BattleProfileHolder& holder, const MapLaunchSettings::BotConfig& bot, bool isTraining, std::uint8_t team) {
  const auto config = MetaServer::Config();
  const auto request = BotProfileCreator::Request::For(bot.BotPrototype, isTraining, bot.BotNation);
  const auto profile = holder.CacheProfile(
      BotProfileCreator::CreateBotProfile(*MetaServer::Profile(), *config, request), *config, team, false);
  if (bot.CustomDeck) bot.CustomDeck->ApplyToProfile(*profile);
  // The authored references come after the deck, so they have the last word on these two fields.
  Override(profile->constructionData, bot.ConstructionData);
  Override(profile->recruiterConfig, bot.RecruiterConfig);
  return {profile, request.chosenBotBuildingOrderIndexes};
}

}  // namespace

Task<> NewTutorialBattleLauncher::StartAlternativeTutorial(LoadingSettings settings) {
  _settings = std::move(settings);
  _hasLeftLobby = false;
  _loadingLogger.Start("FTUE.");
  _loadingLogger.FinishStep("Start loading alternative tutorial");

  const auto launch = Launch();
  // Waits for the end without raising a failure, so that the way back to the lobby and the
  // clean-up below still run.
  co_await launch.Ended();
  // The error is asked for first, since awaiting a failed launch would raise it here. A launch
  // that returned false also goes back to the lobby, but with no error, and this method then ends
  // normally.
  if (launch.Error() || !co_await launch)
    co_await ReturnToLobby(_hasLeftLobby, _configs.RuntimeConfig.Map, launch.Error());
  co_await CloseLoadingScreen();
  _loadingLogger.FinishStep("Loading windows closed");
  _loadingLogger.Stop();
  // Cleared only now, because ReturnToLobby still needs the map.
  _configs = {};
  co_await launch;  // raises its failure
}

Task<bool> NewTutorialBattleLauncher::Launch() {
  co_await OpenLoadingScreen();
  StartNextLoadingStep(0.1f);
  _loadingLogger.FinishStep("Loading screen opened");
  co_await CreateConfig();
  _loadingLogger.FinishStep("Configs created");
  const auto mode = battle::BattleModeExtension::ToProtocol(_settings.MapSettings.Mode);
  ResetBattleAnalytics(_settings.IsSoftTutorial ? BattleModeExtensions::GetLabel(mode)
                                                : std::string(BattleModeExtensions::kTutorialLabel),
                       *_configs.PlayerProfile);
  _loadingLogger.FinishStep("Battle analytics initialized");
  StartNextLoadingStep(0.15f);
  co_await LeaveLobby();
  // Set only after the lobby is gone. If LeaveLobby fails, ReturnToLobby is told that the lobby
  // was not left.
  _hasLeftLobby = true;
  _loadingLogger.FinishStep("Hangar scene unloaded");
  _loadingLogger.FinishStep("State switched to battle");

  // Counted from the moment the lobby is left: at 40 s on the clock, the loader gets 42.5 s with a
  // chapter screen and 40 s without one.
  const auto earliest = GameTime::SinceStart() + (_chapterScreen ? kTimeForTitle : GameTime::Duration());
  const auto loader = New<NewTutorialLoadController>(_configs.RuntimeConfig, _configs.Provider);
  const auto setLoadingStep = [this](float limit) { StartNextLoadingStep(limit); };
  if (!co_await loader->StartTutorial(_configs.EnemyProfile, setLoadingStep, earliest)) {
    s_log.Error("The backend hasn't begun the tutorial battle");
    co_return false;
  }
  _loadingLogger.FinishStep("Tutorial loaded");
  if (_settings.IsSoftTutorial && _settings.ScenarioNumber == 0)
    co_await _loadingScreen->ShowMapTutorial(GameTime::Now(), {});
  // Raised while the loading screen is still up, as the caller closes it after Launch has
  // returned.
  OnTutorialLoaded.Raise();
  _loadingLogger.FinishStep("Trigger activators added");

  if (_chapterScreen) {
    _chapterScreen->StartNextLoadingStep(1);
    _chapterScreen->SetStepProgress(1);
    _chapterScreen->StopFakeLoader();
  }
  co_await Delay(std::chrono::milliseconds(100));
  co_return true;
}

// The soft branch returns early, so it counts no chapter replay and leaves _chapterScreen null,
// which turns StartNextLoadingStep into a no-op.
Task<> NewTutorialBattleLauncher::OpenLoadingScreen() {
  if (_settings.IsSoftTutorial) {
    co_await OpenBattleLoadingScreen(_settings.ScenarioNumber == 0, _settings.MapSettings.Mode, 0);
    co_return;
  }
  // Counted when the screen opens, so a launch that fails later is counted as well.
  MetaServer::ModifyClientInfo([id = _settings.TutorialBattleId](auto& info) { ++info.chapterReplays[id]; });
  _chapterResources = New<ControllerResources>();
  _chapterScreen = co_await _chapterScreens->Load(_chapterResources, {}, nullptr);
  co_await _chapterScreen->Show(_settings.ChapterName, _settings.ScenarioNumber,
                                _settings.MapSettings.LoadingScreenSettings);
  // The main loading screen goes only after the chapter screen is shown, so the lobby doesn't
  // appear between them.
  if (const auto main = UIServiceCritical::Get<LoadingScreenMainUIWindowCritical>(); main && main->Shown() == true)
    co_await main->Hide(false);
}

Task<> NewTutorialBattleLauncher::CloseLoadingScreen() {
  if (_settings.IsSoftTutorial) co_return co_await _loadingScreen->Hide(true);
  // The member is emptied before the wait, so no later step can reach a screen that is closing.
  if (const auto screen = std::exchange(_chapterScreen, nullptr)) co_await screen->Hide();
  // The resources go after the screen that was loaded with them. A failure here is only logged, so
  // it can't hide the result of the launch.
  try {
    if (const auto resources = std::exchange(_chapterResources, nullptr)) resources->Dispose();
  } catch (...) {
    s_log.Error(std::current_exception(), "Closing loading screen error");
  }
}

void NewTutorialBattleLauncher::StartNextLoadingStep(float totalUpperLimit) const {
  if (_chapterScreen) _chapterScreen->StartNextLoadingStep(totalUpperLimit);
}

Task<> NewTutorialBattleLauncher::CreateConfig() {
  // A reference into _settings, so the easier bot chosen below also reaches CreateRuntimeConfig
  // and CreateProfiles, which read the same settings.
  auto& map = _settings.MapSettings;
  // The first fight comes again until it is won, also by slow hands.
  if (_settings.IsSoftTutorial && MetaServer::Profile()->gameInfo.OrEmpty().battlesLost > 0)
    map.Enemy1Config.BotPrototype = _builder->ConfigContainer().botComplexityConfigurationData.softTutorialBot;
  _configs.Provider = New<battle::BattleModeProvider>(
      battle::BattleDescription{.BattleMode = map.Mode,
                                .BattleModeConfig = _builder->GetBattleModeConfig(map.Mode),
                                .BotDeck = map.Enemy1Config.CustomDeck,
                                .IsTraining = map.IsTraining,
                                .TutorialBattleNumber = _settings.ScenarioNumber,
                                .IsSoftTutorial = _settings.IsSoftTutorial,
                                .SearchOpponentSec = FindSearchTime(battle::BattleMode::AiMode1X1).searchSeconds,
                                .TutorialBattleId = _settings.TutorialBattleId});
  // Has to come before CreateProfiles, which writes the bot's build orders into this config. The
  // other way round, this assignment would wipe them out.
  _configs.RuntimeConfig = co_await CreateRuntimeConfig(_configs.Provider);
  const auto holder = New<battle::BattleProfileHolder>();
  CreateProfiles(*holder);
  BattleServices::Initialize();
  BattleServices::Register(_configs.Provider);
  BattleServices::Register(holder);
}

Task<simulation::RuntimeConfig> NewTutorialBattleLauncher::CreateRuntimeConfig(
    std::shared_ptr<battle::BattleModeProvider> provider) const {
  const auto& container = _builder->ConfigContainer();
  const auto& settings = _settings.MapSettings;
  BotSettingsContainer::IsFTUE = true;
  // A copy, so the changes for this battle don't reach the shared container.
  auto config = container.Config;
  // Off for soft tutorials too. In this launcher the provider's description carries that
  // difference, not the runtime config.
  config.isTutorial = config.isSoftTutorial = false;
  config.isNewTutorial = true;
  config.currentTutorialId = 0;
  config.botPrototypeRef = settings.Enemy1Config.BotPrototype;
  config.teamCount = provider->TeamCount();
  config.GlobalBattleModifiers = co_await _builder->LoadGameModifiers("");

  const auto map =
      settings.Map ? settings.Map : RuntimeConfigMapUtils::GetAvailablePlayableMap(container, settings.Mode).map;
  // The map goes in first, so that the authored references below win over what it brings.
  ApplyPlayableMap(config, battle::EngineDB::Assets(), map, RequireModeConfig(*provider));
  Override(config.initialPlayerStateRef, settings.PlayerState);
  Override(config.victoryPointData, settings.VictoryPointData);
  Override(config.capturePointDataRef, settings.CapturePointData);
  Override(config.resourcePackagePointsManagerConfigRef, settings.PackagePointsConfig);
  co_return config;
}

void NewTutorialBattleLauncher::CreateProfiles(battle::BattleProfileHolder& holder) {
  const auto& settings = _settings.MapSettings;
  // Teams count from 1, and a PlayerTeam of 0 asks for a draw. The + 1 belongs to the draw alone:
  // a set 2 stays 2, a drawn 0 becomes team 1.
  const auto team = static_cast<std::uint8_t>(
      settings.PlayerTeam != 0 ? settings.PlayerTeam : Random::Between(0, _configs.Provider->TeamCount()) + 1);
  const std::uint8_t enemyTeam = team == 1 ? 2 : 1;

  const auto& player = _configs.PlayerProfile =
      holder.CacheProfile(*MetaServer::Profile(), *MetaServer::Config(), team, true);
  if (settings.PlayerDeck) {
    settings.PlayerDeck->ApplyToProfile(*player);
    // The player's nation is the general's. Buildings, tiers and supplies depend on it.
    if (const auto& general = MetaServer::Config()->generalCards.Get(player->generalId))
      player->nation = general->nation;
  }
  Override(player->constructionData, settings.PlayerConstructionData);
  Override(player->recruiterConfig, settings.PlayerRecruiterConfig);

  // Only the first enemy's build orders go into the runtime config. In a 2x2 battle the ally and
  // the second enemy are made for their profiles in the holder, and their results are dropped.
  std::tie(_configs.EnemyProfile, _configs.RuntimeConfig.chosenBotBuildingOrderIndexes) =
      CreateBot(holder, settings.Enemy1Config, settings.IsTraining, enemyTeam);
  if (!settings.Is2x2()) return;
  CreateBot(holder, settings.AllyConfig, settings.IsTraining, team);
  CreateBot(holder, settings.Enemy2Config, settings.IsTraining, enemyTeam);
}

}  // namespace game::launch
