// Default templates, for views that have none of their own yet.
#pragma once

#include <string>

#include "platform/scene/game_object.h"

namespace game {

// An object with the component and, for every reference among its fields, a child that holds what the field wants. A
// class that is made already further up isn't made again: the field refers to that one. Where that isn't enough, the
// list of fields says more:
//
//   fields("_animation", _animation, "");       // nothing
//   fields("_back", _back, ".");                // on the component's own object
//   fields("_icon", _icon, "_button");          // on the object of the field _button, which stands before it
//   fields("_text", _text, "_button/");         // inside that object: what is there already, or else a new child
//   fields("_slot", _slot, ":ShopSlot");        // of this class, which a place may stand before: "_button/:ShopSlot"
//   fields("_stars", _stars, "5");              // a list of five; without it there is one entry
//   fields("_cards", _cards, "Rarity");         // an entry for each value of its field Rarity
//   fields("_tabs", _tabs, R"([{"Id": "Shop"}, {"Id": "Bank"}])");  // entries with these values
//   fields("_window", _window, "Shop/Window");  // any other field: its value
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
