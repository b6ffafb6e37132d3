// A condition as configuration: at least three squads of a type, a point captured, a number of seconds passed.
#pragma once

#include "simulation/buildings/construction_type.h"
#include "simulation/combat/entity_filter.h"
#include "simulation/economy/capture_state.h"
#include "simulation/flow/game_state.h"
#include "simulation/flow/player_statistics.h"
#include "simulation/model/comparison.h"
#include "simulation/model/entity_tag.h"
#include "simulation/model/values.h"
#include "simulation/scenario/need_type.h"
#include "simulation/squads/unit_type.h"

namespace game::simulation {

struct SquadData;
struct UnitData;

enum class SimNation : std::int32_t { NoNation, Germany, USSR, USA, UK };

enum class TutorialId : std::int32_t {
  FirstBattle = 1,
  FirstLoot,
  CollectBootCampReward,
  GoToBattle,
  SecondBattleDeprecatedNotUse,
  FTUE2,
  BuyCards,
  CardTraining,
  CardLeveling,
  LevelingFinish,
  ThirdBattle,
  FourthBattle,
  FifthBattle,
  MasteryUpgrade,
  FinalGoToBattle,
};

// The kind decides which of the fields count.
struct Need : Asset {
  NeedType needType = NeedType::ButtonClicked;
  bool isNot = false;  // "not" in data

  std::int32_t value = 0;  // what a measured value is compared with
  Comparison comparison = Comparison::Equal;
  std::int32_t count = 0;
  Comparison countComparison = Comparison::Equal;
  FP fpValue;

  bool myPlayer = false;  // only what belongs to the player for whom the condition is tested
  bool flag = false;
  SimNation nation = SimNation::NoNation;
  std::int32_t rarity = 0;  // 0 for any, as the tier
  std::int32_t tier = 0;
  EntityTag tags{};
  EntityType entityType = EntityType::None;
  UnitType unitType = UnitType::NoType;
  ConstructionType constructionType = ConstructionType::None;
  bool isBuilt = false;
  MetaConnector metaConnector;
  AssetRef<SquadData> squadData;
  AssetRef<UnitData> unitData;
  std::vector<EntityFiltersArray> entityFiltersOr;

  CapturePointId pointId = CapturePointId::myA;
  std::vector<CapturePointId> points;
  CaptureExtendedState state = CaptureExtendedState::Neutral;
  GameState gameState = GameState::None;

  // For the client's own conditions
  std::int32_t elementId = 0;
  std::int32_t shopGroup = 0;
  std::int32_t showingState = 0;
  std::int32_t tapMode = 0;
  AssetRef<EntityViewAsset> view;
  std::string stringValue;
  TutorialId tutorialId{};
  FPVector2 vector2;

  void Visit(Fields& fields);
};

}  // namespace game::simulation
