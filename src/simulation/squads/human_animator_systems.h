// The stances of soldiers.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

// Allows new soldiers the stances of their configuration.
class HumanAnimatorSystemAdd : public System, public IOnAdded<HumanAnimator> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, HumanAnimator& animator) override;
};

class HumanAnimatorSystem : public System,
                            public IBattleStateSystem,
                            public ISignalOnHumanPosePermission,
                            public ISignalOnHumanChangePose,
                            public ISignalOnMoveTargetChanged {
 public:
  void Update(Frame& frame) override;
  void OnHumanPosePermission(Frame& frame, EntityRef e, MovableShape shape, bool isEnabled) override;
  void OnHumanChangePose(Frame& frame, EntityRef e, MovableShape shape, HumanAnimationState state) override;
  void OnMoveTargetChanged(Frame& frame, EntityRef e, FPVector2 newMoveTarget) override;
};

// Taking aim and beginning to repair need a moment.
void SetState(const Frame& frame, HumanAnimator& animator, HumanAnimationState desiredState);
// Changes the stance, and what of the soldier can be hit. A soldier without a collider keeps his stance.
void ApplyShape(Frame& frame, EntityRef entity, MovableShape desiredShape);

bool CanShoot(const Frame& frame, const HumanAnimator& animator, MovableShape shape);
// The current stance, if possible.
MovableShape GetDesiredShootShape(const Frame& frame, const HumanAnimator& animator, MovableShape currentShape);
// Whether a hit makes the soldier go down. Draws a random number every time.
MovableShape GetDesiredShootShapeOnDamage(Frame& frame, const HumanAnimator& animator, FP previousHealthRatio,
                                          FP currentHealthRatio, MovableShape currentShape);
// Says whether he had to change for it.
bool TryChangeToShootShape(Frame& frame, EntityRef entity);

}  // namespace game::simulation
