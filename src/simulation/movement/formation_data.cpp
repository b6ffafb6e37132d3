/*
 * Lists the fields of the formation records by the names that data uses, and prepares the
 * collections of FormationTestData.
 */
#include "simulation/movement/formation_data.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void FormationInfo::Visit(Fields& fields) {
  fields("type", type);
  fields("maxDistanceBetweenSquads", maxDistanceBetweenSquads);
  fields("minDistanceBetweenSquads", minDistanceBetweenSquads);
}

void FormationData::Visit(Fields& fields) {
  fields("groupSize", groupSize);
  fields("formations", formations);
}

void FormationTestData::Visit(Fields& fields) {
  fields("directionFrom", directionFrom);
  fields("formationMiddle", formationMiddle);
  fields("position", position);
  fields("Positions", Positions);
  fields("Squads", Squads);
}

// Both collections exist from the start, even if data names neither, so resolving them gives an
// empty collection and not null.
void FormationTestData::Prepare(Frame& frame) {
  frame.Allocate(Positions);
  frame.Allocate(Squads);
}

}  // namespace game::simulation
