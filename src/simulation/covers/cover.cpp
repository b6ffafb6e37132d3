/*
 * Lists the fields of slots, covers and squads' cover state for a Fields visitor, each under the
 * member's own name. Slots and coverables refer to units and covers by EntityRef, so both
 * directions must be kept in step.
 */
#include "simulation/covers/cover.h"

#include "platform/core/fields.h"

namespace game::simulation {

void CoverSlot::Visit(Fields& fields) {
  fields("position", position);
  fields("angle", angle);
  fields("unitRef", unitRef);
}

void Cover::Visit(Fields& fields) {
  fields("coverData", coverData);
  fields("entryPoints", entryPoints);
  fields("slots", slots);
  fields("squad", squad);
  fields("squadCapacity", squadCapacity);
  fields("disableUnitsAttack", disableUnitsAttack);
  fields("hideUnits", hideUnits);
  fields("isIgnoredByAI", isIgnoredByAI);
}

void Coverable::Visit(Fields& fields) {
  fields("cover", cover);
  fields("isInCover", isInCover);
}

}  // namespace game::simulation
