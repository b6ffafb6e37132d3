// The general who leads a player's army, and the state of his skills in a battle.
#pragma once

#include <array>

#include "simulation/skills/skill_input.h"

namespace game::simulation {

struct SkillData;

enum class SkillType : std::int32_t {
  IncreaseVisibility,
  SpawnSquads,
  IncreaseSpeedAndPower,
  InstantResources,
  CapturePointShelling,
  MissileStrike,
  ImmortalityZoned,
  FixedInstantTierBasedSupplies,
  CapturePointMining,
  ImmortalityGlobal,
  SpawnVoidZone,
  DirectStrike,
  CarrierAbility,
  DivineWind,
  BuffsApply,
  SpawnEntityAtCasterPosition,
};

struct GeneralPassiveSkill {
  std::int32_t idHashcode = 0;
  FP modifier;  // 0 for what the skill's configuration says
  void Visit(Fields& fields);
};

// How much a skill gains by its level.
struct SkillModifiers {
  std::int32_t idHashcode = 0;
  FP modifier = 1;
  void Visit(Fields& fields);
};

// From a player's setup. Ids are hashes; 0 for none.
struct General {
  std::int32_t idHash = 0;
  std::int32_t level = 0;
  std::array<std::int32_t, 3> skillIds{};
  std::array<GeneralPassiveSkill, 2> passiveSkills;
  void Visit(Fields& fields);
};

struct SkillState {
  FP activateTime;  // FP::kMin before the first time
  SkillInput skillInput;
  SkillType type{};
  std::int32_t idHashcode = 0;
  std::int32_t activateCount = 0;  // the number of the last period that has been dealt with, see strikes.cpp
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// On the player's avatar.
struct SkillStates {
  DictionaryRef<std::int32_t, SkillState> skillStates;  // by the hash of the skill's id
  std::int32_t cheatResourceType = 0;
  void Visit(Fields& fields);
};

// On a squad with a skill of its own.
struct SquadSkillApplier {
  AssetRef<SkillData> skillDataRef;
  FP cooldown;  // seconds left
  void Visit(Fields& fields);
};

// On an entity whose skill is about to bring in a squad.
struct DelayedSpawnSkill {
  AssetRef<EntityPrototype> EntityPrototypeRef;
  FP DelaySeconds;
  FP DelaySecondsLeft;
  FPVector3 Position;
  FPQuaternion Rotation;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
