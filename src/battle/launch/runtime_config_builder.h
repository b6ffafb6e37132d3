// Makes the setup of each battle that this client starts: scenario, map, bot, modifiers and seed. It is a global
// service.
#pragma once

#include <memory>
#include <string>

#include "battle/content/runtime_config_container.h"
#include "battle/contracts/battle_mode_provider.h"
#include "platform/tasks/task.h"

namespace game::launch {

class IBattleModifiersConfig;

class RuntimeConfigBuilder final : public Object {
 public:
  RuntimeConfigBuilder(std::shared_ptr<IBattleModifiersConfig> modifiers, std::shared_ptr<IFeatureFlags> featureFlags)
      : _modifiers(std::move(modifiers)), _featureFlags(std::move(featureFlags)) {}

  // Loads the battle content. Until then the operations below raise an error.
  void Initialize();
  const battle::RuntimeConfigContainerAsset& ConfigContainer() const;

  const battle::BattleModeConfig* GetBattleModeConfig(battle::BattleMode mode) const;  // null for a mode without one
  battle::AssetRefMap GetMapGuidByName(std::string_view mapName) const;                // empty for an unknown scene

  // A player who hasn't completed the scripted battles gets the next of them, whatever mode he asks for. Only custom
  // matches are the same for everybody.
  Task<simulation::RuntimeConfig> BuildRuntimeConfig(std::shared_ptr<const battle::IBattleModeProvider> provider);
  Task<simulation::GlobalBattleModifiers> LoadGameModifiers(std::string gameMode);

 private:
  battle::AssetRefEntityPrototype GetBot(const simulation::RuntimeConfig& config) const;
  void ChooseScenario(simulation::RuntimeConfig& config, const battle::IBattleModeProvider& provider,
                      battle::TutorialBattles completed) const;
  battle::AssetRefMap ChooseMap(const battle::IBattleModeProvider& provider) const;

  const std::shared_ptr<IBattleModifiersConfig> _modifiers;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const battle::RuntimeConfigContainerAsset* _configContainer = nullptr;
};

// Raises an error for a mode without settings.
const battle::BattleModeConfig& RequireModeConfig(const battle::IBattleModeProvider& provider);

}  // namespace game::launch
