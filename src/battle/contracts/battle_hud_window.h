#pragma once

#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game::battle {

// The HUD's window, as the launch drives it. It is a global service.
class IBattleHudWindow : public virtual Object {
 public:
  virtual Task<> Open() = 0;  // without animation, on the loaded map, before the battle starts
  virtual void Init() = 0;    // the battle has begun; does nothing unless the window is loaded
};

}  // namespace game::battle
