/*
 * Passes the fields of a hit one after another, each under a text name, to whichever Fields
 * visitor is given, so a new field stays unseen by such visitors until it gets a line here.
 */
#include "simulation/weapons/custom_hit.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void CustomHit::Visit(Fields& fields) {
  fields("shooterRef", shooterRef);
  fields("victimRef", victimRef);
  fields("initialDamage", initialDamage);
  fields("finalDamage", finalDamage);
  fields("penetration", penetration);
  fields("damageRadius", damageRadius);
  fields("damageSourcePosition", damageSourcePosition);
  fields("hitPoint", hitPoint);
  fields("damageType", damageType);
  fields("hitSide", hitSide);
  fields("isCriticalHit", isCriticalHit);
  fields("isOneShotHit", isOneShotHit);
  fields("effectType", effectType);
  fields("player", player);
}

}  // namespace game::simulation
