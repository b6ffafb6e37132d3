// Signals between systems about squads and units.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/squads/human_animator.h"

namespace game::simulation {

// Sent by InstantiateUnitSquad once the squad has its units, its sums and its first move order. A
// prototype without a Squad doesn't cause it.
struct ISignalOnSquadCreated : ISignal {
  virtual void OnSquadCreated(Frame& frame, EntityRef squad) = 0;
};

struct ISignalOnSquadDead : ISignal {
  virtual void OnSquadDead(Frame& frame, EntityRef squad, EntityRef killer) = 0;
};

struct ISignalOnSquadDisbanded : ISignal {
  virtual void OnSquadDisbanded(Frame& frame, EntityRef squad) = 0;
};

struct ISignalOnSquadRetreat : ISignal {
  virtual void OnSquadRetreat(Frame& frame, EntityRef squadRef) = 0;
};

// InitSquad sends this for each unit, with predefinedPosition false, before OnSquadCreated. The
// unit is then in its squad's list, but the squad's sums are still to be calculated.
struct ISignalOnUnitCreated : ISignal {
  virtual void OnUnitCreated(Frame& frame, EntityRef e, bool predefinedPosition) = 0;
};

struct ISignalOnUnitDeath : ISignal {
  virtual void OnUnitDeath(Frame& frame, EntityRef unitRef) = 0;
};

struct ISignalOnUnitDisband : ISignal {
  virtual void OnUnitDisband(Frame& frame, EntityRef unitRef) = 0;
};

struct ISignalOnMoveTargetChanged : ISignal {
  virtual void OnMoveTargetChanged(Frame& frame, EntityRef e, FPVector2 newMoveTarget) = 0;
};

// HumanAnimatorSystem listens to this one and to the permission below, so others can change a
// stance without calling it.
struct ISignalOnHumanChangePose : ISignal {
  virtual void OnHumanChangePose(Frame& frame, EntityRef e, MovableShape shape, HumanAnimationState state) = 0;
};

struct ISignalOnHumanPosePermission : ISignal {
  virtual void OnHumanPosePermission(Frame& frame, EntityRef e, MovableShape shape, bool isEnabled) = 0;
};

}  // namespace game::simulation
