/*
 * Keeps at most one spawned glow, and gives it back when it finishes, is replaced or is released.
 */
#include "battle/views/ignition_holder.h"

#include "battle/effects/ignition.h"
#include "battle/views/view_helpers.h"

namespace game::views {

Ref<effects::Ignition> IgnitionHolder::Attach(Ref<effects::Ignition> original, Ref<Transform> parent) {
  Release();
  _effect = Spawn(original, parent);
  if (_effect) _finished = _effect->IsFinished.Subscribe([this] { Release(); });
  return _effect;
}

void IgnitionHolder::Play(Ref<effects::Ignition> original, Ref<Transform> target) {
  if (!Attach(original, target)) return;
  _effect->SetTarget(target);
  _effect->Play();
}

void IgnitionHolder::Release() {
  // The subscription ends first, so that an old effect's signal can't release its successor.
  _finished.End();
  Despawn(_effect);
}

}  // namespace game::views
