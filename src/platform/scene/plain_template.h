// Templates for views that nobody has drawn yet.
#pragma once

#include <string>

#include "platform/scene/game_object.h"

namespace game {

// An object with the component and, for every reference among its fields, a child that holds what the field wants.
// Lists of references get one entry. A class that is made already further up isn't made again: the field refers to that
// one.
Ref<GameObject> MakePlainTemplate(std::string name, Type componentClass);

// How they look. A class with parts of its own gets those, and no children for its fields; other objects that have got
// children are arranged.
class PlainLooks {
 public:
  using Make = void (*)(GameObject& object);
  static void Set(Type componentClass, Make makeParts);
  static void SetArrange(Make arrange);
};

}  // namespace game
