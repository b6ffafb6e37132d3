/*
 * Hands the members of the stance types to a Fields visitor, each under its own name. The animator
 * is the state of one soldier, while the other two are assets that soldiers can share by
 * reference.
 */
#include "simulation/squads/human_animator.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

// The member called reserved is left out, so a visitor doesn't see its value.
void HumanAnimator::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("shapeChangeTimer", shapeChangeTimer);
  fields("shape", shape);
  fields("shapesEnabled", shapesEnabled);
  fields("state", state);
}

void ShapeData::Visit(Fields& fields) { fields("shape", shape); }

void HumanAnimatorData::Visit(Fields& fields) {
  fields("standingPoseEnabled", standingPoseEnabled);
  fields("standingShape", standingShape);
  fields("standingPoseCanShoot", standingPoseCanShoot);
  // The two times for standing up differ by the stance that is left: this one applies after
  // crouching, lyingToStandTime otherwise.
  fields("shapeChangeTimeToStand", shapeChangeTimeToStand);
  fields("lyingToStandTime", lyingToStandTime);
  fields("crouchPoseEnabled", crouchPoseEnabled);
  fields("crouchingShape", crouchingShape);
  fields("crouchChance", crouchChance);
  fields("crouchPoseCanShoot", crouchPoseCanShoot);
  fields("shapeChangeTimeToCrouch", shapeChangeTimeToCrouch);
  fields("lyingPoseEnabled", lyingPoseEnabled);
  fields("lyingPoseCanShoot", lyingPoseCanShoot);
  fields("lyingChance1", lyingChance1);
  fields("lyingChance1Health", lyingChance1Health);
  fields("lyingChance2", lyingChance2);
  fields("lyingChance2Health", lyingChance2Health);
  fields("lyingShape", lyingShape);
  fields("AimDelay", AimDelay);
}

}  // namespace game::simulation
