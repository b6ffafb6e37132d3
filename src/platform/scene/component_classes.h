// The classes that templates can name. Each feature registers its own:
//
//   ComponentClasses::Register<ShopWindow, ShopSlot, IOfferView>();
//
// Abstract classes and interfaces belong here when a field refers to them.
#pragma once

#include <string_view>
#include <vector>

#include "platform/scene/component.h"

namespace game {

class ComponentClasses {
 public:
  template <class... T>
  static void Register() {
    (Add(detail::kComponentClass<T>), ...);
  }

  // Null when it isn't registered.
  static const ComponentClass* Find(std::string_view name);
  static const ComponentClass* Find(Type type);
  static const std::vector<const ComponentClass*>& All();

 private:
  static void Add(const ComponentClass& componentClass);
};

}  // namespace game
