/*
 * Names the fields of the players' components for a visitor, one call for each; a field left out
 * here would stay unknown to it.
 */
#include "simulation/flow/players.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void PlayerAvatar::Visit(Fields& fields) {
  fields("initialized", initialized);
  fields("isReady", isReady);
}

void PlayerComponent::Visit(Fields& fields) { fields("value", value); }

void TeamComponent::Visit(Fields& fields) { fields("index", index); }

void TeamPlayerSpawnSpot::Visit(Fields& fields) {
  fields("index", index);
  fields("spawned", spawned);
}

}  // namespace game::simulation
