// The lists of fields of this folder's records, and the collections that components begin with.
#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buffs/effect.h"
#include "simulation/buffs/triggers.h"

namespace game::simulation {

// The same id hash and owner checks decide nothing here: a conditional buff kind is kept as its
// effects together with its type, so both have to be listed for an entry to be complete.
void ConditionalBuffsData::BuffInfo::Visit(Fields& fields) {
  fields("Effects", Effects);
  fields("Type", Type);
}

void ConditionalBuffsData::Visit(Fields& fields) { fields("Buffs", Buffs); }

void BuffZoneData::Visit(Fields& fields) {
  fields("radius", radius);
  fields("timeForLastDamageOrFire", timeForLastDamageOrFire);
  fields("Effects", Effects);
  fields("selfHealEnabled", selfHealEnabled);
}

void BuffZone::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("unitsInside", unitsInside);
}

void ProjectileBuffData::Visit(Fields& fields) {
  fields("chance", chance);
  fields("affectedTargetTypes", affectedTargetTypes);
  fields("duration", duration);
  fields("rebuffImmunityDuration", rebuffImmunityDuration);
  fields("effects", effects);
}

// A conditional buff from a skill keeps timeLeft and timeStart at their defaults, as OnTriggerFire
// sets them for timed buffs only. Know which list a buff is in before reading a duration from it.
void Buff::Visit(Fields& fields) {
  fields("effects", effects);
  fields("timeLeft", timeLeft);
  fields("timeStart", timeStart);
  fields("IsSkill", IsSkill);
  fields("IsGeneralSkill", IsGeneralSkill);
}

void BuffList::Visit(Fields& fields) {
  fields("conditionalBuffs", conditionalBuffs);
  fields("timedBuffs", timedBuffs);
}

void BuffImmunityList::Visit(Fields& fields) { fields("secondsByBuffReferenceValue", secondsByBuffReferenceValue); }

// The reserved bytes are not listed. The order here differs from that of the declaration, so it
// says nothing about where a member lies.
void Effect::Visit(Fields& fields) {
  fields("targetType", targetType);
  fields("timeInOutInSec", timeInOutInSec);
  fields("type", type);
  fields("value", value);
}

void CardSkillDto::Visit(Fields& fields) {
  fields("IdHash", IdHash);
  fields("Duration", Duration);
  fields("TriggerType", TriggerType);
  fields("Effects", Effects);
}

void WhileHpLessThanPercentTriggerComponent::Visit(Fields& fields) { fields("Value", Value); }

void TriggerTarget::Visit(Fields& fields) { fields("idHashcode", idHashcode); }

// Effects has a fixed number of slots, and those that the card left unfilled are of type None, so
// a reader has to check the type of each.
void TriggerBuffDataContent::Visit(Fields& fields) {
  fields("Duration", Duration);
  fields("Effects", Effects);
  fields("IdHash", IdHash);
}

void TriggerDynamicBuffData::Visit(Fields& fields) { fields("Content", Content); }

// The link only refers to its two ends, and either can become invalid while the link exists; Fire
// therefore checks both before use.
void TriggerLink::Visit(Fields& fields) {
  fields("TargetRef", TargetRef);
  fields("TriggerComponentRef", TriggerComponentRef);
}

// Both lists have to exist before a skill fires: OnTriggerFire picks one of them, and if that one
// can't be resolved it logs an error and gives no buff.
void BuffList::Prepare(Frame& frame) {
  frame.Allocate(conditionalBuffs);
  frame.Allocate(timedBuffs);
}

void BuffImmunityList::Prepare(Frame& frame) { frame.Allocate(secondsByBuffReferenceValue); }

void BuffZone::Prepare(Frame& frame) { frame.Allocate(unitsInside); }

}  // namespace game::simulation
