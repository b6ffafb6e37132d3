/*
 * Hands the stored fields of Unit and of the two card components, under their names, to a Fields
 * visitor; Unit::reserved is not among them.
 */
#include "simulation/squads/unit.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void Unit::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("type", type);
  fields("squad", squad);
  fields("squadIndex", squadIndex);
  fields("state", state);
  fields("isAlive", isAlive);
}

void MetaInfo::Visit(Fields& fields) { fields("idHashcode", idHashcode); }

void MetaModifiersIdHash::Visit(Fields& fields) { fields("idHashcode", idHashcode); }

}  // namespace game::simulation
