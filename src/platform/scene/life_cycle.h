// Calls the components when activity, frames and destruction ask for it. Internal to the scene.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <vector>

#include "platform/core/subscription.h"
#include "platform/scene/game_object.h"

namespace game::detail {

InstanceId BeginLife();
// From now on the scene owns the object.
void Hold(const std::shared_ptr<SceneObject>& object);
// Handles read as null from here on. Returns the scene's hold on the memory.
std::shared_ptr<SceneObject> EndLife(InstanceId id);
// The object that the handle names or is a part of.
SceneObject* ObjectOf(AnyRef ref);
std::vector<SceneObject*> AllObjects();

// Describes the fields of any component through its base class.
const FieldType& ComponentFields();
// A copy that doesn't stand anywhere yet.
GameObject& CopyTree(const GameObject& original);

class LifeCycle {
 public:
  static LifeCycle& Get();

  // Objects and components that don't wake before they are placed.
  GameObject& NewObject(std::string name, const ComponentClass& transform);
  Component& NewComponent(GameObject& object, const ComponentClass& componentClass);
  // Adds what the class needs beside it.
  void AddMissing(GameObject& object, const ComponentClass& componentClass);
  void Attach(GameObject& object, const std::shared_ptr<Component>& component, const ComponentClass& componentClass);
  void MakeScene(GameObject& object);
  static bool IsScene(const GameObject& object) { return object._isScene; }
  static const ComponentClass& ClassOf(const Component& component) { return *component._class; }

  // What it needs to hear after its activity may have changed.
  void Refresh(GameObject& object);
  void Refresh(Component& component);
  void Validate(Component& component);
  // Its switch and what it lists itself.
  static void Visit(Component& component, Fields& fields);
  // The object itself or its first component that is of the type.
  static AnyRef FindPart(GameObject& object, const SceneType& type);

  void Destroy(SceneObject& object);
  // Ends what was destroyed.
  void EndDestroyed();

  void DestroyAll();

  // Every component that is on hears of these.
  void TellPause(bool isPaused);
  void TellFocus(bool hasFocus);

 private:
  // Components that are called each frame, in the order in which they joined. They may come and go meanwhile.
  template <std::uint32_t Component::* Place, void (Component::*Callback)()>
  class FrameList {
   public:
    void Add(Component& component);
    void Remove(Component& component);
    void Call();

   private:
    void CloseGaps();

    std::vector<Component*> _components{nullptr};
    std::size_t _gaps = 0;
  };

  // Objects that end together, parents first.
  struct Ending {
    std::vector<GameObject*> objects;
    std::vector<Component*> components;
    void Add(GameObject& object);
    void Add(Component& component);
  };

  LifeCycle();

  void RunFrame();
  void CallFirstFrames();
  void CallFixedFrames();
  void SetFrames(Component& component, bool isOn);
  void Collect(GameObject& object, bool isActiveAbove);
  static bool IsGameObject(const SceneObject& object) { return object._gameObject.Id() == object._id; }
  static void Gather(Ending& ending, const std::vector<SceneObject*>& destroyed);
  static void Leave(const Ending& ending);
  void SetTransform(GameObject& object, Transform& transform);
  template <class Function>
  void Tell(Function function);

  std::vector<Component*> _changed;  // of all calls of Refresh that are under way
  std::vector<Ref<Component>> _new;
  std::vector<Ref<Component>> _newNow;
  FrameList<&Component::_framePlace, &Component::OnFrame> _frames;
  FrameList<&Component::_fixedFramePlace, &Component::OnFixedFrame> _fixedFrames;
  FrameList<&Component::_animationFramePlace, &Component::OnAnimationFrame> _animationFrames;
  FrameList<&Component::_lateFramePlace, &Component::OnLateFrame> _lateFrames;
  std::vector<SceneObject*> _doomed;
  std::vector<std::shared_ptr<SceneObject>> _replaced;  // until the frame's end
  Subscription _onFrame;
  Subscription _onFrameEnd;
};

}  // namespace game::detail
