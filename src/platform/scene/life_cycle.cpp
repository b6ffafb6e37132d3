/*
 * Keeps components in step with their objects: wakes them, switches them on and off, calls them in
 * each frame and ends them. Refresh compares what a component should be with what it was last told
 * and makes the callbacks that close the gap, while SetFrames enters it in the frame lists or
 * takes it out. Destroy only queues; EndDestroyed does the ending in the frame's last phase.
 * Callbacks may change the scene under way, so the lists can change while they are walked.
 */
#include "platform/scene/life_cycle.h"

#include <algorithm>
#include <utility>

#include "platform/core/call_safely.h"
#include "platform/core/errors.h"
#include "platform/core/main_thread.h"
#include "platform/tasks/frame_loop.h"

namespace game::detail {
namespace {

constexpr int kMostFixedSteps = 10;  // a long frame must not make the next one longer still

bool HasFrames(const ComponentClass& needs) {
  return needs.hasFirstFrame || needs.hasFixedFrame || needs.hasFrame || needs.hasAnimationFrame || needs.hasLateFrame;
}

}  // namespace

// Place is the component's index in this list. 0 means that it isn't in it, which is why slot 0
// holds a null that no component takes. A component must not be added twice, or its old slot would
// stay behind.
template <std::uint32_t Component::* Place, void (Component::*Callback)()>
void LifeCycle::FrameList<Place, Callback>::Add(Component& component) {
  component.*Place = static_cast<std::uint32_t>(_components.size());
  _components.push_back(&component);
}

// Leaves a null in the slot instead of closing up, so that the indices of a Call under way stay
// right.
template <std::uint32_t Component::* Place, void (Component::*Callback)()>
void LifeCycle::FrameList<Place, Callback>::Remove(Component& component) {
  if (component.*Place == 0) return;
  _components[std::exchange(component.*Place, 0)] = nullptr;
  ++_gaps;
}

template <std::uint32_t Component::* Place, void (Component::*Callback)()>
void LifeCycle::FrameList<Place, Callback>::Call() {
  // Closing up is a pass over the whole list, so it waits until more than a quarter is empty: of 8
  // slots, 2 may be gaps, and a third has them closed.
  if (_gaps > _components.size() / 4) CloseGaps();
  const auto end = _components.size();  // components that join meanwhile have their turn in the next frame
  // Reads each slot anew by its index, since a callback may add components and so move the
  // vector's memory.
  for (std::size_t i = 1; i < end; ++i)
    if (auto* const component = _components[i]) CallSafely([component] { (component->*Callback)(); });
}

template <std::uint32_t Component::* Place, void (Component::*Callback)()>
void LifeCycle::FrameList<Place, Callback>::CloseGaps() {
  // Begins behind slot 0, whose null must stay. The others keep their order and get new places.
  _components.erase(std::remove(_components.begin() + 1, _components.end(), nullptr), _components.end());
  for (std::size_t i = 1; i < _components.size(); ++i) _components[i]->*Place = static_cast<std::uint32_t>(i);
  _gaps = 0;
}

LifeCycle& LifeCycle::Get() {
  static auto& lifeCycle = *new LifeCycle;  // never destroyed: components may end with the program
  return lifeCycle;
}

LifeCycle::LifeCycle()
    : _onFrame(FrameLoop::AddListener(FramePhase::Components, [this] { RunFrame(); })),
      _onFrameEnd(FrameLoop::AddListener(FramePhase::Last, [this] { EndDestroyed(); })) {}

GameObject& LifeCycle::NewObject(std::string name, const ComponentClass& transform) {
  const auto object = New<GameObject>(std::move(name));
  // An object is its own game object; IsGameObject tells it from a component by this.
  object->_gameObject = object.get();
  Hold(object);
  Attach(*object, transform.make(), transform);
  return *object;
}

Component& LifeCycle::NewComponent(GameObject& object, const ComponentClass& componentClass) {
  if (!componentClass.make)
    throw InvalidOperationException("Only code can make a " + componentClass.type.Name() +
                                    ": its constructor takes values.");
  const auto component = componentClass.make();
  Attach(object, component, componentClass);
  return *component;
}

void LifeCycle::Attach(GameObject& object, const std::shared_ptr<Component>& component,
                       const ComponentClass& componentClass) {
  component->_class = &componentClass;
  component->_gameObject = &object;
  // Still null for an object's first transform; SetTransform then sets it in all components.
  component->_transform = object._transform;
  Hold(component);
  if (componentClass.isTransform) {
    SetTransform(object, static_cast<Transform&>(*component));
    return;
  }
  object._components.push_back(component.get());
}

void LifeCycle::AddMissing(GameObject& object, const ComponentClass& componentClass) {
  if (!componentClass.needs) return;
  for (const auto* const needed : componentClass.needs()) {
    if (std::ranges::any_of(object._components, [&](Component* one) { return one->See(*needed); })) continue;
    // Goes depth first: when A needs B and B needs C, C is attached and refreshed before B.
    AddMissing(object, *needed);
    auto& component = NewComponent(object, *needed);
    Validate(component);
    Refresh(component);
  }
}

// A second one takes the place of the first, whose handles read as null from now on.
void LifeCycle::SetTransform(GameObject& object, Transform& transform) {
  if (auto* const old = object._transform.Get()) {
    transform._position = old->_position;
    transform._rotation = old->_rotation;
    transform._scale = old->_scale;
    transform._world = old->_world;
    transform._isWorldStale = old->_isWorldStale;  // as all below take it to be
    transform._parent = old->_parent;
    // Takes the old one's position among the siblings, so their order stays.
    if (transform._parent) std::ranges::replace(transform._parent->_children, old, &transform);
    transform._children = std::move(old->_children);
    for (auto* const child : transform._children) child->_parent = &transform;
    object._components.front() = &transform;
    // A callback of the old transform may still be running, or _changed may still point to it, so
    // its memory is held until EndDestroyed.
    _replaced.push_back(EndLife(old->_id));
  } else {
    object._components.push_back(&transform);
  }
  object._transform = &transform;
  for (auto* const component : object._components) component->_transform = &transform;
  if (transform._parent) transform._parent->OnChildrenChanged();
}

void LifeCycle::Validate(Component& component) {
  CallSafely([&] { component.Validate(); });
}

void LifeCycle::Visit(Component& component, Fields& fields) {
  // Writes straight into the switch. The component hears of a change only when Refresh compares
  // it.
  fields("enabled", component._isEnabled);
  component.Visit(fields);
}

AnyRef LifeCycle::FindPart(GameObject& object, const SceneType& type) {
  if (auto* const seen = type.see(object)) return {seen, object._id};
  for (auto* const component : object._components)
    if (auto* const seen = component->See(type)) return {seen, component->_id};
  return {};
}

void LifeCycle::MakeScene(GameObject& object) {
  object._isScene = true;
  Refresh(object);
}

void LifeCycle::Refresh(GameObject& object) {
  auto* const parent = object._transform->_parent;
  if (parent) parent->OnChildrenChanged();
  // A callback may switch other objects and so come back here. Each call uses its own stretch at
  // the end of _changed and cuts it off again, and the loop goes by index because the vector may
  // move.
  const auto first = _changed.size();
  // Sets the flags of the whole tree before the first callback runs. Without a parent only a scene
  // counts as active, so a new object sleeps until it is placed.
  Collect(object, parent ? parent->_gameObject->_isActiveInHierarchy : object._isScene);
  const auto end = _changed.size();
  for (auto i = first; i < end; ++i) Refresh(*_changed[i]);
  _changed.resize(first);
}

void LifeCycle::Collect(GameObject& object, bool isActiveAbove) {
  const bool isActive = isActiveAbove && object._isActive && !object._isEnding;
  // The children already follow this value, so the walk can stop here.
  if (isActive == object._isActiveInHierarchy) return;
  object._isActiveInHierarchy = isActive;
  _changed.insert(_changed.end(), object._components.begin(), object._components.end());
  for (auto* const child : object._transform->_children) Collect(*child->_gameObject, isActive);
}

void LifeCycle::Refresh(Component& component) {
  if (component._isInCallback) return;  // looked at again when the callback returns
  component._isInCallback = true;
  // Runs until the component has been told its present state. If OnEnable switches its own object
  // off, the inner Refresh returns at the guard above; the next pass finds isOn false but _isOn
  // true and calls OnDisable, and the one after it ends the loop.
  for (;;) {
    const bool isActive = component._gameObject->_isActiveInHierarchy && !component._isEnding;
    // Only the object's activity counts here, so a disabled component wakes too. The flag is set
    // before the call, so OnWake comes once, and the state is then read afresh because OnWake may
    // have changed it.
    if (isActive && !component._isAwake) {
      component._isAwake = true;
      CallSafely([&] { component.OnWake(); });
      continue;
    }
    const bool isOn = isActive && component._isEnabled;
    if (isOn == component._isOn) break;
    component._isOn = isOn;
    SetFrames(component, isOn);
    if (const auto disabled = std::move(component._disabled)) CallSafely([&] { disabled->Cancel(); });
    CallSafely([&] { isOn ? component.OnEnable() : component.OnDisable(); });
  }
  component._isInCallback = false;
}

// A component without its first frame joins no list yet. It waits in _new until CallFirstFrames
// clears _isNew and calls this again; _isQueued keeps it from waiting twice when it goes off and
// on meanwhile.
void LifeCycle::SetFrames(Component& component, bool isOn) {
  const auto& needs = *component._class;
  if (!isOn) {
    _fixedFrames.Remove(component);
    _frames.Remove(component);
    _animationFrames.Remove(component);
    _lateFrames.Remove(component);
  } else if (!component._isNew) {
    if (needs.hasFixedFrame) _fixedFrames.Add(component);
    if (needs.hasFrame) _frames.Add(component);
    if (needs.hasAnimationFrame) _animationFrames.Add(component);
    if (needs.hasLateFrame) _lateFrames.Add(component);
  } else if (HasFrames(needs) && !component._isQueued) {
    component._isQueued = true;
    _new.emplace_back(&component);
  }
}

void LifeCycle::RunFrame() {
  CallFirstFrames();
  CallFixedFrames();
  _frames.Call();
  // Components that came up during OnFrame get their first frame here, in time for this frame's
  // animation and late calls. Their OnFrame begins with the next frame.
  CallFirstFrames();
  _animationFrames.Call();
  _lateFrames.Call();
  CallFirstFrames();  // nothing is seen before it had its first frame
}

void LifeCycle::CallFixedFrames() {
  const auto now = GameTime::SinceStart();
  // Counts the step boundaries that this frame crossed. In whole units, with a step of 20, a frame
  // of 30 that ends at 105 gives 105 / 20 - 75 / 20 = 5 - 3 = 2 calls. Steps above the limit are
  // dropped, not made up later.
  const auto passed = now / GameTime::kFixedStep - (now - GameTime::FrameDuration()) / GameTime::kFixedStep;
  for (auto steps = std::min<std::int64_t>(passed, kMostFixedSteps); steps > 0; --steps) _fixedFrames.Call();
}

void LifeCycle::CallFirstFrames() {
  std::swap(_new, _newNow);  // components that are new meanwhile come with the next call
  for (const auto& handle : _newNow) {
    auto* const component = handle.Get();
    if (!component) continue;
    component->_isQueued = false;
    // It went off while it waited. _isNew stays true, so it queues again when it is next on.
    if (!component->_isOn) continue;
    component->_isNew = false;
    // Joins the lists before the callback, so that an OnFirstFrame that switches it off also takes
    // it out of them.
    SetFrames(*component, true);
    CallSafely([&] { component->OnFirstFrame(); });
  }
  _newNow.clear();
}

void LifeCycle::Destroy(SceneObject& object) {
  if (object._gameObject->_transform.Id() == object._id)
    throw InvalidOperationException("A transform goes with its game object: destroy that.");
  if (!std::exchange(object._isDoomed, true)) _doomed.push_back(&object);
}

void LifeCycle::Ending::Add(GameObject& object) {
  if (std::exchange(object._isEnding, true)) return;
  // A component that a callback adds from now on finds its object inactive and doesn't wake.
  object._isActiveInHierarchy = false;
  objects.push_back(&object);
}

void LifeCycle::Ending::Add(Component& component) {
  if (!std::exchange(component._isEnding, true)) components.push_back(&component);
}

void LifeCycle::Gather(Ending& ending, const std::vector<SceneObject*>& destroyed) {
  for (auto* const object : destroyed) {
    if (IsGameObject(*object))
      ending.Add(static_cast<GameObject&>(*object));
    else
      ending.Add(static_cast<Component&>(*object));
  }
  // The list serves as its own queue: children are appended and looked at in turn. Each round
  // starts from the front again, to find what callbacks have added to objects that were already
  // ending.
  for (std::size_t i = 0; i < ending.objects.size(); ++i) {
    const auto& object = *ending.objects[i];
    for (auto* const component : object._components) ending.Add(*component);
    for (auto* const child : object._transform->_children) ending.Add(*child->_gameObject);
  }
}

void LifeCycle::EndDestroyed() {
  // Lets go only of what was replaced earlier. A transform that the callbacks below replace is
  // held until the next call, since ending.components may still point to it.
  _replaced.clear();
  if (_doomed.empty()) return;
  Ending ending;
  for (std::size_t called = 0;;) {
    Gather(ending, std::exchange(_doomed, {}));
    const auto end = ending.components.size();
    if (called == end) break;  // the callbacks have added nothing to what ends
    // The whole round is switched off before the first of it hears OnDestroy.
    for (auto i = called; i < end; ++i) Refresh(*ending.components[i]);
    for (; called < end; ++called) {
      auto* const component = ending.components[called];
      if (component->_isAwake) CallSafely([component] { component->OnDestroy(); });
    }
  }

  Leave(ending);
  // Holds the memory until every handle reads as null and the tokens are cancelled.
  std::vector<std::shared_ptr<SceneObject>> ended;
  ended.reserve(ending.components.size() + ending.objects.size());
  for (auto* const component : ending.components)
    if (Ref(component)) ended.push_back(EndLife(component->_id));  // A callback may have replaced a transform.
  for (const auto* const object : ending.objects) ended.push_back(EndLife(object->_id));
  for (const auto& object : ended)
    if (object->_destroyed) CallSafely([&] { object->_destroyed->Cancel(); });
}

// Takes what ends out of what stays, and cuts its own links: a task may still run in it.
void LifeCycle::Leave(const Ending& ending) {
  for (auto* const component : ending.components) {
    auto& object = *component->_gameObject;
    if (!object._isEnding) std::erase(object._components, component);
  }
  for (auto* const object : ending.objects) {
    auto* const parent = object->_transform->_parent;
    // A parent that ends too is emptied by the last loop. A null parent belongs to a top object or
    // to one already taken out together with a sibling.
    if (!parent || parent->_isEnding) continue;
    std::erase_if(parent->_children, [](Transform* child) {
      if (child->_isEnding) child->_parent = nullptr;
      return child->_isEnding;
    });
    parent->OnChildrenChanged();
  }
  for (auto* const object : ending.objects) {
    object->_transform->_parent = nullptr;
    object->_transform->_children.clear();
    object->_components.clear();
  }
}

void LifeCycle::DestroyAll() {
  // OnDestroy may make new objects, so this repeats until a round leaves none.
  for (auto all = AllObjects(); !all.empty(); all = AllObjects()) {
    for (auto* const object : all)
      if (IsGameObject(*object)) Destroy(*object);
    EndDestroyed();
  }
}

void LifeCycle::TellPause(bool isPaused) {
  Tell([isPaused](Component& component) { component.OnPause(isPaused); });
}
void LifeCycle::TellFocus(bool hasFocus) {
  Tell([hasFocus](Component& component) { component.OnFocus(hasFocus); });
}

template <class Function>
void LifeCycle::Tell(Function function) {
  // Collects handles first, because a callback may end or switch off components whose turn is
  // still to come. Trees that stand in no scene are left out.
  std::vector<Ref<Component>> components;
  for (auto* const object : AllObjects()) {
    if (!IsGameObject(*object) || !static_cast<GameObject*>(object)->_isScene) continue;
    const auto inScene = object->GetComponentsInChildren<Component>();
    components.insert(components.end(), inScene.begin(), inScene.end());
  }
  for (const auto& component : components)
    if (component && component->_isOn) CallSafely([&] { function(*component); });
}

}  // namespace game::detail
