/*
 * Carries out skills. TryActivateSkill is the way for a general's skill: it checks the state,
 * takes the battle points, records the activation and hands a SkillCast to ActivateSkillInstantly,
 * which can also be called directly with a cast and then neither checks nor pays. That one does
 * what the skill's type asks for at once and ends with the buffs. The activation must be recorded
 * before the effects run, because the multiplier for void zones is summed over the skills that are
 * active by then.
 */
#include "simulation/skills/skill_effects.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/signals.h"
#include "simulation/combat/void_zone.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/skills/events.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/recruitment.h"

namespace game::simulation {
namespace {

// Place selects what gets the view, capture points or headquarters. The duration is worked out
// once, from the level of the player who casts, and holds for the places of his team mates too.
template <class Place>
void IncreaseVisibility(Frame& frame, const SkillData& data, const SkillCast& cast) {
  const auto duration = data.GetDuration(frame, cast.player).seconds;
  for (const auto [entity, place, range, owner] : frame.Filter<Place, ViewRange, PlayerComponent>())
    if (ArePlayersInSameTeam(frame, owner.value, cast.player))
      AddBuffToCapturePoint(frame, entity, data, cast.activateTime, duration);
}

// The outcome of each recruitment is ignored, so a unit that can't be recruited doesn't keep the
// others from coming.
void SpawnSquads(Frame& frame, const SkillData& data, PlayerRef player, EntityRef recruiter) {
  for (const auto& unit : data.units)
    for (std::int32_t i = 0; i < unit.amount; ++i)
      TryRecruitUnit(frame, {.player = player,
                             .creator = recruiter,
                             .squadHash = unit.metaConnector.idHashcode,
                             .isSkill = true,
                             .cheat = true,
                             .instant = true});
}

// A gift: it is no income, and statistics don't count it.
void GiveSupply(Frame& frame, PlayerRef player, FP amount) {
  if (auto* const state = TryGetPlayerState(frame, player)) state->supply += amount;
}

// Per second, over the player's enabled generators. The battle's modifier is applied to each
// generator's supply before it is added.
FP IncomeOf(const Frame& frame, PlayerRef player) {
  const auto& mode = frame.Setup<RuntimeConfig>().GlobalBattleModifiers;
  FP income;
  for (const auto [entity, generator, owner] : frame.Filter<ResourceGenerator, PlayerComponent>())
    if (generator.enabled && owner.value == player)
      income +=
          mode.ApplyModifier(NumericModifierKey::SupplyIncomeModifier, GetSupplyPerSecond(frame, generator, player));
  return income;
}

FP SupplyOfTier(const Frame& frame, const SkillData& data, PlayerRef player) {
  const auto* const state = TryGetPlayerState(frame, player);
  // Tiers count from 1, so tier 1 takes values[0]. Tier 0 wraps around to a huge index, and a
  // player without state gets the size itself; both fail the bounds check below and give 0, as
  // does a tier beyond the list.
  const auto index = state ? static_cast<std::size_t>(state->tier) - 1 : data.values.size();
  return index < data.values.size() ? data.values[index] * data.GetModifier(frame, TryGetPlayerAvatarRef(frame, player))
                                    : 0;
}

// The zone's asset must exist, since it is dereferenced unchecked; both callers look it up first.
void OpenVoidZone(Frame& frame, AssetRef<VoidZoneData> zone, const SkillCast& cast, FP damageModifier, FP lifetime) {
  const auto delay = frame.Find(zone)->spawnDelay;
  if (delay > 0)
    frame.Signal(&ISignalSpawnVoidZoneDelayed::SpawnVoidZoneDelayed, cast.player, EntityRef(), zone,
                 cast.input.position, damageModifier, lifetime, delay);
  else
    frame.Signal(&ISignalSpawnVoidZone::SpawnVoidZone, cast.player, EntityRef(), zone, cast.input.position,
                 damageModifier, lifetime);
}

void SpawnAtCaster(Frame& frame, const SkillData& data, EntityRef caster) {
  const auto* const transform = frame.Get<Transform3D>(caster);
  if (!transform) return;
  // Place and rotation are copied now, so the squad will appear where the caster stood at this
  // moment, even if it moves on during the delay.
  frame.Set(caster, DelayedSpawnSkill{.EntityPrototypeRef = data.EntityPrototypeRefToSpawn,
                                      .DelaySeconds = data.CastSeconds,
                                      .DelaySecondsLeft = data.CastSeconds,
                                      .Position = transform->position,
                                      .Rotation = transform->rotation});
  frame.Raise<EventDelayedSpawnSkillStarted>(caster);
}

}  // namespace

bool TryActivateSkill(Frame& frame, PlayerRef player, EntityRef caster, std::int32_t idHashcode,
                      const SkillInput& input) {
  // ReadyToUse implies that the player has a state for this skill and that its data exists, so the
  // pointers below are used without further checks.
  if (GetSkillState(frame, player, idHashcode) != SkillStateType::ReadyToUse) return false;
  const auto& data = *GetSkillDataByHashcode(frame, idHashcode);
  // The last step that can refuse. It comes before the state is written, so a skill that isn't
  // paid for doesn't begin to cool down.
  if (!TryAddResource(frame, player, BattleResourceType::Battlepoints, -FP(data.cost), true)) return false;

  const auto now = frame.GameTime();
  const auto states = frame.Resolve(frame.Get<SkillStates>(TryGetPlayerAvatarRef(frame, player))->skillStates);
  auto& state = *states.Find(idHashcode);
  state.type = data.type;
  // Duration and cooldown are both counted from this one time.
  state.activateTime = now;
  state.skillInput = input;

  // A SpawnVoidZone skill is active since the lines above and so counts its own multiplier. A sum
  // of 0 means that none applies and becomes 1, or the zone would do no damage.
  const auto zones = GetSkillMultiplier(frame, player, SkillType::SpawnVoidZone).multiplier;
  ActivateSkillInstantly(frame, data, {player, caster, input, now}, zones == 0 ? 1 : zones);
  frame.Raise<EventOnSkillActivated>(player, idHashcode, input);
  ProcessSkillActivatedStatistics(frame, player);
  return true;
}

void ActivateSkillInstantly(Frame& frame, const SkillData& data, const SkillCast& cast, FP voidZoneDamageMultiplier) {
  const auto player = cast.player;
  switch (data.type) {
    case SkillType::IncreaseVisibility:
      if (data.affectHQMode)
        IncreaseVisibility<Headquarters>(frame, data, cast);
      else
        IncreaseVisibility<CapturePoint>(frame, data, cast);
      break;
    case SkillType::SpawnSquads: {
      const auto recruiter = TryGetRecruiterRef(frame, player);
      // Leaves the method altogether, so without a recruiter the skill's buffs aren't given
      // either.
      if (!recruiter) return;
      SpawnSquads(frame, data, player, recruiter);
      break;
    }
    case SkillType::InstantResources:
      // Pays the income of the skill's duration in advance: with value 2, 10 seconds and an income
      // of 2 per second, the player gets 40.
      GiveSupply(frame, player, data.value * (data.GetDuration(frame, player).seconds * IncomeOf(frame, player)));
      break;
    case SkillType::FixedInstantTierBasedSupplies: GiveSupply(frame, player, SupplyOfTier(frame, data, player)); break;
    case SkillType::SpawnVoidZone:
      // An unknown zone opens nothing, but the buffs below still come.
      if (frame.Find(data.voidZoneDataRef)) {
        // The level can raise the damage here and the lifetime through GetDuration; each has its
        // own flag in the data.
        const auto level =
            data.voidZoneDamageModifableByLevel ? data.GetModifier(frame, TryGetPlayerAvatarRef(frame, player)) : FP(1);
        OpenVoidZone(frame, data.voidZoneDataRef, cast, voidZoneDamageMultiplier * level,
                     data.GetDuration(frame, player).seconds);
      }
      break;
    case SkillType::BuffsApply:
      // The zone is an extra to the buffs here: it lives as long as its own asset says, not as
      // long as the skill, and the level doesn't change its damage.
      if (const auto* const zone = frame.Find(data.voidZoneDataRef))
        OpenVoidZone(frame, data.voidZoneDataRef, cast, voidZoneDamageMultiplier, zone->lifetime);
      break;
    case SkillType::SpawnEntityAtCasterPosition: SpawnAtCaster(frame, data, cast.caster); break;
    default: break;  // strikes come over the next ticks; others only give buffs or are looked up while they are active
  }
  ApplyBuffs(frame, data, cast);
}

void AddBuffToCapturePoint(Frame& frame, EntityRef point, const SkillData& data, FP activateTime, FP duration) {
  const auto buffs = frame.GetOrAdd<BuffList>(point)->timedBuffs;
  // An earlier wider view stays as it is: neither its strength nor its time is renewed.
  if (IsEffectApplied(frame, buffs, EffectType::ViewRange)) return;
  Buff buff{.timeLeft = duration, .timeStart = activateTime};
  buff.effects[0] = {.value = data.value, .timeInOutInSec = data.timeInOutInSec, .type = EffectType::ViewRange};
  AddWithCheck(frame, buffs, buff);
}

void RemoveBuffFromCapturePoint(Frame& frame, EntityRef point) {
  const auto* const list = frame.Get<BuffList>(point);
  if (!list) return;
  const auto buffs = frame.Resolve(list->timedBuffs);
  // Runs backwards because each removal shifts the later buffs down. A buff with the effect goes
  // as a whole, with whatever else it holds.
  for (auto i = buffs.Count(); i-- > 0;)
    if (buffs[i].Find(EffectType::ViewRange)) buffs.RemoveAt(i);
}

}  // namespace game::simulation
