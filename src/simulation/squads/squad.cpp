/*
 * Passes the state of squads and of their ranks to a Fields visitor.
 */
#include "simulation/squads/squad.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

// The units are passed as a reference to a list that InitSquad allocates. Health, maximum health
// and the number of units are passed along although they are sums over that list.
void Squad::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("units", units);
  fields("leader", leader);
  fields("health", health);
  fields("maxHealth", maxHealth);
  fields("lastDamageTime", lastDamageTime);
  fields("lastFireTime", lastFireTime);
  fields("recruitTime", recruitTime);
  fields("teamPointsPerUnit", teamPointsPerUnit);
  fields("activeCommandPosition", activeCommandPosition);
  fields("activeCommandLookDirection", activeCommandLookDirection);
  fields("activeCommandAttackArea", activeCommandAttackArea);
  fields("activeCommandTarget", activeCommandTarget);
  fields("activeCommand", activeCommand);
  fields("unitsCount", unitsCount);
  fields("tier", tier);
  fields("createdBySkill", createdBySkill);
  fields("isAlive", isAlive);
  fields("restoreRequested", restoreRequested);
}

// The rank counts from 0 and is read against the list in the asset.
void RankExperience::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("rank", rank);
  fields("rankExperience", rankExperience);
}

}  // namespace game::simulation
