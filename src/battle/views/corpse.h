// Corpses: they lie still, then sink into the ground.
#pragma once

#include "platform/scene/game_object.h"
#include "platform/tasks/task.h"

namespace game::views {

struct Corpse {
  static constexpr float kRestSeconds = 10;
  static constexpr float kSinkSeconds = 5;
  static constexpr float kSinkSpeed = 0.5f;
  static constexpr float kSeconds = kRestSeconds + kSinkSeconds;

  // Ends early when the object is destroyed or goes back to its pool.
  static Task<> Play(Ref<Transform> body);
};

}  // namespace game::views
