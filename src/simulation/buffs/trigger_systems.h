// Skills of cards: each condition has its system. While conditions give a buff for each tick in which they hold; the
// others give one that lasts. The former run only in battle, as what clears their buffs does.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/buffs/signals.h"
#include "simulation/buffs/triggers.h"
#include "simulation/economy/signals.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

// Makes the skills of a player's cards.
class TriggersInitSystem : public System, public ISignalOnPlayerDataSet {
 public:
  void OnPlayerDataSet(Frame& frame, PlayerRef player) override;
};

// Ties skills to the units that they serve, whichever of them comes first.
class TriggerLinkInitializationSystem : public System, public IOnAdded<TriggerSource>, public IOnAdded<TriggerTarget> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, TriggerSource& source) override;
  void OnAdded(Frame& frame, EntityRef entity, TriggerTarget& target) override;
};

class TriggerLinkRemoveSystem : public System, public IOnRemoved<TriggerSource> {
 public:
  void OnRemoved(Frame& frame, EntityRef entity, TriggerSource& source) override;
};

class TriggerLinkTargetValidationSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Fires the triggers of the squad that destroyed the other.
class AfterDestroyingEnemySquadTriggerHandleSystemSignalsOnly : public System, public ISignalOnSquadDead {
 public:
  void OnSquadDead(Frame& frame, EntityRef squad, EntityRef killer) override;
};

// Fires the triggers of the whole team, as with strategic points.
class AfterResourcePointCapturedTriggerHandleSystemSignalsOnly : public System,
                                                                 public ISignalOnCapturePointStatusChanged {
 public:
  void OnCapturePointStatusChanged(Frame& frame, EntityRef entityRef) override;
};

class AfterSpawnTriggerHandleSystemSignalsOnly : public System, public ISignalOnUnitCreated {
 public:
  void OnUnitCreated(Frame& frame, EntityRef e, bool predefinedPosition) override;
};

class AfterStrategicPointCapturedTriggerHandleSystemSignalsOnly : public System,
                                                                  public ISignalOnCapturePointStatusChanged {
 public:
  void OnCapturePointStatusChanged(Frame& frame, EntityRef entityRef) override;
};

class AlwaysTriggerHandleSystemMainThread : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

class WhileCapturingStrategicPointTriggerHandleSystemMainThread : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

class WhileHpLessThenPercentTriggerHandleSystemMainThread : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

class WhileRetreatingTriggerHandleSystemMainThread : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Gives the buffs when a condition has come true.
class TriggerBuffApplySystem : public System, public ISignalOnTriggerFire {
 public:
  void OnTriggerFire(Frame& frame, EntityRef targetRef, EntityRef triggerRef, bool conditional) override;
};

}  // namespace game::simulation
