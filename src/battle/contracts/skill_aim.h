#pragma once

#include "platform/core/object.h"
#include "platform/scene/math.h"

namespace game::battle {

// The marker on the ground that shows where a skill or a landing will strike.
class ISkillAim : public virtual Object {
 public:
  virtual void SetColor(const Color& color) = 0;
  virtual void SetPosition(const Vector3& position) = 0;
  virtual void SetRotation(const Quaternion& rotation) = 0;
  virtual void SetLocalScale(const Vector3& scale) = 0;
  virtual bool TrySetActive(bool value) = 0;  // returns whether that changed anything
};

}  // namespace game::battle
