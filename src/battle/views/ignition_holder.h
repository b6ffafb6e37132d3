// A glow that runs over a model: on a burning soldier, or on a point or cover that changes hands.
#pragma once

#include "platform/core/subscription.h"
#include "platform/scene/game_object.h"

namespace game::effects {
class Ignition;
}

namespace game::views {

// Holds a pooled Ignition until it has finished.
class IgnitionHolder {
 public:
  IgnitionHolder() = default;
  IgnitionHolder(const IgnitionHolder&) = delete;

  Ref<effects::Ignition> Effect() const { return _effect; }  // null when none is shown
  // Replaces the effect that it holds. Null without a template.
  Ref<effects::Ignition> Attach(Ref<effects::Ignition> original, Ref<Transform> parent);
  // Attaches an effect to the target and plays it there.
  void Play(Ref<effects::Ignition> original, Ref<Transform> target);
  void Release();

 private:
  Ref<effects::Ignition> _effect;
  Subscription _finished;
};

}  // namespace game::views
