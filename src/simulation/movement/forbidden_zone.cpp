/*
 * Names the zone's single field, its radius, for reading and writing the component.
 */
#include "simulation/movement/forbidden_zone.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void ForbiddenZone::Visit(Fields& fields) { fields("radius", radius); }

}  // namespace game::simulation
