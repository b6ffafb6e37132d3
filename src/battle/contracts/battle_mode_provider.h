// Describes the battle that is being started or fought. It is a battle service from the launch to the unload:
//
//   if (BattleModeExtension::Is2X2(BattleServices::Get<IBattleModeProvider>()->BattleMode)) ...
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "battle/content/battle_mode.h"
#include "battle/content/custom_player_deck.h"
#include "framework/locators/battle_services.h"
#include "protomodel/tutorial/tutorial.proto.h"

namespace game::battle {

struct BattleModeConfig;

struct BattleDescription {
  battle::BattleMode BattleMode = battle::BattleMode::None;
  const battle::BattleModeConfig* BattleModeConfig = nullptr;  // null for a mode without settings
  std::optional<CustomPlayerDeck> BotDeck;
  bool IsTraining = BattleMode == battle::BattleMode::AiMode1X1;
  bool IsAdsWatchedForPlay = false;
  std::int32_t TutorialBattleNumber = -1;
  bool IsSoftTutorial = false;
  float SearchOpponentSec = 0;
  protomodel::tutorial::TutorialBattle TutorialBattleId{};
  std::string GameMode;  // the key of the battle's modifiers; empty for the default ones
};

class BattleModeProvider final : public Implements<IBattleService>, public BattleDescription {
 public:
  explicit BattleModeProvider(BattleDescription description) : BattleDescription(std::move(description)) {}

  std::string CurrentMapName;  // the map's scene, once it is loaded; custom matches know it earlier

  bool IsTutorialBattle() const { return TutorialBattleNumber >= 0; }
  std::uint8_t MaxPlayers() const { return BattleModeExtension::GetMaxPlayers(BattleMode); }
  std::uint8_t TeamCount() const { return 2; }
  std::uint8_t GetPlayersPerTeam() const { return BattleModeExtension::GetMaxPlayerPerTeam(BattleMode); }
};

using IBattleModeProvider = BattleModeProvider;

}  // namespace game::battle
