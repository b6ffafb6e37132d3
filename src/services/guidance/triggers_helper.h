#pragma once

#include "simulation/model/values.h"

namespace game {

// The tags by which tutorials know squads. An entity without one has the empty tag.
class TriggersHelper {
 public:
  static simulation::QString30 GetTutorialTag(const lockstep::Frame& frame, lockstep::EntityRef squad);
  static simulation::QString30 GetTutorialTagFromUnit(const lockstep::Frame& frame, lockstep::EntityRef unit);
};

}  // namespace game
