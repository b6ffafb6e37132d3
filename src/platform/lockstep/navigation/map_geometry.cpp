/*
 * Hands each member of a map's geometry and of its mesh settings, under its name, to the Fields
 * that visits them.
 */
#include "platform/lockstep/navigation/map_geometry.h"

#include "platform/core/fields.h"

namespace game::lockstep {

void NavMeshSettings::Visit(Fields& fields) {
  fields("name", name);
  fields("clearance", clearance);
  fields("obstacleLayers", obstacleLayers);
}

void MapGeometry::Visit(Fields& fields) {
  fields("size", size);
  fields("colliders", colliders);
  fields("regions", regions);
  fields("navMeshes", navMeshes);
}

}  // namespace game::lockstep
