// Starts the battles of the tutorial's scenarios: chapters and soft tutorials. It is a global service.
#pragma once

#include <memory>

#include "battle/launch/map_launch_settings.h"
#include "battle/launch/tutorial_load_controllers.h"
#include "framework/assets/view_loader.h"
#include "framework/controllers_tree/controller.h"

namespace game::launch {

class RuntimeConfigBuilder;

class INewTutorialBattleLauncher : public virtual Object {
 public:
  // Raised while the loading screen is still up. The tutorial puts its trigger activators into the scene then.
  Event<> OnTutorialLoaded;

  // Ends when the loading screens are closed. A launch that fails or is refused leads back to the lobby.
  virtual Task<> StartAlternativeTutorial(LoadingSettings settings) = 0;
};

class NewTutorialBattleLauncher final : public Implements<INewTutorialBattleLauncher> {
 public:
  NewTutorialBattleLauncher(std::shared_ptr<RuntimeConfigBuilder> builder,
                            std::shared_ptr<battle::IBattleLoadingScreen> loadingScreen,
                            std::shared_ptr<IViewLoader<battle::IChapterLoadingScreen>> chapterScreens)
      : _builder(std::move(builder)),
        _loadingScreen(std::move(loadingScreen)),
        _chapterScreens(std::move(chapterScreens)) {}

  Task<> StartAlternativeTutorial(LoadingSettings settings) override;

 private:
  struct Configs {
    std::shared_ptr<battle::BattleModeProvider> Provider;
    simulation::RuntimeConfig RuntimeConfig;
    std::shared_ptr<battle::IBattleProfileData> EnemyProfile;
    std::shared_ptr<battle::IBattleProfileData> PlayerProfile;
  };

  Task<bool> Launch();
  Task<> OpenLoadingScreen();
  Task<> CloseLoadingScreen();
  void StartNextLoadingStep(float totalUpperLimit) const;
  Task<> CreateConfig();
  Task<simulation::RuntimeConfig> CreateRuntimeConfig(std::shared_ptr<battle::BattleModeProvider> provider) const;
  void CreateProfiles(battle::BattleProfileHolder& holder);

  const std::shared_ptr<RuntimeConfigBuilder> _builder;
  const std::shared_ptr<battle::IBattleLoadingScreen> _loadingScreen;
  const std::shared_ptr<IViewLoader<battle::IChapterLoadingScreen>> _chapterScreens;
  LoadingStepLogger _loadingLogger;

  // These last for one launch.
  LoadingSettings _settings;
  Configs _configs;
  bool _hasLeftLobby = false;
  ResourcesPtr _chapterResources;
  Ref<battle::IChapterLoadingScreen> _chapterScreen;  // null in a soft tutorial
};

}  // namespace game::launch
