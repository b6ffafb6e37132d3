/*
 * Holds the one registry behind ComponentClasses, which finds classes by type or by name and lists
 * them in the order they were added. It is made at first use, already holding the basic scene
 * classes, so registration may come from anywhere. It keeps pointers to the constants in
 * kComponentClass, which live as long as the program.
 */
#include "platform/scene/component_classes.h"

#include <string>
#include <unordered_map>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/scene/game_object.h"

namespace game {
namespace {

struct Classes {
  std::vector<const ComponentClass*> all;
  std::unordered_map<Type, const ComponentClass*> byType;
  std::unordered_map<std::string, const ComponentClass*> byName;  // those that can be made

  void Add(const ComponentClass& one) {
    // A type that is already known is passed over, so several features may register the same
    // class.
    if (!byType.emplace(one.type, &one).second) return;
    all.push_back(&one);
    if (one.make && !byName.emplace(one.type.Name(), &one).second)
      throw DuplicateKeyException(Format("Two component classes are named {0}.", one.type.Name()));
  }
};

Classes& Registered() {
  static Classes classes = [] {
    Classes own;
    // SceneObject and Component can't be made, so they are found by type but not by name.
    own.Add(detail::kComponentClass<SceneObject>);
    own.Add(detail::kComponentClass<GameObject>);
    own.Add(detail::kComponentClass<Component>);
    own.Add(detail::kComponentClass<Transform>);
    return own;
  }();
  return classes;
}

}  // namespace

void ComponentClasses::Add(const ComponentClass& componentClass) { Registered().Add(componentClass); }

const ComponentClass* ComponentClasses::Find(std::string_view name) {
  const auto& byName = Registered().byName;
  const auto found = byName.find(std::string(name));
  return found == byName.end() ? nullptr : found->second;
}

const ComponentClass* ComponentClasses::Find(Type type) {
  const auto& byType = Registered().byType;
  const auto found = byType.find(type);
  return found == byType.end() ? nullptr : found->second;
}

const std::vector<const ComponentClass*>& ComponentClasses::All() { return Registered().all; }

}  // namespace game
