// Components, of which game objects are made. A component gets its fields first and then hears of everything that
// happens to it:
//
//   class Spinner : public Component {
//    public:
//     void Visit(Fields& fields) override { fields("speed", _speed); }
//
//    protected:
//     void OnFrame() override;
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <type_traits>

#include "platform/scene/scene_object.h"

namespace game {

struct ComponentClass;

// Callbacks may create, destroy, enable and move anything, this component included. One that throws is reported to
// UnobservedErrors and keeps nothing else from running.
class Component : public SceneObject {
 public:
  // The component's own switch. It is on while the object is active too.
  bool IsEnabled() const { return _isEnabled; }
  void SetEnabled(bool isEnabled);
  bool IsActiveAndEnabled() const;
  bool IsOn() const { return _isOn; }  // the same, as of its last OnEnable or OnDisable
  // Cancelled when the component goes off next; already cancelled while it is off.
  CancellationToken DisableToken();

  // This component as another type; null when it isn't one.
  template <class T>
  Ref<T> As() {
    return Ref<T>(Peek<T>(), GetInstanceId());
  }
  // The same for walks in which no user code runs: a pointer needn't ask whether the component still lives.
  template <class T>
  T* Peek() {
    return static_cast<T*>(See(detail::kSceneType<T>));
  }

  // The fields that templates set and copies take over; see platform/core/fields.h.
  virtual void Visit(Fields&) {}

 protected:
  Component() = default;

  virtual void Validate() {}          // the fields are set, whether from data, from the original or by the constructor
  virtual void OnWake() {}            // once, when its object is active for the first time
  virtual void OnEnable() {}          // each time when it is on from now on
  virtual void OnFirstFrame() {}      // once, before the first of the next four
  virtual void OnFixedFrame() {}      // for each GameTime::kFixedStep that has passed, at the frame's beginning
  virtual void OnFrame() {}           // each frame while it is on
  virtual void OnAnimationFrame() {}  // the same, after all others had their OnFrame: for animators and particles
  virtual void OnLateFrame() {}       // the same, after those
  virtual void OnDisable() {}
  virtual void OnDestroy() {}  // at the end of the frame, if it ever woke; everything that goes with it is still there

  virtual void OnPause(bool /*isPaused*/) {}
  virtual void OnFocus(bool /*hasFocus*/) {}

 private:
  friend class detail::LifeCycle;
  friend class detail::TreeCopy;
  friend class SceneObject;
  friend struct ComponentClass;

  void* See(const detail::SceneType& type);

  const ComponentClass* _class = nullptr;
  std::unique_ptr<CancellationTokenSource> _disabled;
  std::uint32_t _framePlace = 0;  // in the list of those that are called each frame; 0 when it isn't
  std::uint32_t _fixedFramePlace = 0;
  std::uint32_t _animationFramePlace = 0;
  std::uint32_t _lateFramePlace = 0;
  bool _isEnabled = true;
  bool _isAwake = false;
  bool _isOn = false;
  bool _isInCallback = false;
  bool _isNew = true;  // hasn't had its first frame
  bool _isQueued = false;
};

// Components that have to stand beside another, and are added before it where they are missing. The component's class
// says so:
//   using Needs = Components<Button, CanvasGroup>;
template <class... T>
struct Components {};

namespace detail {
template <class List>
std::span<const ComponentClass* const> ClassesIn();
}

// How the scene makes components of one class, and which callbacks it needs. For interfaces and abstract classes it
// only says how to see a component as one.
struct ComponentClass : detail::SceneType {
  std::shared_ptr<Component> (*make)() = nullptr;  // null when the constructor takes values
  bool isTransform = false;
  std::span<const ComponentClass* const> (*needs)() = nullptr;
  bool hasFirstFrame = false;
  bool hasFixedFrame = false;
  bool hasFrame = false;
  bool hasAnimationFrame = false;
  bool hasLateFrame = false;

  template <class T>
  static constexpr ComponentClass Of() {
    ComponentClass all{detail::kSceneType<T>};
    if constexpr (std::is_base_of_v<Component, T>) {
      if constexpr (std::is_default_constructible_v<T>) all.make = [] { return std::shared_ptr<Component>(New<T>()); };
      all.isTransform = std::is_base_of_v<Transform, T>;
      if constexpr (requires { typename T::Needs; }) all.needs = &detail::ClassesIn<typename T::Needs>;
      // An override that isn't accessible here is one all the same.
      all.hasFirstFrame = !requires { requires std::is_same_v<decltype(&T::OnFirstFrame), void (Component::*)()>; };
      all.hasFrame = !requires { requires std::is_same_v<decltype(&T::OnFrame), void (Component::*)()>; };
      all.hasFixedFrame = !requires { requires std::is_same_v<decltype(&T::OnFixedFrame), void (Component::*)()>; };
      all.hasAnimationFrame =
          !requires { requires std::is_same_v<decltype(&T::OnAnimationFrame), void (Component::*)()>; };
      all.hasLateFrame = !requires { requires std::is_same_v<decltype(&T::OnLateFrame), void (Component::*)()>; };
    }
    return all;
  }
};

namespace detail {
template <class T>
inline constexpr ComponentClass kComponentClass = ComponentClass::Of<T>();

template <class... T>
std::span<const ComponentClass* const> Classes(Components<T...> /*list*/) {
  static constexpr const ComponentClass* kClasses[] = {&kComponentClass<T>...};
  return kClasses;
}
template <class List>
std::span<const ComponentClass* const> ClassesIn() {
  return Classes(List());
}
}  // namespace detail

}  // namespace game
