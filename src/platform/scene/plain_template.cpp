#include "platform/scene/plain_template.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/life_cycle.h"
#include "platform/scene/template.h"

namespace game {
namespace {

using detail::LifeCycle;

std::unordered_map<Type, PlainLooks::Make> s_looks;
PlainLooks::Make s_arrange = nullptr;

// The class itself or, where none can be made of it, the first that can stand for it.
const ComponentClass* ConcreteClass(const ComponentClass& wanted) {
  if (wanted.make) return &wanted;
  const auto& all = ComponentClasses::All();
  const auto found = std::ranges::find_if(
      all, [&](const ComponentClass* one) { return one->make && !one->isTransform && wanted.see(*one->make()); });
  return found == all.end() ? nullptr : *found;
}

class PlainTemplate final : public Fields {
 public:
  AnyRef Add(GameObject& object, const ComponentClass& componentClass) {
    const auto above = _above.size();
    const auto outer = std::exchange(_hasLook, false);
    if (componentClass.needs)
      for (const auto* const needed : componentClass.needs())
        if (!LifeCycle::FindPart(object, *needed)) AddOne(object, *needed);
    const auto component = AddOne(object, componentClass);
    _above.resize(above);
    if (s_arrange && !_hasLook && object.GetTransform()->ChildCount() > 0) s_arrange(object);
    _hasLook = outer;
    return component;
  }

 private:
  AnyRef AddOne(GameObject& object, const ComponentClass& componentClass) {
    LifeCycle::Get().AddMissing(object, componentClass);
    auto& component = LifeCycle::Get().NewComponent(object, componentClass);
    if (!componentClass.isTransform) _above.emplace_back(&componentClass, &component);
    if (const auto look = s_looks.find(componentClass.type); look != s_looks.end()) {
      look->second(object);
      _hasLook = true;
    } else {
      const auto outer = std::exchange(_prefix, "");
      component.Visit(*this);
      _prefix = outer;
    }
    return Ref(&component);
  }

  void Field(const char* name, void* value, const FieldType& type) override { Fill(_prefix + name, value, type); }

  void Fill(const std::string& name, void* value, const FieldType& type) {
    switch (type.kind) {
      case FieldKind::Reference:
        if (type.reference.handle == Type::Of<AnyRef>())
          *static_cast<AnyRef*>(value) = Make(name, type.reference.target);
        break;
      case FieldKind::Record: {
        const auto outer = std::exchange(_prefix, name + " ");
        type.visit(value, *this);
        _prefix = outer;
        break;
      }
      case FieldKind::List:
      case FieldKind::Optional: {
        const auto before = _count;
        Fill(name, type.add(value, {}), type.element());
        if (_count == before) type.clear(value);  // no references in it
        break;
      }
      default: break;
    }
  }

  // An object that is or has what the field wants.
  AnyRef Make(const std::string& name, Type type) {
    const auto* const wanted = ComponentClasses::Find(type);
    if (!wanted) return {};
    const auto* const concrete = ConcreteClass(*wanted);
    ++_count;
    for (const auto& [above, component] : _above)
      if (above == concrete) return LifeCycle::FindPart(*component->GetGameObject(), *wanted);
    const auto object = NewTemplate(name);
    object->GetTransform()->SetParent(_above.back().second->GetTransform(), Placement::Local);
    if (concrete && !LifeCycle::FindPart(*object, *wanted)) Add(*object, *concrete);
    return LifeCycle::FindPart(*object, *wanted);
  }

  std::vector<std::pair<const ComponentClass*, Component*>> _above;
  std::string _prefix;
  int _count = 0;
  bool _hasLook = false;  // the object that is being made
};

}  // namespace

void PlainLooks::Set(Type componentClass, Make makeParts) { s_looks.insert_or_assign(componentClass, makeParts); }
void PlainLooks::SetArrange(Make arrange) { s_arrange = arrange; }

Ref<GameObject> MakePlainTemplate(std::string name, Type componentClass) {
  const auto* const registered = ComponentClasses::Find(componentClass);
  if (!registered) throw KeyNotFoundException(Format("The class {0} isn't registered.", componentClass.Name()));
  const auto object = NewTemplate(std::move(name));
  PlainTemplate().Add(*object, *registered);
  return object;
}

}  // namespace game
