#include "simulation/skills/skill_effects.h"

namespace game::simulation {

// Skills don't reach points yet.
void AddBuffToCapturePoint(Frame&, EntityRef, const SkillData&, FP, FP) {}
void RemoveBuffFromCapturePoint(Frame&, EntityRef) {}

}  // namespace game::simulation
