/*
 * Passes the configuration of squads, units and ranks to a Fields visitor.
 */
#include "simulation/squads/squad_data.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void SquadData::Visit(Fields& fields) {
  fields("Units", Units);
  fields("TeamPointsCost", TeamPointsCost);
  fields("UnitType", UnitType);
  fields("metaConnector", metaConnector);
  fields("isTargetedSpawn", isTargetedSpawn);
  fields("delayedAppearingDataRef", delayedAppearingDataRef);
  fields("AttackPriority", AttackPriority);
  fields("RepairPriority", RepairPriority);
}

// The soldier, vehicle and tank types derive from UnitData and add no fields, so this serves them
// as well.
void UnitData::Visit(Fields& fields) { fields("AgroRange", AgroRange); }

void RankInfo::Visit(Fields& fields) {
  fields("ExperienceToNextLevel", ExperienceToNextLevel);
  fields("ExperienceForKill", ExperienceForKill);
  fields("MaxHpBuff", MaxHpBuff);
  fields("SpreadDecrease", SpreadDecrease);
  fields("AdditionalDamage", AdditionalDamage);
}

// The order of the list matters, because the position is the rank. The health buff of rank 1 is
// read from entry 0, and rank 0 has none.
void RankExperienceData::Visit(Fields& fields) { fields("rankInfo", rankInfo); }

void UnitIds::Visit(Fields& fields) { fields("Ids", Ids); }

}  // namespace game::simulation
