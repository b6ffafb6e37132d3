// Skills of cards: each condition has its system.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Makes the skills of a player's cards.
class TriggersInitSystem : public System {};

// Ties skills to the units that they serve.
class TriggerLinkInitializationSystem : public System {};

class TriggerLinkRemoveSystem : public System {};

class TriggerLinkTargetValidationSystem : public System {};

class AfterDestroyingEnemySquadTriggerHandleSystemSignalsOnly : public System {};

class AfterResourcePointCapturedTriggerHandleSystemSignalsOnly : public System {};

class AfterSpawnTriggerHandleSystemSignalsOnly : public System {};

class AfterStrategicPointCapturedTriggerHandleSystemSignalsOnly : public System {};

class AlwaysTriggerHandleSystemMainThread : public System {};

class WhileCapturingStrategicPointTriggerHandleSystemMainThread : public System {};

class WhileHpLessThenPercentTriggerHandleSystemMainThread : public System {};

class WhileRetreatingTriggerHandleSystemMainThread : public System {};

// Gives the buffs when a condition has come true.
class TriggerBuffApplySystem : public System {};

}  // namespace game::simulation
