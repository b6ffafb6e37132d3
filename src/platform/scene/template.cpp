/*
 * Copies object trees in two passes. The first builds each object and component and leaves in
 * every original a pointer to its copy; the second copies the fields and uses those pointers to
 * lead references within the tree to the copies. The pointers are shared state in the originals,
 * so they are cleared before Validate runs and also when a copy fails. The new top has no parent
 * until the caller places it.
 */
#include "platform/scene/template.h"

#include <utility>
#include <vector>

#include "platform/scene/life_cycle.h"
#include "platform/scene/scenes.h"

namespace game {

namespace detail {

const FieldType& ComponentFields() {
  static const FieldType type = [] {
    FieldType fields{FieldKind::Record, 0};
    // Visit gets the component itself, so this one description serves components of every class.
    fields.visit = [](void* component, Fields& visitor) {
      LifeCycle::Visit(*static_cast<Component*>(component), visitor);
    };
    return fields;
  }();
  return type;
}

// One copy of a tree: first its objects and components, then their fields, so that references find their copies.
class TreeCopy {
 public:
  TreeCopy() = default;
  TreeCopy(const TreeCopy&) = delete;
  ~TreeCopy() { Forget(); }

  GameObject& Make(const GameObject& original, AnyRef* part) {
    try {
      CopyObject(original, nullptr);
      const CopiedReference redirect = [](void* reference, const FieldType& type) {
        if (type.reference.handle == Type::Of<AnyRef>()) Redirect(*static_cast<AnyRef*>(reference));
      };
      for (const auto& [from, to] : _components) CopyFields(from, to, ComponentFields(), redirect);
    } catch (...) {
      // A failure midway must not leave half a tree behind; _top is still null if the very first
      // object couldn't be made.
      if (_top) Destroy(Ref(_top));
      throw;
    }
    // This has to come before Forget, as Redirect finds the copy through the original's pointer.
    if (part) Redirect(*part);
    Forget();
    // Validation waits until all fields are copied, so no component is checked beside an
    // unfinished one.
    for (const auto& [from, to] : _components) LifeCycle::Get().Validate(*to);
    return *_top;
  }

 private:
  void CopyObject(const GameObject& original, Transform* parent) {
    const auto& from = *original._transform;
    auto& copy = LifeCycle::Get().NewObject(original._name, *from._class);
    if (!_top) _top = &copy;
    copy.Tag = original.Tag;
    copy.Layer = original.Layer;
    copy._isActive = original._isActive;
    Remember(original, copy);

    auto& to = *copy._transform;
    to._position = from._position;
    to._rotation = from._rotation;
    to._scale = from._scale;
    to._parent = parent;
    if (parent) parent->_children.push_back(&to);

    for (auto* const component : original._components) {
      // NewObject has already made the Transform, which stands first, so it is reused. It is still
      // paired below, so that its fields are copied like the others.
      auto& twin =
          component == original._components.front() ? to : LifeCycle::Get().NewComponent(copy, *component->_class);
      Remember(*component, twin);
      _components.emplace_back(component, &twin);
    }
    for (const auto* const child : from._children) CopyObject(*child->_gameObject, &to);
  }

  // Leads a handle to something in the original to its copy.
  static void Redirect(AnyRef& ref) {
    const auto* const object = ObjectOf(ref);
    if (!object || !object->_copy) return;
    // A handle may point to a base part inside the object. If it lies 16 bytes into the original,
    // the new one lies 16 bytes into the copy, which is of the same class.
    const auto offset = static_cast<char*>(ref.Pointer()) - reinterpret_cast<const char*>(object);
    ref = AnyRef(reinterpret_cast<char*>(object->_copy) + offset, object->_copy->_id);
  }

  void Remember(const SceneObject& original, SceneObject& copy) {
    original._copy = &copy;
    _originals.push_back(&original);
  }
  void Forget() {
    // The list is emptied as it is taken, so the second call from the destructor does nothing.
    for (const auto* const original : std::exchange(_originals, {})) original->_copy = nullptr;
  }

  GameObject* _top = nullptr;
  std::vector<const SceneObject*> _originals;
  std::vector<std::pair<Component*, Component*>> _components;
};

GameObject& CopyTree(const GameObject& original) { return TreeCopy().Make(original, nullptr); }

AnyRef Instantiate(AnyRef original, Ref<Transform> parent) {
  // Goes in as a handle to the original and comes back from Make leading to its counterpart, which
  // may lie below the top.
  auto copy = original;
  const auto& object = TreeCopy().Make(*ObjectOf(original)->GetGameObject(), &copy);
  // The active scene is asked for only without a parent, since Active may create one.
  object.GetTransform()->SetParent(parent ? parent : Scenes::Active()->GetTransform(), Placement::Local);
  return copy;
}

}  // namespace detail

Ref<GameObject> NewTemplate(std::string name) {
  return &detail::LifeCycle::Get().NewObject(std::move(name), detail::kComponentClass<Transform>);
}

}  // namespace game
