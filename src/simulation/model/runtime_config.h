// The setup of a battle, the same on every device. Peers exchange the record, so its fields are listed in the order
// that all of them share.
#pragma once

#include "platform/lockstep/rules.h"
#include "simulation/model/battle_modifiers.h"
#include "simulation/model/engine.h"
#include "simulation/movement/movement_cheats.h"

namespace game::simulation {

struct BlockedWeaponsToDamagePropsData;
struct CapturePointData;
struct ConditionalBuffsData;
struct FormationData;
struct InitialPlayerState;
struct Map;
struct ResourcePackagePointsManagerConfig;
struct SimulationConfig;
struct SkillsContainer;
struct VictoryPointData;

enum class LogsType : std::uint8_t {
  None = 0,
  Mastery = 1,
  GeneralSkills = 2,
  GeneralPassiveSkills = 4,
  GeneralAllSkills = 6,
};

struct RuntimeConfig : BattleSetup {
  AssetRef<simulation::Map> Map;
  AssetRef<simulation::SimulationConfig> SimulationConfig;
  AssetRef<InitialPlayerState> initialPlayerStateRef;
  AssetRef<ConditionalBuffsData> conditionalBuffData;
  AssetRef<VictoryPointData> victoryPointData;
  AssetRef<CapturePointData> capturePointDataRef;
  AssetRef<ResourcePackagePointsManagerConfig> resourcePackagePointsManagerConfigRef;
  AssetRef<EntityPrototype> botPrototypeRef;
  std::vector<std::uint8_t> chosenBotBuildingOrderIndexes;
  AssetRef<BlockedWeaponsToDamagePropsData> blockedWeaponsData;
  FP activateBotCooldown;    // seconds until a bot takes over from a player who is gone
  std::int32_t mapSize = 0;  // the side of the square around the origin
  FP mapGroundLevel;
  AssetRef<FormationData> formationDataRef;
  bool isTutorial = false;
  bool isSoftTutorial = false;
  bool debugMode = false;
  LogsType logsType = LogsType::None;
  bool isNewTutorial = false;
  AssetRef<SkillsContainer> skillsContainer;
  std::int32_t currentTutorialId = 0;
  std::uint8_t teamCount = 0;
  simulation::GlobalBattleModifiers GlobalBattleModifiers;
  simulation::MovementCheats MovementCheats;

  // Whether scenarios may steer the battle. The later battles of the step tutorial have its id and no mark of their
  // own.
  bool IsScripted() const { return isTutorial || isSoftTutorial || isNewTutorial || currentTutorialId != 0; }
  void Visit(Fields& fields);
};

}  // namespace game::simulation
