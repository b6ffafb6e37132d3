/*
 * Lists by name the fields of the skill records, from the skill as a player's setup gives it to
 * the buff data and links that the simulation keeps.
 */
#include "simulation/buffs/triggers.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void CardSkillDto::Visit(Fields& fields) {
  fields("IdHash", IdHash);
  fields("Duration", Duration);
  fields("TriggerType", TriggerType);
  fields("Effects", Effects);
}

void WhileHpLessThanPercentTriggerComponent::Visit(Fields& fields) { fields("Value", Value); }

void TriggerTarget::Visit(Fields& fields) { fields("idHashcode", idHashcode); }

void TriggerBuffDataContent::Visit(Fields& fields) {
  fields("Duration", Duration);
  fields("Effects", Effects);
  fields("IdHash", IdHash);
}

// Duration, Effects and IdHash lie one level down, under Content, and not beside it.
void TriggerDynamicBuffData::Visit(Fields& fields) { fields("Content", Content); }

void TriggerLink::Visit(Fields& fields) {
  fields("TargetRef", TargetRef);
  fields("TriggerComponentRef", TriggerComponentRef);
}

}  // namespace game::simulation
