/*
 * Lists the fields of a repairer's changing state and of its shared settings under their names.
 */
#include "simulation/covers/repairer.h"

#include "platform/core/fields.h"

namespace game::simulation {

void Repairer::Visit(Fields& fields) {
  // Refers to the settings below; without them the repair range counts as 0 and no repair takes
  // place.
  fields("assetConfig", assetConfig);
  fields("target", target);
  fields("targetSquad", targetSquad);
  fields("targetDistance", targetDistance);
  fields("reloadDelay", reloadDelay);
  fields("repairing", repairing);
  fields("automatic", automatic);
  fields("enabled", enabled);
  fields("ignoreLineOfSightOnFire", ignoreLineOfSightOnFire);
}

void RepairerData::Visit(Fields& fields) {
  fields("repairEffect", repairEffect);
  // Capped by repairReloadDelay when the buff is made.
  fields("repairEffectTime", repairEffectTime);
  fields("repairRadius", repairRadius);
  fields("repairReloadDelay", repairReloadDelay);
  fields("repairDamageLockdown", repairDamageLockdown);
  fields("autoRepairRange", autoRepairRange);
}

}  // namespace game::simulation
