// Questions about generals' skills: what they are, and how far a player is with his.
#pragma once

#include <optional>

#include "simulation/skills/general.h"
#include "simulation/skills/modifiers.h"

namespace game::simulation {

struct SkillData;
struct SkillPassiveData;

// Null for a skill that this battle doesn't know. Ids are hashes.
const SkillData* GetSkillDataByHashcode(const Frame& frame, std::int32_t idHashcode);
const SkillPassiveData* GetPassiveSkillDataByHashcode(const Frame& frame, std::int32_t idHashcode);

// The gain of a skill by its level, for the player who owns the entity; 1 where nothing is known.
FP GetSkillModifier(const Frame& frame, EntityRef entity, std::int32_t skillIdHashcode);

struct SkillInfo {
  const SkillState* state = nullptr;
  const SkillData* data = nullptr;
  explicit operator bool() const { return state && data; }
};
SkillInfo TryGetSkillInfo(const Frame& frame, PlayerRef player, std::int32_t idHashcode);
FP GetSkillCooldown(const Frame& frame, const SkillData& data);  // in this game mode

enum class SkillStateType : std::int32_t {
  NotActivate,  // he hasn't got it, or too few battle points for it
  ReadyToUse,
  InUse,  // for the interface only: the player is aiming
  Active,
  OnCooldown,
};
SkillStateType GetSkillState(const Frame& frame, PlayerRef player, std::int32_t idHashcode);
bool HasEnoughBPToUseSkill(const Frame& frame, PlayerRef player, std::int32_t idHashcode);

// The seconds left, or nullopt when it isn't.
std::optional<FP> IsSkillActive(const Frame& frame, PlayerRef player, std::int32_t idHashcode);
std::optional<FP> IsSkillOnCooldown(const Frame& frame, PlayerRef player, std::int32_t idHashcode);
// Whether views show where the skill was aimed.
bool IsSkillVisualZoneActive(const Frame& frame, const SkillState& state, const SkillData& data);

// The player's first active skill of a type, or null.
const SkillState* TryGetActiveSkill(const Frame& frame, PlayerRef player, SkillType type);
inline bool IsSkillActive(const Frame& frame, PlayerRef player, SkillType type) {
  return TryGetActiveSkill(frame, player, type) != nullptr;
}

// Sums over the player's active skills of a type; what they mean is up to the type.
struct SkillMultiplier {
  FP value;
  FP multiplier;
};
SkillMultiplier GetSkillMultiplier(const Frame& frame, PlayerRef player, SkillType type);

}  // namespace game::simulation
