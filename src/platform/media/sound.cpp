/*
 * Holds the one event that one-shot sounds are raised through, and lets an emitter raise it at its
 * object's position.
 */
#include "platform/media/sound.h"

#include "platform/scene/transform.h"

namespace game {

Event<const std::string&, const Vector3&>& Sound::OneShots() {
  static Event<const std::string&, const Vector3&> event;
  return event;
}

void SoundEmitter::Play() const {
  if (!_event.empty()) Sound::PlayOneShot(_event, GetTransform()->Position());
}

}  // namespace game
