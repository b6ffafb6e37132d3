/*
 * Holds what game objects and components have in common: looking for components by type, tokens
 * that end with them, and the switch of a component. A look-up goes from Search to SearchTree,
 * which asks each component through See and passes hits to a visitor until it returns false. See
 * remembers the outcome of a cast per class and type, so the slow question is mostly asked once.
 */
#include "platform/scene/scene_object.h"

#include <array>

#include "platform/scene/game_object.h"
#include "platform/scene/life_cycle.h"

namespace game {
namespace {

// Where in an object of one class another type is found. Asking the object itself takes twenty times as long.
struct KnownCast {
  const ComponentClass* from = nullptr;
  const detail::SceneType* to = nullptr;
  std::ptrdiff_t offset = 0;
};

// Tells "isn't one" apart from the offset 0, which is a valid answer.
constexpr std::ptrdiff_t kIsNone = PTRDIFF_MAX;

// Two pairs may share a slot, so the caller has to compare both keys before it trusts the offset.
KnownCast& CastBetween(const ComponentClass* from, const detail::SceneType* to) {
  static std::array<KnownCast, 1024> casts;
  // The lowest four bits are dropped because alignment makes them much the same for all addresses.
  const auto hash = (reinterpret_cast<std::uintptr_t>(from) >> 4) * 31 + (reinterpret_cast<std::uintptr_t>(to) >> 4);
  return casts[hash % casts.size()];
}

}  // namespace

SceneObject::SceneObject() : _id(detail::BeginLife()) {}

SceneObject::~SceneObject() {
  // Once the life has ended the handle is null and this is skipped. A second EndLife would raise
  // the generation of a place that may belong to another object by now.
  if (Ref(this)) detail::EndLife(_id);  // it never came into the scene
}

CancellationToken SceneObject::DestroyToken() {
  if (!_destroyed) {
    _destroyed = std::make_unique<CancellationTokenSource>();
    // Whoever asks after the end gets a token that is already cancelled.
    if (!Ref(this)) _destroyed->Cancel();
  }
  return _destroyed->Token();
}

// Raises a MissingReferenceException when there is no game object, as the handle is checked on the
// way.
const std::string& SceneObject::Name() const { return _gameObject->_name; }

void SceneObject::Search(const detail::SceneType& type, Scope scope, const Visitor& found) const {
  if (scope == Scope::Parents) {
    // Begins with the object itself and looks only at the components of each level, not at its
    // other children.
    for (auto above = GetTransform(); above; above = above->Parent())
      if (!SearchTree(*above->GetGameObject(), type, Scope::Object, found)) return;
  } else {
    SearchTree(*_gameObject, type, scope, found);
  }
}

// Returns false once the visitor has had enough, which ends the search at all levels.
bool SceneObject::SearchTree(const GameObject& object, const detail::SceneType& type, Scope scope,
                             const Visitor& found) {
  // Passes over the whole branch, but the search goes on beside it.
  if (scope == Scope::ActiveTree && !object.IsActiveInHierarchy()) return true;
  for (auto* const component : object._components)
    if (auto* const seen = component->See(type); seen && !found(seen, component->GetInstanceId())) return false;
  if (scope == Scope::Object) return true;
  for (const auto* const child : object._transform->_children)
    if (!SearchTree(*child->GetGameObject(), type, scope, found)) return false;
  return true;
}

void* Component::See(const detail::SceneType& type) {
  auto& known = CastBetween(_class, &type);
  if (known.from != _class || known.to != &type) {
    auto* const seen = static_cast<char*>(type.see(*this));
    // The offset holds for other objects of the same class too, so it is kept in place of the
    // pointer. An entry of another pair is simply overwritten.
    known = {_class, &type, seen ? seen - reinterpret_cast<char*>(this) : kIsNone};
  }
  return known.offset == kIsNone ? nullptr : reinterpret_cast<char*>(this) + known.offset;
}

bool Component::IsActiveAndEnabled() const {
  const auto* const object = GetGameObject().Get();
  return object && object->IsActiveInHierarchy() && _isEnabled;
}

CancellationToken Component::DisableToken() {
  if (!_isOn) {
    // No source is kept for a component that is off; the caller gets a token that is cancelled
    // from the start.
    CancellationTokenSource over;
    over.Cancel();
    return over.Token();
  }
  if (!_disabled) _disabled = std::make_unique<CancellationTokenSource>();
  return _disabled->Token();
}

void Component::SetEnabled(bool isEnabled) {
  _isEnabled = isEnabled;
  // In a constructor there is no game object yet. The switch is only stored then.
  if (GetGameObject()) detail::LifeCycle::Get().Refresh(*this);
}

}  // namespace game
