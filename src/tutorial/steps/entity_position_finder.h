#pragma once

#include <optional>

#include "platform/lockstep/values.h"
#include "services/guidance/tutorial_step_data.h"

namespace game::tutorial {

// A fixed point of the map or, when the target names a card, the first living entity of that card on the right side.
class EntityPositionFinder {
 public:
  EntityPositionFinder(TutorialMapData::Target target, const Vector3& position)
      : _target(std::move(target)), _position(position) {}

  std::optional<Vector3> GetPosition();  // nullopt while there is no such entity
  lockstep::EntityRef Find() const;

 private:
  const TutorialMapData::Target _target;
  const Vector3 _position;
  lockstep::EntityRef _found;
};

}  // namespace game::tutorial
