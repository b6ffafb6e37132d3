/*
 * Passes a spawn point's type and its spawned mark to a Fields visitor.
 */
#include "simulation/squads/map_points.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void SpawnPoint::Visit(Fields& fields) {
  fields("type", type);
  fields("wasSpawned", wasSpawned);
}

}  // namespace game::simulation
