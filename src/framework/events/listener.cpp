#include "framework/events/listener.h"

#include "platform/core/errors.h"

namespace game {

Listener::Listener(const Object* object) : _object(object) {
  if (!object) return;
  _owner = object->WeakSelf();
  if (_owner.expired()) throw InvalidOperationException("Only an object made by New can subscribe.");
}

std::shared_ptr<const Object> Listener::Lock() const {
  auto owner = _owner.lock();
  return owner ? std::shared_ptr<const Object>(std::move(owner), _object) : nullptr;
}

}  // namespace game
