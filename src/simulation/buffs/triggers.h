// Skills of cards: buffs that their units get when something happens. A skill is an entity with the component of its
// condition, linked to each unit that it serves.
#pragma once

#include <array>
#include <vector>

#include "simulation/buffs/buff_list.h"

namespace game::simulation {

enum class CardSkillTriggerType : std::uint8_t {
  None,
  AfterSpawn,
  AfterStrategicPointCaptured,
  AfterResourcePointCaptured,
  AfterDestroyingEnemyUnit,
  WhileCapturingStrategicPoint,
  WhileHpIsLessThan30,
  Always,
  AlwaysWithTradeoff,
  WhileRetreating,
};

// From a player's setup.
struct CardSkillDto {
  std::int32_t IdHash = 0;
  FP Duration;
  CardSkillTriggerType TriggerType = CardSkillTriggerType::None;
  std::vector<Effect> Effects;
  void Visit(Fields& fields);
};

struct AfterDestroyingEnemySquadTriggerComponent {};
struct AfterResourcePointCapturedTriggerComponent {};
struct AfterSpawnTriggerComponent {};
struct AfterStrategicPointCapturedTriggerComponent {};
struct AlwaysTriggerComponent {};
struct WhileCapturingStrategicPointTriggerComponent {};
struct WhileRetreatingTriggerComponent {};
struct WhileHpLessThanPercentTriggerComponent {
  FP Value;  // a share of the maximum
  void Visit(Fields& fields);
};

// The card whose units the skill serves.
struct TriggerTarget {
  std::int32_t idHashcode = 0;
  void Visit(Fields& fields);
};

struct TriggerBuffDataContent {
  FP Duration;
  std::array<Effect, Buff::kMostEffects> Effects;
  std::int32_t IdHash = 0;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

struct TriggerDynamicBuffData {
  TriggerBuffDataContent Content;
  void Visit(Fields& fields);
};

struct TriggerLink {
  EntityRef TargetRef;
  EntityRef TriggerComponentRef;
  void Visit(Fields& fields);
};

struct TriggerSource {};      // a unit that comes from a card
struct TriggerBuffTarget {};  // one that accepts these buffs

}  // namespace game::simulation
