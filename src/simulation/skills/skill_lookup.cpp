/*
 * Works out how far a player is with his skills, from stored activation times rather than stored
 * states. The avatar's dictionary gives the SkillState, the container in the runtime config gives
 * the SkillData, and a SkillInfo counts only when it has both. TimeLeft compares the activation
 * plus some seconds with the game time, and the questions about activity, cooldown and shown zones
 * all go through it. The frame is only read here; activation writes the states elsewhere.
 */
#include "simulation/skills/skill_lookup.h"

#include "platform/lockstep/frame.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/skill_data.h"

namespace game::simulation {
namespace {

// A player without an avatar or without states gets an empty dictionary, so callers can loop over
// it or search it without a check of their own.
Dictionary<std::int32_t, const SkillState> SkillsOf(const Frame& frame, PlayerRef player) {
  const auto* const states = frame.Get<SkillStates>(TryGetPlayerAvatarRef(frame, player));
  return states ? frame.Resolve(states->skillStates) : Dictionary<std::int32_t, const SkillState>();
}

// Returns what is left of so many seconds since the last activation.
std::optional<FP> TimeLeft(const Frame& frame, const SkillState& state, FP seconds) {
  // The lowest value marks a skill that was never used. It must be caught before the sum, since a
  // negative number of seconds, as a negative modifier yields, would take it below the range.
  if (state.activateTime == FP::kMin) return std::nullopt;
  const auto end = state.activateTime + seconds;
  const auto now = frame.GameTime();
  // The end itself still counts: 2 seconds begun at 5 give 0 left at 7, not nullopt. Callers must
  // therefore test whether there is a value, not whether it is above 0.
  return end >= now ? std::optional(end - now) : std::nullopt;
}

std::optional<FP> ActiveTimeLeft(const Frame& frame, PlayerRef player, const SkillInfo& skill) {
  return TimeLeft(frame, *skill.state, skill.data->GetDuration(frame, player).seconds);
}

bool HasBattlePoints(const Frame& frame, PlayerRef player, const SkillData& data) {
  const auto* const state = TryGetPlayerState(frame, player);
  return state && state->battlePoints >= data.cost;
}

// Calls back for the player's active skills of a type until the answer is yes.
template <class Visitor>
void VisitActive(const Frame& frame, PlayerRef player, SkillType type, const Visitor& visit) {
  for (const auto [id, state] : SkillsOf(frame, player)) {
    // The type was copied into the state at activation, so other skills are passed over without
    // looking up their data.
    if (state.type != type) continue;
    const SkillInfo skill{&state, GetSkillDataByHashcode(frame, id)};
    if (skill && ActiveTimeLeft(frame, player, skill) && visit(skill)) return;
  }
}

}  // namespace

const SkillData* GetSkillDataByHashcode(const Frame& frame, std::int32_t idHashcode) {
  const auto* const container = frame.Find(frame.Setup<RuntimeConfig>().skillsContainer);
  // A battle without a container, or with one that lacks the id, ends in null alike.
  return container ? frame.Find(container->TryGetSkillData(idHashcode)) : nullptr;
}

const SkillPassiveData* GetPassiveSkillDataByHashcode(const Frame& frame, std::int32_t idHashcode) {
  const auto* const container = frame.Find(frame.Setup<RuntimeConfig>().skillsContainer);
  return container ? frame.Find(container->TryGetPassiveSkillData(idHashcode)) : nullptr;
}

FP GetSkillCooldown(const Frame& frame, const SkillData& data) {
  return frame.Setup<RuntimeConfig>().GlobalBattleModifiers.ApplyModifier(
      NumericModifierKey::GeneralSkillCooldownModifier, data.cooldown);
}

FP GetSkillModifier(const Frame& frame, EntityRef entity, std::int32_t skillIdHashcode) {
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  // Goes from the entity to its owner, then to the modifiers that came with that player's data. An
  // entity without owner, a player without data and a skill not listed all end at the default
  // below.
  if (const auto* const player = owner ? frame.PlayerData<RuntimePlayer>(owner->value) : nullptr)
    for (const auto& skill : player->skillModifiers)
      if (skill.idHashcode == skillIdHashcode) return skill.modifier;
  return SkillModifiers().modifier;
}

SkillInfo TryGetSkillInfo(const Frame& frame, PlayerRef player, std::int32_t idHashcode) {
  return {SkillsOf(frame, player).Find(idHashcode), GetSkillDataByHashcode(frame, idHashcode)};
}

// The order of the tests decides. With a duration of 1 and a cooldown of 2, a skill is Active up
// to 1 second, OnCooldown up to 2 and then depends on battle points. A cooldown shorter than the
// duration never shows.
SkillStateType GetSkillState(const Frame& frame, PlayerRef player, std::int32_t idHashcode) {
  const auto skill = TryGetSkillInfo(frame, player, idHashcode);
  if (!skill) return SkillStateType::NotActivate;
  if (ActiveTimeLeft(frame, player, skill)) return SkillStateType::Active;
  if (TimeLeft(frame, *skill.state, GetSkillCooldown(frame, *skill.data))) return SkillStateType::OnCooldown;
  return HasBattlePoints(frame, player, *skill.data) ? SkillStateType::ReadyToUse : SkillStateType::NotActivate;
}

// Asks only about points, not whether the player has the skill.
bool HasEnoughBPToUseSkill(const Frame& frame, PlayerRef player, std::int32_t idHashcode) {
  const auto* const data = GetSkillDataByHashcode(frame, idHashcode);
  return data && HasBattlePoints(frame, player, *data);
}

std::optional<FP> IsSkillActive(const Frame& frame, PlayerRef player, std::int32_t idHashcode) {
  const auto skill = TryGetSkillInfo(frame, player, idHashcode);
  return skill ? ActiveTimeLeft(frame, player, skill) : std::nullopt;
}

// Doesn't look at the duration, so a skill can be on cooldown here while GetSkillState calls it
// Active.
std::optional<FP> IsSkillOnCooldown(const Frame& frame, PlayerRef player, std::int32_t idHashcode) {
  const auto skill = TryGetSkillInfo(frame, player, idHashcode);
  return skill ? TimeLeft(frame, *skill.state, GetSkillCooldown(frame, *skill.data)) : std::nullopt;
}

bool IsSkillVisualZoneActive(const Frame& frame, const SkillState& state, const SkillData& data) {
  // Counted from the activation with a time of its own, so the zone may vanish before the skill
  // ends or outlast it.
  return TimeLeft(frame, state, data.zoneShowTime).has_value();
}

const SkillState* TryGetActiveSkill(const Frame& frame, PlayerRef player, SkillType type) {
  const SkillState* active = nullptr;
  VisitActive(frame, player, type, [&](const SkillInfo& skill) {
    active = skill.state;
    // Ends the walk at the first match.
    return true;
  });
  return active;
}

SkillMultiplier GetSkillMultiplier(const Frame& frame, PlayerRef player, SkillType type) {
  SkillMultiplier sum;
  VisitActive(frame, player, type, [&](const SkillInfo& skill) {
    sum.value += skill.data->value;
    sum.multiplier += skill.data->multiplier;
    // Keeps the walk going, so that all active skills of the type add up. Without one both sums
    // stay 0.
    return false;
  });
  return sum;
}

}  // namespace game::simulation
