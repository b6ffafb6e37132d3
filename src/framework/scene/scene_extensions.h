// Everyday operations on scene objects.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/scene/component.h"
#include "platform/scene/game_object.h"

namespace game {

// Tags of colliders and objects.
enum class Tag : std::uint8_t { Untagged, Ground, Unit, Environment, Building, Cover, CapturePoint };

// A tag's text, for fields and comparisons with an object's tag.
struct TagName {
  std::string Value = "Untagged";

  static const TagName Untagged, Ground, Unit, Environment, Building, Cover, CapturePoint;

  operator const std::string&() const { return Value; }  // NOLINT: stands for its text
  std::string ToString() const { return Value; }
  void Visit(Fields& fields) { fields("Value", Value); }
};

inline std::string ToName(Tag tag) { return ToString(tag); }
inline std::string ToName(const TagName& tag) { return tag.Value; }

// Switches objects whose own switch stands otherwise, and calls back for each that it has switched.
using ActivityCallback = std::function<void()>;
void SetActiveFast(Ref<SceneObject> object, bool active, const ActivityCallback& callback = nullptr);
template <class T>
void SetActiveFast(const std::vector<Ref<T>>& objects, bool active, const ActivityCallback& callback = nullptr) {
  for (const auto& object : objects) SetActiveFast(object, active, callback);
}

// The names from the top of the scene down, for logs: "Root/Panel/Button/", and "Root/Panel/Button/ButtonView" for a
// component of that class. Empty when there is no object.
std::string GetPath(Ref<Transform> transform, std::string_view subpath = {});
std::string GetPath(Ref<GameObject> object);
std::string GetPath(Ref<Component> component);

// The child of that name or path, or else the first object below, depth first, that has one.
Ref<Transform> FindChildByRecursion(Ref<Transform> parent, std::string_view name);
// All below whose names hold the text: first the children, then what is below each of them.
std::vector<Ref<Transform>> FindChildrenByRecursion(Ref<Transform> parent, std::string_view name);
// Leaves out so many children at the beginning and at the end.
void DestroyChildren(Ref<Transform> parent, int skip = 0, int tail = 0);
void SetScale(Ref<Transform> transform, float scale);

// The position of the lowest layer in the mask; -1 for none.
int GetLayerFromMask(std::uint32_t mask);

// Look-ups that a view keeps in its fields: they search only when the field holds nothing that lives.
template <class T>
Ref<T> GetComponent(Ref<SceneObject> source, Ref<T>& component) {
  return component ? component : component = source->GetComponent<T>();
}
template <class T>
Ref<T> GetComponentInChildren(Ref<SceneObject> source, Ref<T>& component, bool includeInactive = true) {
  return component ? component : component = source->GetComponentInChildren<T>(includeInactive);
}
template <class T>
Ref<T> GetComponentInParent(Ref<SceneObject> source, Ref<T>& component) {
  return component ? component : component = source->GetComponentInParent<T>();
}

namespace detail {

template <class T>
bool AreAlive(const std::vector<Ref<T>>& components) {
  return !components.empty() && std::ranges::find(components, nullptr) == components.end();
}

// Whether the name holds each of the words, in whatever case.
bool HoldsWords(std::string_view name, std::string_view words);

}  // namespace detail

template <class T>
const std::vector<Ref<T>>& GetComponents(Ref<SceneObject> source, std::vector<Ref<T>>& components) {
  if (!detail::AreAlive(components)) components = source->GetComponents<T>();
  return components;
}
// With a filter only those whose object's name holds every word of it, in whatever case.
template <class T>
const std::vector<Ref<T>>& GetComponentsInChildren(Ref<SceneObject> source, std::vector<Ref<T>>& components,
                                                   bool includeInactive = false, std::string_view nameFilter = {}) {
  if (detail::AreAlive(components)) return components;
  components = source->GetComponentsInChildren<T>(includeInactive);
  std::erase_if(components, [&](const auto& component) { return !detail::HoldsWords(component->Name(), nameFilter); });
  return components;
}

template <class T>
Ref<T> FindOrAddComponent(Ref<SceneObject> source) {
  const auto found = source->GetComponent<T>();
  return found ? found : source->GetGameObject()->template AddComponent<T>();
}
template <class T>
Ref<T> FindOrAddComponent(Ref<SceneObject> source, Ref<T>& component) {
  return component ? component : component = FindOrAddComponent<T>(source);
}
template <class T>
Ref<T> TryAddComponent(Ref<SceneObject> source) {
  return FindOrAddComponent<T>(source);
}

}  // namespace game
