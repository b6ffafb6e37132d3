/*
 * Fills the references to objects and components that data left unwritten, by searching the tree
 * around the component's own object. BindFields sends a Binder through the fields; each open
 * reference is tried by its hint, then by its name, and those that stay empty are returned. Hints
 * see only earlier fields, so the order of visiting matters. FindByPath follows a written path
 * with the same search. It goes level by level, and two equally near matches raise a
 * FormatException where one is needed.
 */
#include "platform/scene/field_binding.h"

#include <algorithm>
#include <cctype>
#include <nlohmann/json.hpp>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/life_cycle.h"

namespace game::detail {
namespace {

using Json = nlohmann::ordered_json;

// The field "_titleText" and the object "TitleText" have the same name.
bool IsSameName(std::string_view field, std::string_view name) {
  if (field.starts_with('_')) field.remove_prefix(1);
  return std::ranges::equal(field, name,
                            [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); });
}

// The objects below the top that pass the test and are the fewest levels away from it.
template <class Test>
std::vector<Transform*> Nearest(const Transform& top, Test test) {
  // The level with the first match is still searched to its end, so the result holds all that are
  // equally near and callers can tell a clear match from a doubtful one. Deeper matches are left
  // out, and the top itself isn't tested.
  std::vector<Transform*> found;
  std::vector<Transform*> level(top.ChildList().begin(), top.ChildList().end());
  while (found.empty() && !level.empty()) {
    for (auto* const one : std::exchange(level, {})) {
      if (test(*one)) found.push_back(one);
      level.insert(level.end(), one->ChildList().begin(), one->ChildList().end());
    }
  }
  return found;
}

AnyRef PartOn(const Transform& object, const ComponentClass& wanted) {
  return LifeCycle::FindPart(*object.GetGameObject(), wanted);
}

// Takes the first of several equally near parts without complaint, unlike TheOnly.
AnyRef PartInside(const Transform& object, const ComponentClass& wanted) {
  const auto found = Nearest(object, [&](const Transform& one) { return PartOn(one, wanted) != nullptr; });
  return found.empty() ? AnyRef() : PartOn(*found.front(), wanted);
}

AnyRef PartAt(const Transform& object, const ComponentClass& wanted) {
  const auto own = PartOn(object, wanted);
  return own ? own : PartInside(object, wanted);
}

// A name counts only if the wanted part is on that object or inside it; otherwise the search
// passes over it and goes deeper.
std::vector<Transform*> Named(const Transform& top, std::string_view name, const ComponentClass& wanted) {
  return Nearest(top, [&](const Transform& one) { return IsSameName(name, one.Name()) && PartAt(one, wanted); });
}

Transform* TheOnly(const std::vector<Transform*>& found) {
  if (found.size() > 1)
    throw FormatException(Format("{0}/{1} and {2}/{3} are equally near; write which one is meant.",
                                 found[0]->Parent()->Name(), found[0]->Name(), found[1]->Parent()->Name(),
                                 found[1]->Name()));
  return found.empty() ? nullptr : found.front();
}

// The class of the objects or components that a field refers to; null for all other fields.
const ComponentClass* WantedBy(const FieldType& type) {
  // A target class that isn't registered gives null too; its field is then neither bound nor
  // reported as empty.
  const bool isHandle = type.kind == FieldKind::Reference && type.reference.handle == Type::Of<AnyRef>();
  return isHandle ? ComponentClasses::Find(type.reference.target) : nullptr;
}

// Visits the fields of a component, or of a record in it.
class Binder final : public Fields {
 public:
  Binder(const Transform& own, const Json* written, std::vector<std::string>& empty)
      : _own(own), _written(written), _empty(empty) {}

 private:
  void Field(const char* name, void* value, const FieldType& type) override {
    // The count rises for every field, bound or not, because records written as lists are read by
    // position.
    const auto* const written = Written(_written, name, _count++);
    try {
      if (const auto* const wanted = WantedBy(type))
        BindReference(name, *static_cast<AnyRef*>(value), *wanted, written != nullptr);
      else if (type.kind == FieldKind::List && !written && WantedBy(type.element()))
        BindList(name, value, type);
      else if (!IsOptional() || written)
        BindInside(value, type, written);
    } catch (const FormatException& error) {
      throw FormatException(Format("{0}: {1}", name, error.Message()));
    }
  }

  // Records are written by their fields' names or in their order.
  static const Json* Written(const Json* all, const std::string& name, std::size_t index) {
    if (!all) return nullptr;
    // A list may be shorter than the record: the fields past its end count as unwritten.
    if (all->is_array()) return index < all->size() ? &(*all)[index] : nullptr;
    const auto found = all->find(name);
    return found == all->end() ? nullptr : &*found;
  }

  // A hint that is present but empty marks a field that may stay empty without being reported.
  bool IsOptional() const { return Plain() && !*Plain(); }

  void BindReference(const char* name, AnyRef& reference, const ComponentClass& wanted, bool isWritten) {
    if (!isWritten) {
      reference = ByHint(name, wanted);
      if (!reference) reference = ByName(_own, name, wanted);
      if (!reference && !IsOptional()) _empty.emplace_back(name);
    }
    // Written references are remembered as well, so later hints can start from them. An empty one
    // isn't, and a hint that names it finds nothing.
    if (const auto* const object = ObjectOf(reference)) _bound.emplace_back(name, object->GetTransform().Get());
  }

  AnyRef ByName(const Transform& top, std::string_view name, const ComponentClass& wanted) const {
    const auto named = Named(top, name, wanted);
    // An optional field with several candidates stays empty, where a required one throws in
    // TheOnly.
    if (named.empty() || (named.size() > 1 && IsOptional())) return {};
    return PartAt(*TheOnly(named), wanted);
  }

  // The hints are those of plain_template.h: ".", "_button" and "_button/".
  AnyRef ByHint(const char* name, const ComponentClass& wanted) const {
    const std::string_view hint = Plain() ? Plain() : "";
    // Only what precedes a colon names the place. "_button" then means a part on that field's
    // object; "_button/" means one below it, by this field's name first and by class alone after
    // that.
    auto place = hint.substr(0, hint.find(':'));
    if (place == ".") return PartOn(_own, wanted);
    const bool isInside = place.ends_with('/');
    if (isInside) place.remove_suffix(1);
    const auto found = std::ranges::find(_bound, place, &Bound::first);
    if (found == _bound.end()) return {};
    if (!isInside) return PartOn(*found->second, wanted);
    const auto named = ByName(*found->second, name, wanted);
    return named ? named : PartInside(*found->second, wanted);
  }

  // The list "_stars" takes Stars1, Stars2 and so on, or Star1, Star2.
  void BindList(std::string_view name, void* list, const FieldType& type) const {
    const auto& wanted = *WantedBy(type.element());
    // The plural is kept if an object with number 1 bears it; only that first one decides.
    if (name.ends_with('s') && Named(_own, Format("{0}1", name), wanted).empty()) name.remove_suffix(1);
    type.clear(list);
    for (std::size_t i = 0; type.add || i < type.count(list); ++i) {
      const auto part = ByName(_own, Format("{0}{1}", name, i + 1), wanted);
      // The first gap ends the list: with Star1, Star2 and Star4 it gets two entries. A list
      // without add also ends at its fixed count.
      if (!part) break;
      *static_cast<AnyRef*>(type.add ? type.add(list, {}) : type.at(list, i)) = part;
    }
  }

  void BindInside(void* value, const FieldType& type, const Json* written) {
    if (type.kind == FieldKind::Record) {
      // The record gets its own binder, so its positions start at 0 and its hints reach only its
      // own fields, but names are still sought from the component's object.
      Binder inner(_own, written, _empty);
      type.visit(value, inner);
    } else if (type.kind == FieldKind::List || type.kind == FieldKind::Map || type.kind == FieldKind::Optional) {
      for (std::size_t i = 0; written && i < type.count(value); ++i) {
        const auto key = type.kind == FieldKind::Map ? type.keyAt(value, i) : "";
        // An optional adds no level to the data, so its value is bound with the same JSON.
        BindInside(type.at(value, i), type.element(),
                   type.kind == FieldKind::Optional ? written : Written(written, key, i));
      }
    }
  }

  using Bound = std::pair<std::string_view, const Transform*>;

  const Transform& _own;
  const Json* const _written;
  std::vector<std::string>& _empty;
  // The names are views, so the strings that Visit passes must outlive the binder.
  std::vector<Bound> _bound;  // the fields so far, for the hints of later ones
  std::size_t _count = 0;
};

}  // namespace

AnyRef FindByPath(Transform& start, std::string_view path, const ComponentClass& wanted) {
  auto* object = &start;
  while (object && !path.empty()) {
    const auto name = TakePart(path, '/');
    const auto child = object->Find(name);
    // A direct child goes first; failing that, the nearest object of that name further down will
    // do, so a path may leave out levels. An empty path means the start itself.
    object = child ? child.Get() : TheOnly(Named(*object, name, wanted));
  }
  return object ? PartAt(*object, wanted) : AnyRef();
}

std::vector<std::string> BindFields(Component& component, const Json& written) {
  std::vector<std::string> empty;
  // What data wrote must already be in the fields, as the binder reads those references but
  // doesn't set them.
  Binder binder(*component.GetTransform(), &written, empty);
  LifeCycle::Visit(component, binder);
  return empty;
}

}  // namespace game::detail
