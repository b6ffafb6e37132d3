/*
 * Shows a visitor the fields of an area and its asset; the area's lifeTime runs down, the asset's
 * is where it starts.
 */
#include "simulation/combat/damage_area.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void DamageAreaData::Visit(Fields& fields) {
  fields("damage", damage);
  fields("lifeTime", lifeTime);
}

void DamageArea::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("lifeTime", lifeTime);
}

}  // namespace game::simulation
