/*
 * Lists the fields of a cover's configuration for a Fields visitor; Kvp is one row of the table in
 * which GetDamageAbsorption looks up a weapon.
 */
#include "simulation/covers/cover_data.h"

#include "platform/core/fields.h"

namespace game::simulation {

void CoverData::Kvp::Visit(Fields& fields) {
  fields("Key", Key);
  fields("Value", Value);
}

void CoverData::Visit(Fields& fields) {
  fields("brokenCover", brokenCover);
  fields("prohibitedWeapons", prohibitedWeapons);
  fields("defaultDamageAbsorption", defaultDamageAbsorption);
  fields("damageAbsorption", damageAbsorption);
  fields("MinimapIcon", MinimapIcon);
}

}  // namespace game::simulation
