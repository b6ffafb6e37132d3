#pragma once

#include <optional>
#include <string>

#include "platform/lockstep/values.h"
#include "platform/scene/math.h"

namespace game::lockstep {
class Frame;
}

namespace game::tutorial {

// Squads and units may be dead before they are gone.
bool IsAlive(const lockstep::Frame& frame, lockstep::EntityRef entity);

// Follows the first living squad or unit that has a tutorial's tag, and then the next one.
class EntityPositionFinderByTag {
 public:
  void Set(std::string tag);
  void Reset() { Set({}); }
  std::optional<Vector3> SearchPosition();

 private:
  std::string _tag;
  lockstep::EntityRef _target;
};

}  // namespace game::tutorial
