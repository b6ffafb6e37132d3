/*
 * Ties a subscription to the lifetime of its object without prolonging it. The weak reference
 * tells whether the memory still lives, and the scene reference whether a scene object was
 * destroyed while something still holds it.
 */
#include "framework/events/listener.h"

#include "platform/core/errors.h"
#include "platform/scene/scene_object.h"

namespace game {

Listener::Listener(const Object* object) : _object(object) {
  if (!object) return;
  _owner = object->WeakSelf();
  if (_owner.expired()) throw InvalidOperationException("Only an object made by New can subscribe.");
  if (const auto* const sceneObject = dynamic_cast<const SceneObject*>(object))
    _sceneObject = AnyRef(nullptr, sceneObject->GetInstanceId());
}

std::shared_ptr<const Object> Listener::Lock() const {
  // An object outside the scene keeps `_sceneObject` equal to an empty AnyRef and skips this test;
  // a filled reference that reads as false means destroyed.
  if (_sceneObject != AnyRef() && !_sceneObject) return nullptr;
  auto owner = _owner.lock();
  // The result shares ownership with `owner` but points to `_object`, since the weak reference to
  // void has lost the type.
  return owner ? std::shared_ptr<const Object>(std::move(owner), _object) : nullptr;
}

}  // namespace game
