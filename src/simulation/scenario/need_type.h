// The kinds of conditions that configuration and tutorials test, and what a battle reports about them.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

// The first 64 are also the kinds that quests have.
enum class NeedType : std::int32_t {
  // Has the number 0, and the others count up from it without gaps. A kind put in between
  // renumbers all that follow it.
  ButtonClicked,
  UnitsSelected,
  UnitsSentToPoint,
  PointStateChanged,
  BuildingSelected,
  BuildingBuilt,
  SquadCreated,
  SquadDestroyed,
  PlayerFailGame,
  BattleCount,
  SquadDisbanded,
  SupplyPointsDiff,
  VictoryPoints,
  AvailableBuilding,
  AvailableSquads,
  AvailableUnits,
  AvailableSquadsOfType,
  // Still takes the number 17. Without this entry SquadOfTypeCreated and all later kinds would
  // move down by one.
  AvailableUnitsOfAdvantageType_obsolete,
  SquadOfTypeCreated,
  CapturePointsState,
  DestroyBuilding,
  CheckChance,
  CheckBattleTime,
  SquadSelected,
  BuildingDestroyed,
  SpendAmmo,
  SpendSupply,
  ChangeSpecialization,
  CaptureResourcePack,
  CoverDestroyed,
  TookVictoryPoints,
  // Sent for each reported hit with the shooter's player and entity, even when the value is 0.
  MakeDamage,
  ResourcePointCaptured,
  StrategicPointCaptured,
  RestoredHealth,
  WonWithCards,
  WonBattle,
  RankUpMax,
  LootboxOpened,
  SoftMoneySpent,
  CardLevelUped,
  DailyOfferBought,
  WonWithCondition,
  MadeActionInBattle,
  TutorialPassed,
  UIElementActive,
  SceneLoaded,
  SceneActive,
  PlayerTier,
  SimulationTimePassedSinceLastTutorialStep,
  ShopGroupSelected,
  LootboxRewardWidgetStateChanged,
  TutorialCheckpointPassed,
  TapModeChecker,
  EconomyUpgraded,
  SquadInRadius,
  TargetInRadius,
  IsBuildingUnderConstruction,
  SupplyAmountChanged,
  HasCardInCurrentDeck,
  TierAvailableToUpgrade,
  TierUpgrading,
  FirstBloodAchieved,
  // Number 63, so the last of the 64 kinds that quests share. ProfileDateCreated, number 64, is
  // the first beyond them.
  SkillActivated,
  ProfileDateCreated,
  DailyQuestRewardsCountChanged,
  DailyQuestRewardTaken,
  LeagueRewardsCountChanged,
  LeagueRewardTaken,
  MarathonRewardsCountChanged,
  MarathonRewardTaken,
  HornOfPlentyFillmentChanged,
  // Unlike MakeDamage, this names the victim's player and entity, and value4 holds the type of the
  // victim's unit.
  MakeNoDamage,
  HealthChanged,
  TutorialInBattle,
  CheckGameState,
  ClientBattleLoaded,
  CheckConfigTag,
  AllTutorialsCompleted,
  CheckPlayerRating,
  CheckPVPBattleStreak,
  HardMoneySpent,
  NewUIActive,
  FeatureFlagEnabled,
  NewTutorialChapterNumber,
  IsNewTutorialEnabled,
  NewSoftTutorialNumber,
  LobbyLoaded,
  CheckOneTimeReward,
  IsNewMetaTutorialEnabled,
  IsChapterBattle,
  BattleFinished,
  DrawRewardCollected,
};

// The parameter of an occurrence, by the kind of condition that it may fulfil.
struct SimNeedParam {
  // What the numbers mean depends on the kind. For MakeDamage they are the damage, the hash of the
  // card and whether the shooter is coverable, as 0 or 1.
  std::int32_t value = 0;
  std::int32_t value2 = 0;
  std::int32_t value3 = 0;
  std::int32_t value4 = 0;
  std::int32_t value5 = 0;
  PlayerRef playerRef;
  EntityRef entityRef;

  // Leaves value2 to value5 out: a parameter with only value2 = 5 counts as empty.
  bool IsEmpty() const { return value == 0 && !playerRef && !entityRef; }
};

}  // namespace game::simulation
