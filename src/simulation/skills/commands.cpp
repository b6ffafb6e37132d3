/*
 * Carries out the two commands by which players use skills, one for the general's skills and one
 * for the skill of a single squad. The input comes from a player's device, so each command first
 * checks that the skill is really the player's and fits the aim into the map. The general's skill
 * also passes CheckAim, which may refuse the place, before TryActivateSkill decides. The squad's
 * skill is applied at once and then starts its cooldown. A command that fails a check simply does
 * nothing.
 */
#include "simulation/skills/commands.h"

#include <algorithm>
#include <optional>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_player.h"
#include "simulation/movement/position_utils.h"
#include "simulation/scenario/need_events.h"
#include "simulation/skills/events.h"
#include "simulation/skills/skill_effects.h"
#include "simulation/skills/skill_lookup.h"

namespace game::simulation {
namespace {

// Of a rectangle that begins where it is aimed and reaches ahead: what lies nearest to the place.
FPVector2 NearestPoint(const SkillZoneRectangle& zone, const SkillInput& input, FPVector2 place) {
  const auto ahead = input.direction.Normalized();
  const FPVector2 aside{-ahead.y, ahead.x};
  const auto start = input.position.XZ();
  // Measures the place along both axes of the rectangle and clamps each share. With start (0, 0),
  // ahead (0, 1), width 4 and length 10, the place (3, 12) gives 12 ahead, cut to 10, and -3
  // aside, cut to -2, hence the point (2, 10).
  return start + ahead * Clamp(Dot(place - start, ahead), 0, zone.length) +
         aside * Clamp(Dot(place - start, aside), -zone.width / 2, zone.width / 2);
}

// What the skill is aimed at, or nothing where no player's screen would have let him aim: another device has sent it.
std::optional<SkillInput> CheckAim(const Frame& frame, PlayerRef player, const SkillData& data, SkillInput input) {
  input.position = ClampToMap(frame, input.position);
  switch (data.targetType) {
    using enum SkillData::TargetType;
    case None: return input;
    case CapturePointsSelectableAll: {
      // The entity must still exist and be a capture point. Its own position then replaces the one
      // sent, and the check for the enemy base below is not made.
      const bool isPoint = frame.IsValid(input.targetRef) && frame.Has<CapturePoint>(input.targetRef);
      const auto* const transform = isPoint ? frame.Get<Transform3D>(input.targetRef) : nullptr;
      if (!transform) return std::nullopt;
      input.position = transform->position;
      return input;
    }
    case Aim:
    case CarpetBombing: break;
  }
  auto nearest = input.position.XZ();
  if (data.Zone.Field == SkillZone::RECTANGLE) {
    // A rectangle without a direction has no axes to measure along.
    if (input.direction == FPVector2()) return std::nullopt;
    nearest = NearestPoint(data.Zone.Rectangle, input, GetForbiddenZone(frame, player).first.XZ());
  }
  // Only the rectangle's point nearest to the forbidden zone is tested; other shapes are judged by
  // the aimed position alone.
  return IsInEnemyBase(frame, player, nearest) ? std::nullopt : std::optional(input);
}

}  // namespace

void ActivateSkillCommand::Execute(Frame& frame, PlayerRef player) {
  const auto* const data = frame.PlayerData<RuntimePlayer>(player);
  if (!data || std::ranges::find(data->general.skillIds, skillHashCode) == data->general.skillIds.end()) return;
  const auto* const skill = GetSkillDataByHashcode(frame, skillHashCode);
  const auto input = skill ? CheckAim(frame, player, *skill, skillInput) : std::nullopt;
  if (input && TryActivateSkill(frame, player, TryGetPlayerAvatarRef(frame, player), skillHashCode, *input))
    SendNeedEvent(frame, NeedType::SkillActivated,
                  {.value = 1, .value2 = data->general.idHash, .value3 = data->nation, .playerRef = player});
}

void ActivateSquadSkillCommand::Execute(Frame& frame, PlayerRef player) {
  const auto* const owner = frame.IsValid(entityRef) ? frame.Get<PlayerComponent>(entityRef) : nullptr;
  auto* const skill = frame.Get<SquadSkillApplier>(entityRef);
  // The squad must belong to the sender, who needs an avatar, and its last use must have cooled
  // down.
  if (!owner || owner->value != player || !TryGetPlayerAvatarRef(frame, player) || !skill || skill->cooldown > 0)
    return;
  const auto* const data = frame.Find(skill->skillDataRef);
  // Carriers have a command of their own.
  if (!data || data->type == SkillType::CarrierAbility) return;
  skillInput.position = ClampToMap(frame, skillInput.position);
  // Buffs count by the time of the frame. The battle's clock starts later: by it, they would begin too early.
  ActivateSkillInstantly(frame, *data, {player, entityRef, skillInput, frame.GameTime()},
                         GetModifiers(frame, entityRef).totalDamage);
  // Set only after the skill has been applied, so a refused command costs no waiting time.
  skill->cooldown = data->cooldown;
  frame.Raise<EventSquadSkillActivated>(entityRef);
}

void ActivateSkillCommand::Visit(Fields& fields) {
  fields("skillHashCode", skillHashCode);
  fields("skillInput", skillInput);
}

void ActivateSquadSkillCommand::Visit(Fields& fields) {
  fields("entityRef", entityRef);
  fields("skillInput", skillInput);
}

}  // namespace game::simulation
