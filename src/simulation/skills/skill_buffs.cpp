/*
 * Turns the buff entries of a skill into buffs on entities. For each entry ApplyBuffs settles the
 * duration and, where needed, scales the effects; AddToReceivers then picks the entities by the
 * entry's type and adds the buff to their BuffList. Entities without such a list are passed over.
 */
#include "simulation/skills/skill_buffs.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/player_state.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/teams.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// A unit whose squad can't be found doesn't count as dead. The small threshold treats a
// fixed-point remainder such as 0.005 as no health.
bool IsSquadDead(const Frame& frame, const Unit& unit) {
  const auto* const squad = frame.Get<Squad>(unit.squad);
  return squad && squad->health < 0.01_fp;
}

using Effects = decltype(Buff::effects);

// As many as a buff holds.
Effects Scaled(std::span<const Effect> effects, FP level) {
  // Effects of type None are skipped and the rest move up without gaps; those beyond the buff's
  // capacity are dropped. Only the value is scaled: 4 at level 1.5 becomes 6, while the timing
  // stays.
  Effects scaled;
  std::size_t count = 0;
  for (const auto& effect : effects)
    if (effect.type != EffectType::None && count < scaled.size())
      scaled[count++] = {.value = effect.value * level, .timeInOutInSec = effect.timeInOutInSec, .type = effect.type};
  return scaled;
}

// Gives the effects to each that the entry of the skill is for.
void AddToReceivers(Frame& frame, const SkillData& data, const SkillBuffsData::BuffInfo& info, const SkillCast& cast,
                    std::span<const Effect> effects, FP duration) {
  // The start is reckoned from the cast, not from now: a cast at 100 with a delay of 5 starts at
  // 105.
  const auto add = [&](const BuffList& receiver) {
    AddBuff(frame, receiver, effects, duration, cast.activateTime + info.delay,
            info.type == SkillBuffsData::BuffType::Units);
  };
  const auto isMeant = [&](const PlayerComponent& owner) {
    return IsProperPlayer(info.target, frame, cast.player, owner.value);
  };
  switch (info.type) {
    using enum SkillBuffsData::BuffType;
    case None:
    case Cover: break;
    case Units:
      // A skill without a zone reaches units anywhere on the map; otherwise the unit itself, not
      // its squad, must stand inside.
      for (const auto [entity, unit, transform, owner, receiver] :
           frame.Filter<Unit, Transform3D, PlayerComponent, BuffList>())
        if (isMeant(owner) && !IsSquadDead(frame, unit) &&
            (data.Zone.Field == SkillZone::None || data.Zone.IsInside(cast.input, transform.position)))
          add(receiver);
      break;
    case ResourceGenerators:
      for (const auto [entity, generator, owner, receiver] :
           frame.Filter<ResourceGenerator, PlayerComponent, BuffList>())
        if (isMeant(owner)) add(receiver);
      break;
    case Recruiter:
      for (const auto [entity, recruiter, owner, receiver] :
           frame.Filter<simulation::Recruiter, PlayerComponent, BuffList>())
        if (isMeant(owner)) add(receiver);
      break;
    // Goes to the units of the casting squad without asking info.target. A caster that is gone or
    // is no squad gets nothing.
    case OnlyCaster:
      if (const auto* const squad = frame.IsValid(cast.caster) ? frame.Get<Squad>(cast.caster) : nullptr)
        for (const auto unit : frame.Resolve(squad->units))
          if (const auto* const receiver = frame.IsValid(unit) ? frame.Get<BuffList>(unit) : nullptr) add(*receiver);
      break;
    case CapturePointTarget:  // which another device has named: it could be anything
      if (frame.IsValid(cast.input.targetRef) && frame.Has<CapturePoint>(cast.input.targetRef))
        if (const auto* const receiver = frame.Get<BuffList>(cast.input.targetRef)) add(*receiver);
      break;
  }
}

}  // namespace

void ApplyBuffs(Frame& frame, const SkillData& data, const SkillCast& cast) {
  // Predicted frames are left without the buffs, so callers must not expect them there right after
  // the cast.
  if (frame.IsPredicted()) return;
  const auto [defaultDuration, modifier] = data.GetDuration(frame, cast.player);
  for (const auto& info : data.buffs) {
    // The modifier applies only to an entry's own duration: 10 with a modifier of 1.5 lasts 15.
    // The default is used just as GetDuration returns it.
    const auto duration = info.duration > 0 ? info.duration * modifier : defaultDuration;
    // Only the buffs of a skill of sight grow with its level.
    const bool isScaled = data.type == SkillType::IncreaseVisibility;
    const auto scaled =
        isScaled ? Scaled(info.effects, data.GetModifier(frame, TryGetPlayerAvatarRef(frame, cast.player))) : Effects();
    // The span only points to the effects, either to the local copy or to the skill's data, so
    // scaled has to live until the call returns.
    AddToReceivers(frame, data, info, cast, isScaled ? std::span<const Effect>(scaled) : info.effects, duration);
  }
}

}  // namespace game::simulation
