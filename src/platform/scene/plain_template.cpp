/*
 * Makes a game object for a component class from nothing but the fields that the class visits.
 * MakePlainTemplate adds the component, whose Visit hands its fields back to PlainTemplate. A
 * reference among them is filled with a handle to an object that gets its own component the same
 * way, so the tree grows by recursion, and the hint beside a field steers where and what. On its
 * way the walk remembers which components stand above, which fields of the record came before and
 * whether the object has a look of its own.
 */
#include "platform/scene/plain_template.h"

#include <algorithm>
#include <cctype>
#include <nlohmann/json.hpp>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/life_cycle.h"
#include "platform/scene/template.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;
using detail::LifeCycle;

// A class found here gets its parts from the function, and its fields are then not visited.
std::unordered_map<Type, PlainLooks::Make> s_looks;
PlainLooks::Make s_arrange = nullptr;

// The class itself or, where none can be made of it, the first that can stand for it.
const ComponentClass* ConcreteClass(const ComponentClass& wanted) {
  if (wanted.make) return &wanted;
  const auto& all = ComponentClasses::All();
  // Each candidate is made just to be asked whether it is the wanted type, and the first in the
  // order of the list wins. Transforms are passed over.
  const auto found = std::ranges::find_if(
      all, [&](const ComponentClass* one) { return one->make && !one->isTransform && wanted.see(*one->make()); });
  return found == all.end() ? nullptr : *found;
}

// The values that a field can have.
class EnumeratorFinder final : public Fields {
 public:
  explicit EnumeratorFinder(std::string_view field) : _field(field) {}
  std::vector<std::string_view> names;

 private:
  void Field(const char* name, void*, const FieldType& type) override {
    if (name != _field || type.kind != FieldKind::Enum) return;
    // Values without a name are left out, since an entry is later written by the name.
    std::copy_if(type.names, type.names + type.nameCount, std::back_inserter(names),
                 [](std::string_view one) { return !one.empty(); });
  }

  std::string_view _field;
};

class PlainTemplate final : public Fields {
 public:
  // Components that the class needs come first, unless the object has them already. What this call
  // put on _above is cut off before it returns, so that a neighbouring branch doesn't take it for
  // something above it.
  AnyRef Add(GameObject& object, const ComponentClass& componentClass) {
    const auto above = _above.size();
    // True for a hint such as ".", where the new component joins the object whose fields are being
    // visited.
    const bool isBesideAnother = !_above.empty() && Own().Get() == &object;
    const auto outer = std::exchange(_hasLook, false);
    if (componentClass.needs)
      for (const auto* const needed : componentClass.needs())
        if (!LifeCycle::FindPart(object, *needed)) AddOne(object, *needed);
    const auto component = AddOne(object, componentClass);
    _above.resize(above);
    // This has to wait until the fields are filled, because only then are the children there to be
    // arranged.
    if (s_arrange && !_hasLook && object.GetTransform()->ChildCount() > 0) s_arrange(object);
    // The look of a child says nothing about its parent, so the outer answer comes back. Only a
    // component on the same object adds its own look to it.
    _hasLook = outer || (isBesideAnother && _hasLook);
    return component;
  }

 private:
  AnyRef AddOne(GameObject& object, const ComponentClass& componentClass) {
    LifeCycle::Get().AddMissing(object, componentClass);
    auto& component = LifeCycle::Get().NewComponent(object, componentClass);
    // It must be listed before its fields are visited: Own() then means its object, and a field of
    // its own class refers back to it instead of making another.
    if (!componentClass.isTransform) _above.emplace_back(&componentClass, &component);
    if (const auto look = s_looks.find(componentClass.type); look != s_looks.end()) {
      look->second(object);
      _hasLook = true;
    } else {
      VisitRecord("", [&] { component.Visit(*this); });
    }
    return Ref(&component);
  }

  // A record has its own prefix and its own list of earlier fields, and the outer ones return
  // afterwards. With the prefix "entries ", the field "item" makes a child named "entries item".
  template <class Function>
  void VisitRecord(std::string prefix, Function visit) {
    auto prefixOutside = std::exchange(_prefix, std::move(prefix));
    auto fieldsOutside = std::exchange(_fields, {});
    visit();
    _prefix = std::move(prefixOutside);
    _fields = std::move(fieldsOutside);
  }

  void Field(const char* name, void* value, const FieldType& type) override {
    Fill(_prefix + name, value, type, Plain());
    // The field is noted under its bare name, for hints that come later in the same record. One
    // that stayed empty isn't noted, so no hint can point at it.
    if (type.kind == FieldKind::Reference && type.reference.handle == Type::Of<AnyRef>())
      if (const auto* const object = detail::ObjectOf(*static_cast<AnyRef*>(value)))
        _fields.emplace_back(name, object->GetGameObject());
  }

  void Fill(const std::string& name, void* value, const FieldType& type, const char* plain) {
    switch (type.kind) {
      case FieldKind::Reference:
        if (type.reference.handle == Type::Of<AnyRef>())
          *static_cast<AnyRef*>(value) = Make(name, type.reference.target, plain);
        break;
      case FieldKind::Record:
        // The values are read first, then the visit fills the references between them.
        if (plain) ReadPlain(ParseJson(plain), value, type);
        VisitRecord(name + " ", [&] { type.visit(value, *this); });
        break;
      case FieldKind::List: FillList(name, value, type, plain); break;
      case FieldKind::Optional: {
        // _count rises when Make looks for something, so an unchanged count means that there was
        // no reference to fill.
        const auto before = _count;
        Fill(name, type.add(value, {}), type.element(), plain);
        if (_count == before) type.clear(value);  // no references in it
        break;
      }
      case FieldKind::Text:
      case FieldKind::Enum:
      case FieldKind::Value:
        // The hint is taken as a string just as it is, so a text needs no quotes of its own.
        if (plain) ReadPlain(plain, value, type);
        break;
      default:
        if (plain) ReadPlain(ParseJson(plain), value, type);
        break;
    }
  }

  // With the hint "2" on a list called Pair, the entries are named "Pair 1" and "Pair 2"; a single
  // entry keeps the name of the list.
  void FillList(const std::string& name, void* list, const FieldType& type, const char* plain) {
    const auto before = _count;
    const auto entries = EntriesOf(list, type, plain);
    for (std::size_t i = 0; i < entries.size(); ++i) {
      // A list without add has a fixed size, and entries beyond it are dropped.
      if (!type.add && i == type.count(list)) break;
      auto* const entry = type.add ? type.add(list, {}) : type.at(list, i);
      // Null entries come from a count or from having no hint, and hold nothing to read.
      if (!entries[i].is_null()) ReadPlain(entries[i], entry, type.element());
      Fill(entries.size() == 1 ? name : Format("{0} {1}", name, i + 1), entry, type.element(), nullptr);
    }
    // Without a hint, the one entry was only a trial. It goes again when no reference was found in
    // it.
    if (!plain && _count == before) type.clear(list);
  }

  // What the entries hold beside references.
  static std::vector<Json> EntriesOf(void* list, const FieldType& type, const char* plain) {
    // A vector of one default Json is a single null entry.
    if (!plain) return std::vector<Json>(1);
    if (*plain == '[') return ParseJson(plain).get<std::vector<Json>>();
    if (std::isdigit(static_cast<unsigned char>(*plain))) return std::vector<Json>(std::stoul(plain));
    EnumeratorFinder finder(plain);
    // Visiting needs a real entry, so one is added for the search and cleared away after it.
    if (type.element().visit) type.element().visit(type.add(list, {}), finder);
    type.clear(list);
    if (finder.names.empty()) throw FormatException(Format("The entries have no field {0} with known values.", plain));
    std::vector<Json> entries;
    // For the hint "Level" and the names Private and Major this gives {"Level": "Private"} and
    // {"Level": "Major"}.
    for (const auto name : finder.names) entries.push_back({{plain, name}});
    return entries;
  }

  static void ReadPlain(const Json& json, void* value, const FieldType& type) {
    ReadFields(json, value, type, [](const Json&, void*, const FieldType&) {});
  }

  // An object that is or has what the field wants.
  AnyRef Make(const std::string& name, Type type, const char* plain) {
    const auto* const wanted = ComponentClasses::Find(type);
    if (!wanted || (plain && !*plain)) return {};
    // Counted only after the early return, so that unregistered classes and empty hints don't keep
    // a list or an optional alive.
    ++_count;
    const std::string_view hint = plain ? plain : "";
    // "_button/:ShopSlot" splits into the place "_button/" and the class "ShopSlot". Without a
    // colon the whole hint is the place; with a leading one the place is empty.
    const auto place = hint.substr(0, hint.find(':'));
    const bool isNamed = place.size() < hint.size();
    const auto* const concrete =
        isNamed ? ComponentClasses::Find(hint.substr(place.size() + 1)) : ConcreteClass(*wanted);
    if (isNamed && !concrete) throw FormatException(Format("{0}: There is no class {1}.", name, hint));
    // Without this, a class that refers to itself, directly or through others, would nest forever.
    // The outermost match is taken.
    if (place.empty())
      for (const auto& [above, component] : _above)
        if (above == concrete) return LifeCycle::FindPart(*component->GetGameObject(), *wanted);
    const auto object = place.empty() ? NewChild(name, Own()) : At(name, place, *wanted);
    // What the object already has is used again. A named class has to be there itself, while
    // otherwise anything that passes for the wanted type will do.
    if (concrete && !LifeCycle::FindPart(*object, isNamed ? *concrete : *wanted)) Add(*object, *concrete);
    return LifeCycle::FindPart(*object, *wanted);
  }

  // Needs a component on _above; the last one is that whose fields are being visited.
  Ref<GameObject> Own() const { return _above.back().second->GetGameObject(); }

  Ref<GameObject> At(const std::string& name, std::string_view place, const ComponentClass& wanted) {
    if (place == ".") return Own();
    const bool isInside = place.ends_with('/');
    const auto field = place.substr(0, place.size() - (isInside ? 1 : 0));
    // Only fields visited earlier in this record can be found, so their order in Visit matters.
    const auto found = std::ranges::find(_fields, field, [](const auto& one) { return std::string_view(one.first); });
    if (found == _fields.end()) throw FormatException(Format("{0}: Nothing stands at {1} before it.", name, field));
    if (!isInside) return found->second;
    const auto there = FindBelow(*found->second, wanted);
    // The new child goes below the object of the named field, not below the component's own.
    return there ? there : NewChild(name, found->second);
  }

  static Ref<GameObject> NewChild(const std::string& name, Ref<GameObject> parent) {
    const auto child = NewTemplate(name);
    child->GetTransform()->SetParent(parent->GetTransform(), Placement::Local);
    return child;
  }

  // Looks through a child's whole subtree before its next sibling, and never at the object itself.
  static Ref<GameObject> FindBelow(const GameObject& object, const ComponentClass& wanted) {
    for (const auto* const child : object.GetTransform()->ChildList()) {
      if (LifeCycle::FindPart(*child->GetGameObject(), wanted)) return child->GetGameObject();
      if (const auto found = FindBelow(*child->GetGameObject(), wanted)) return found;
    }
    return nullptr;
  }

  // From the outermost component down to the current one, without transforms.
  std::vector<std::pair<const ComponentClass*, Component*>> _above;
  std::vector<std::pair<std::string, Ref<GameObject>>> _fields;  // of the record that is being visited, so far
  std::string _prefix;
  // Never reset; callers compare it before and after a step.
  int _count = 0;
  bool _hasLook = false;  // the object that is being made
};

}  // namespace

void PlainLooks::Set(Type componentClass, Make makeParts) { s_looks.insert_or_assign(componentClass, makeParts); }
void PlainLooks::SetArrange(Make arrange) { s_arrange = arrange; }

Ref<GameObject> MakePlainTemplate(std::string name, Type componentClass) {
  const auto* const registered = ComponentClasses::Find(componentClass);
  // Checked before an object is made, so a failure leaves nothing behind.
  if (!registered) throw KeyNotFoundException(Format("The class {0} isn't registered.", componentClass.Name()));
  const auto object = NewTemplate(std::move(name));
  PlainTemplate().Add(*object, *registered);
  return object;
}

}  // namespace game
