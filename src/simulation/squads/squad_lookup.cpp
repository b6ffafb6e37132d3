/*
 * Follows the references from a unit to its squad and from a squad to its data. A missing
 * component gives an empty result instead of a failure, so callers have to check for null.
 */
#include "simulation/squads/squad_lookup.h"

#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

EntityRef SquadRefOf(const Frame& frame, EntityRef unit) {
  const auto* const component = frame.Get<Unit>(unit);
  return component ? component->squad : EntityRef();
}

}  // namespace

const Squad* SquadOf(const Frame& frame, EntityRef unit) { return frame.Get<Squad>(SquadRefOf(frame, unit)); }

Squad* SquadOf(Frame& frame, EntityRef unit) { return frame.Get<Squad>(SquadRefOf(frame, unit)); }

const SquadData* SquadDataOf(const Frame& frame, EntityRef squad) {
  const auto* const component = frame.Get<Squad>(squad);
  return component ? frame.Find(component->assetConf) : nullptr;
}

}  // namespace game::simulation
