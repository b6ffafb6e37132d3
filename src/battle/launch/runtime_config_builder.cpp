/*
 * Builds the RuntimeConfig of the next battle from the player's tutorial progress and the chosen
 * mode. BuildRuntimeConfig starts from a copy of the container's template, sets the tutorial
 * flags, then lets GetBot and ChooseScenario fill in the bot and the map, and ends with the
 * modifiers and the seed. The flags come first because GetBot reads them. Initialize must run
 * before the methods that read the battle configuration, as ConfigContainer throws until then.
 */
#include "battle/launch/runtime_config_builder.h"

#include <chrono>

#include "battle/content/engine_db.h"
#include "battle/launch/battle_modifiers_config.h"
#include "battle/launch/bot_profile_creator.h"
#include "battle/launch/runtime_config_map_utils.h"
#include "battle/session/completed_tutorial_battles.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/lockstep/math/floating.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"

namespace game::launch {
namespace {

using battle::BattleModeExtension;
using battle::EngineDB;
using battle::IBattleModeProvider;
using simulation::RuntimeConfig;
using simulation::TutorialId;

const LoggerOf<RuntimeConfigBuilder> s_log;

constexpr double kHardTutorialGroundLevel = 16.6;

}  // namespace

// Asked for only where a playable map or the fifth battle needs it, so the first three tutorial
// battles work in a mode without settings.
const battle::BattleModeConfig& RequireModeConfig(const IBattleModeProvider& provider) {
  if (provider.BattleModeConfig) return *provider.BattleModeConfig;
  throw InvalidOperationException(Format("The battle mode {0} has no settings.", provider.BattleMode));
}

void RuntimeConfigBuilder::Initialize() {
  // Keeps a pointer, not a copy, so the assets have to stay loaded as long as the builder is used.
  _configContainer = &battle::RuntimeConfigContainerAsset::Of(EngineDB::Assets());
}

const battle::RuntimeConfigContainerAsset& RuntimeConfigBuilder::ConfigContainer() const {
  if (!_configContainer) throw InvalidOperationException("The battle configuration isn't loaded yet.");
  return *_configContainer;
}

const battle::BattleModeConfig* RuntimeConfigBuilder::GetBattleModeConfig(battle::BattleMode mode) const {
  return ConfigContainer().battleModeConfigContainer.GetConfig(mode, _featureFlags.get());
}

// Compares names exactly, unlike ChooseMap, and gives an empty reference if no map fits.
battle::AssetRefMap RuntimeConfigBuilder::GetMapGuidByName(std::string_view mapName) const {
  for (const auto& entry : ConfigContainer().maps)
    if (entry.SceneName(EngineDB::Assets()) == mapName) return entry.AssetGuid;
  return {};
}

Task<RuntimeConfig> RuntimeConfigBuilder::BuildRuntimeConfig(std::shared_ptr<const IBattleModeProvider> provider) {
  const bool isCustomMatch = BattleModeExtension::IsCustomMatch(provider->BattleMode);
  // A custom match ignores the player's own progress and goes by the defaults of TutorialBattles.
  const auto completed = isCustomMatch ? battle::TutorialBattles() : session::CompletedTutorialBattles();
  auto config = ConfigContainer().Config;
  config.isTutorial = !completed.first;
  // With the first battle done and the second not, this is true; once both are done, both flags
  // are false, even if the third is still ahead.
  config.isSoftTutorial = completed.first && !completed.second;
  config.botPrototypeRef = GetBot(config);
  ChooseScenario(config, *provider, completed);
  config.teamCount = provider->TeamCount();
  config.GlobalBattleModifiers = co_await LoadGameModifiers(provider->GameMode);
  s_log.Information("Current battle mode is {0}", provider->GameMode.empty() ? "None" : provider->GameMode);
  // Whole seconds since the start: 75.9s gives 75, and two configs built within the same second
  // get the same seed.
  config.Seed = static_cast<std::int32_t>(std::chrono::floor<std::chrono::seconds>(GameTime::SinceStart()).count());
  co_return config;
}

// Takes the name by value, so that the coroutine owns it across the await.
Task<simulation::GlobalBattleModifiers> RuntimeConfigBuilder::LoadGameModifiers(std::string gameMode) {
  auto modifiers = co_await _modifiers->GetMode(gameMode);
  s_log.Information("BattleModeConfig found for mode {0}", gameMode);
  s_log.Information("{0}", modifiers.Print());
  co_return modifiers;
}

battle::AssetRefEntityPrototype RuntimeConfigBuilder::GetBot(const RuntimeConfig& config) const {
  const auto& bots = ConfigContainer().botComplexityConfigurationData;
  BotComplexityController::Choice choice{config.isTutorial ? bots.hardTutorialBot : bots.softTutorialBot, true};
  if (!config.isTutorial && !config.isSoftTutorial)
    choice = BotComplexityController::GetBot(bots, MetaServer::Profile()->clientInfo.OrEmpty().botIndex);
  // Written on each call, since the flag is static and would otherwise keep the value of the
  // battle before.
  BotSettingsContainer::IsFTUE = choice.isFtue;
  return choice.bot;
}

void RuntimeConfigBuilder::ChooseScenario(RuntimeConfig& config, const IBattleModeProvider& provider,
                                          battle::TutorialBattles completed) const {
  const auto& container = ConfigContainer();
  const auto& assets = EngineDB::Assets();
  // Stays at its zero value when all five battles are done.
  TutorialId tutorialId{};
  if (!completed.first) {
    tutorialId = TutorialId::FirstBattle;
    container.HardTutorial.ApplyTo(config);
    config.mapGroundLevel = lockstep::ToFP(kHardTutorialGroundLevel);
  } else if (!completed.second || !completed.third) {
    // Second and third battle share the SoftTutorial scenario and differ in the id: second done
    // and third open gives ThirdBattle.
    tutorialId = completed.second ? TutorialId::ThirdBattle : TutorialId::FTUE2;
    container.SoftTutorial.ApplyTo(config);
  } else if (!completed.fourth) {
    tutorialId = TutorialId::FourthBattle;
    const auto map = RuntimeConfigMapUtils::GetAvailablePlayableMap(container, provider.BattleMode).map;
    ApplyPlayableMap(config, assets, map, RequireModeConfig(provider));
  } else if (!completed.fifth) {
    tutorialId = TutorialId::FifthBattle;
    container.Ftue5Tutorial.ApplyTo(config);
    // Reads config.Map, so it has to follow ApplyTo.
    config.resourcePackagePointsManagerConfigRef =
        RequireModeConfig(provider).GetResourcePackagePointsManagerConfigRef(battle::SceneNameOf(assets, config.Map));
  } else {
    ApplyPlayableMap(config, assets, ChooseMap(provider), RequireModeConfig(provider));
  }
  config.currentTutorialId = static_cast<std::int32_t>(tutorialId);
}

battle::AssetRefMap RuntimeConfigBuilder::ChooseMap(const IBattleModeProvider& provider) const {
  const auto& container = ConfigContainer();
  const auto mode = provider.BattleMode;
  if (BattleModeExtension::IsContestMode(mode)) return RuntimeConfigMapUtils::GetContestMatchMap(container, mode).map;
  if (BattleModeExtension::IsCustomMatch(mode)) {
    s_log.Information("battleModeProvider.CurrentMapName is {0}", provider.CurrentMapName);
    for (const auto& entry : RuntimeConfigMapUtils::GetAvailableMapsForMaxPlayerCount(container, provider.MaxPlayers()))
      if (EqualIgnoringCase(entry.SceneName(EngineDB::Assets()), provider.CurrentMapName)) return entry.AssetGuid;
    // Not a failure: after the log entry the map is picked below as for an ordinary mode.
    s_log.Error(
        "Current map is {0} mode is {1} but we didnt manage to find map for this and choose random one. Probably you "
        "would play with bots",
        provider.CurrentMapName, mode);
  }
  return RuntimeConfigMapUtils::GetAvailablePlayableMap(container, mode).map;
}

}  // namespace game::launch
