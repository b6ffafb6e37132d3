// Where buffs come from, and what they do by themselves.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Around buildings.
class BuffZoneSystem : public System, public IBattleStateSystem {};

// Ends buffs that have run out, and gives those of units' states.
class BuffListUpdateSystem : public System, public IBattleStateSystem {};

// From the skills that generals always have.
class PassiveSkillBuffSystem : public System, public IBattleStateSystem {};

// From projectiles.
class BuffApplySystem : public System, public IBattleStateSystem {};

class BuffImmunityProcessingSystem : public System, public IBattleStateSystem {};

class BuffImmediatelyDestroyInfrastructureSystem : public System, public IBattleStateSystem {};

class BuffResetToNeutralCapturePointSystem : public System, public IBattleStateSystem {};

// Brings the maximum of health up to date.
class HealthBuffCalculationSystem : public System {};

}  // namespace game::simulation
