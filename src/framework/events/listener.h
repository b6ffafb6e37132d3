// The owner of a subscription.
#pragma once

#include <memory>

#include "platform/core/object.h"
#include "platform/scene/ref.h"

namespace game {

// A weak reference to an object that New made, or an empty one.
class Listener {
 public:
  Listener() = default;
  explicit Listener(const Object* object);

  // The object, kept for the time of a call; null once it has ended or, in the scene, is destroyed. Nothing else
  // decides who is still called.
  std::shared_ptr<const Object> Lock() const;

  bool Is(const Object* object) const { return _object == object; }

 private:
  std::weak_ptr<void> _owner;
  const Object* _object = nullptr;
  AnyRef _sceneObject;  // empty for any other
};

}  // namespace game
