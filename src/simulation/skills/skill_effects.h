// What generals' skills do when they are activated.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct SkillData;

// A point sees farther for as long as the skill lasts, from a battle time on.
void AddBuffToCapturePoint(Frame& frame, EntityRef point, const SkillData& data, FP activateTime, FP duration);
void RemoveBuffFromCapturePoint(Frame& frame, EntityRef point);

}  // namespace game::simulation
