/*
 * Hands the battle's global state to a Fields visitor, each value under its own name, with nested
 * types describing themselves in the same way.
 */
#include "simulation/flow/globals.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void TeamPlayerSlot::Visit(Fields& fields) {
  fields("player", player);
  fields("filled", filled);
}

void TeamState::Visit(Fields& fields) {
  fields("initialVictoryPoints", initialVictoryPoints);
  fields("victoryPoints", victoryPoints);
  fields("headquartersRef", headquartersRef);
}

void Team::Visit(Fields& fields) {
  // The member reserved isn't visited, so nothing may be kept in it that a visitor has to see.
  fields("index", index);
  fields("slots", slots);
  fields("state", state);
}

// A member added to Globals has to be added here too, or visitors miss it.
void Globals::Visit(Fields& fields) {
  fields("teams", teams);
  fields("playerAvatarRefs", playerAvatarRefs);
  fields("timestampSeconds", timestampSeconds);
  fields("distanceBetweenHQs", distanceBetweenHQs);
  fields("neutralBuildingModifiers", neutralBuildingModifiers);
  fields("destroyedProps", destroyedProps);
  fields("gameState", gameState);
  fields("gameStartFrame", gameStartFrame);
  fields("killedSquadsCount", killedSquadsCount);
  fields("freezeBotLogic", freezeBotLogic);
  fields("freezeVictoryPoints", freezeVictoryPoints);
  fields("minSpeedForGroupDisabled", minSpeedForGroupDisabled);
}

}  // namespace game::simulation
