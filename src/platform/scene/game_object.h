// The objects that scenes and templates consist of.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "platform/scene/component.h"
#include "platform/scene/transform.h"

namespace game {

class GameObject final : public SceneObject {
 public:
  // A new object under the parent, with a transform like the parent's; without one at the top of the active scene.
  template <class TransformClass = Transform>
  static Ref<GameObject> Create(std::string name, Ref<Transform> parent = {}) {
    return Create(std::move(name), detail::kComponentClass<TransformClass>, parent);
  }

  void SetName(std::string name) { _name = std::move(name); }

  // The object's own switch. It is active while all above it are too. What changes by it hears so before SetActive
  // returns.
  bool IsActive() const { return _isActive; }
  bool IsActiveInHierarchy() const { return _isActiveInHierarchy; }
  void SetActive(bool isActive);

  // Adds a component, which wakes at once when the object is active.
  template <class T, class... Arguments>
  Ref<T> AddComponent(Arguments&&... arguments) {
    static_assert(!std::is_base_of_v<Transform, T>, "an object has one transform from the beginning");
    const auto component = New<T>(std::forward<Arguments>(arguments)...);
    Add(component, detail::kComponentClass<T>);
    return component.get();
  }

  std::string Tag = "Untagged";
  int Layer = 0;

 private:
  friend class detail::LifeCycle;
  friend class detail::TreeCopy;
  friend class SceneObject;
  template <class T, class... Arguments>
  friend std::shared_ptr<T> game::New(Arguments&&... arguments);

  explicit GameObject(std::string name) : _name(std::move(name)) {}
  static Ref<GameObject> Create(std::string name, const ComponentClass& transform, Ref<Transform> parent);
  void Add(const std::shared_ptr<Component>& component, const ComponentClass& componentClass);

  std::string _name;
  std::vector<Component*> _components;  // the transform is the first
  bool _isActive = true;
  bool _isActiveInHierarchy = false;
  bool _isScene = false;  // stands above all others and is active by itself
};

// Destroys a game object with all below it, or one component, at the end of the frame. Until then it lives on. Nothing
// happens when it is gone already.
void Destroy(AnyRef object);
// The same after so many seconds of game time.
void Destroy(AnyRef object, float seconds);

}  // namespace game
