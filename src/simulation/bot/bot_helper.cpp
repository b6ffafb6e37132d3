#include "simulation/bot/bot_helper.h"

namespace game::simulation {

// Regions aren't known yet.
bool IsConquerorRequired(const Frame&, PlayerRef, std::int32_t) { return false; }
std::int32_t FromPositionToArrayIndex(FPVector3, std::int32_t) { return 0; }

}  // namespace game::simulation
