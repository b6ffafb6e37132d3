/*
 * Gives a Fields visitor the tag and spawn point fields by name, in a fixed order.
 */
#include "simulation/scenario/tags.h"

#include "platform/core/fields.h"

namespace game::simulation {

void TutorialStringTag::Visit(Fields& fields) { fields("tag", tag); }

void TaggedSpawnPoint::Visit(Fields& fields) {
  fields("squadAsset", squadAsset);
  fields("tag", tag);
  fields("TeamType", TeamType);
}

}  // namespace game::simulation
