/*
 * Reads a squad's tutorial tag from a simulation frame, directly or by way of one of its units; a
 * missing component at either hop gives the empty tag instead of an error.
 */
#include "services/guidance/triggers_helper.h"

#include "platform/lockstep/frame.h"
#include "simulation/scenario/tags.h"
#include "simulation/squads/unit.h"

namespace game {

simulation::QString30 TriggersHelper::GetTutorialTag(const lockstep::Frame& frame, lockstep::EntityRef squad) {
  const auto* const tag = frame.Get<simulation::TutorialStringTag>(squad);
  return tag ? tag->tag : simulation::QString30();
}

simulation::QString30 TriggersHelper::GetTutorialTagFromUnit(const lockstep::Frame& frame, lockstep::EntityRef unit) {
  const auto* const member = frame.Get<simulation::Unit>(unit);
  return member ? GetTutorialTag(frame, member->squad) : simulation::QString30();
}

}  // namespace game
