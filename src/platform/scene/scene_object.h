// The base of game objects and their components: either may be asked in place of the other.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/scene/ref.h"

namespace game {

class GameObject;
class SceneObject;
class Transform;

namespace detail {

class LifeCycle;
class TreeCopy;

// A class or an interface, as look-ups see it.
struct SceneType {
  Type type;
  void* (*see)(SceneObject& object);  // the object as this type; null when it isn't one
};

template <class T>
void* See(SceneObject& object) {
  return dynamic_cast<T*>(&object);
}

template <class T>
inline constexpr SceneType kSceneType{Type::Of<T>(), &See<T>};

}  // namespace detail

// Once destroyed, its handles read as null; a task of it that still runs keeps only its memory. Main thread only.
class SceneObject : public virtual Object {
 public:
  ~SceneObject() override;

  InstanceId GetInstanceId() const { return _id; }
  // Cancelled when this object or component is destroyed.
  CancellationToken DestroyToken();

  // The game object's; a component has none in its constructor, and none once it is destroyed.
  const std::string& Name() const;
  Ref<GameObject> GetGameObject() const { return _gameObject; }
  Ref<Transform> GetTransform() const { return _transform; }

  // The first component that is a T, which may be a class or an interface.
  template <class T>
  Ref<T> GetComponent() const {
    return First<T>(Scope::Object);
  }
  template <class T>
  std::vector<Ref<T>> GetComponents() const {
    return All<T>(Scope::Object);
  }
  // The same without a list. The function mustn't add or destroy components.
  template <class T, class Function>
  void ForEachComponent(Function function) const {
    Search(detail::kSceneType<T>, Scope::Object, [&function](void* component, InstanceId) {
      function(*static_cast<T*>(component));
      return true;
    });
  }

  // On the object and below it, parents first.
  template <class T>
  Ref<T> GetComponentInChildren(bool includeInactive = false) const {
    return First<T>(includeInactive ? Scope::Tree : Scope::ActiveTree);
  }
  template <class T>
  std::vector<Ref<T>> GetComponentsInChildren(bool includeInactive = false) const {
    return All<T>(includeInactive ? Scope::Tree : Scope::ActiveTree);
  }

  // On the object or the nearest one above it.
  template <class T>
  Ref<T> GetComponentInParent() const {
    return First<T>(Scope::Parents);
  }

 protected:
  SceneObject();

 private:
  friend class detail::LifeCycle;
  friend class detail::TreeCopy;

  enum class Scope : std::uint8_t { Object, Tree, ActiveTree, Parents };
  using Visitor = std::function<bool(void* component, InstanceId id)>;  // returns whether to go on

  void Search(const detail::SceneType& type, Scope scope, const Visitor& found) const;
  static bool SearchTree(const GameObject& object, const detail::SceneType& type, Scope scope, const Visitor& found);

  template <class T>
  Ref<T> First(Scope scope) const {
    Ref<T> first;
    Search(detail::kSceneType<T>, scope, [&first](void* component, InstanceId id) {
      first = Ref<T>(static_cast<T*>(component), id);
      return false;
    });
    return first;
  }
  template <class T>
  std::vector<Ref<T>> All(Scope scope) const {
    std::vector<Ref<T>> all;
    Search(detail::kSceneType<T>, scope, [&all](void* component, InstanceId id) {
      all.emplace_back(static_cast<T*>(component), id);
      return true;
    });
    return all;
  }

  const InstanceId _id;
  Ref<GameObject> _gameObject;
  Ref<Transform> _transform;
  std::unique_ptr<CancellationTokenSource> _destroyed;
  mutable SceneObject* _copy = nullptr;  // while its tree is being copied
  bool _isDoomed = false;                // ends with the frame
  bool _isEnding = false;
};

}  // namespace game
