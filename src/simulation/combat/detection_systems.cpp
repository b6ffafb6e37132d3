#include "simulation/combat/detection_systems.h"

namespace game::simulation {

void HighlightBuilding(Frame&, const Team&) {}

}  // namespace game::simulation
