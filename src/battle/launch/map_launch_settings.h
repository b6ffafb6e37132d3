// The settings with which a scenario of the tutorial starts its battle.
#pragma once

#include <optional>
#include <string>

#include "battle/content/custom_player_deck.h"
#include "battle/content/runtime_config_container.h"
#include "battle/contracts/chapter_loading_screen.h"
#include "protomodel/tutorial/tutorial.proto.h"

namespace game::launch {

// Settings for the launch of a map. Those that are left empty stay as the mode or the profile has them.
struct MapLaunchSettings {
  struct BotConfig {
    battle::AssetRefEntityPrototype BotPrototype;
    lockstep::AssetRef<simulation::ConstructionData> ConstructionData;
    lockstep::AssetRef<simulation::RecruiterConfig> RecruiterConfig;
    protomodel::cards::Nation BotNation{};
    std::optional<battle::CustomPlayerDeck> CustomDeck;
    void Visit(Fields& fields);
  };

  battle::BattleMode Mode = battle::BattleMode::AiMode1X1;
  battle::IChapterLoadingScreen::LoadingScreenData LoadingScreenSettings;
  battle::AssetRefMap Map;
  lockstep::AssetRef<simulation::InitialPlayerState> PlayerState;
  lockstep::AssetRef<simulation::VictoryPointData> VictoryPointData;
  lockstep::AssetRef<simulation::CapturePointData> CapturePointData;
  lockstep::AssetRef<simulation::ResourcePackagePointsManagerConfig> PackagePointsConfig;
  lockstep::AssetRef<simulation::ConstructionData> PlayerConstructionData;
  lockstep::AssetRef<simulation::RecruiterConfig> PlayerRecruiterConfig;
  std::optional<battle::CustomPlayerDeck> PlayerDeck;
  std::uint8_t PlayerTeam = 0;  // 0 for a random one
  bool IsTraining = false;
  BotConfig AllyConfig;  // only for two against two, like the second enemy
  BotConfig Enemy1Config;
  BotConfig Enemy2Config;

  bool Is2x2() const { return battle::BattleModeExtension::Is2X2(Mode); }
  void Visit(Fields& fields);
};

struct LoadingSettings {
  MapLaunchSettings MapSettings;
  protomodel::tutorial::TutorialBattle TutorialBattleId{};
  std::int32_t ScenarioNumber = 0;
  bool IsSoftTutorial = false;
  std::string ChapterName;  // a localisation term
};

}  // namespace game::launch
