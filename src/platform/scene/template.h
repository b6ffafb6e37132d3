// Object trees that are copied into the scene.
//
// A template is a game object outside all scenes: its components have their fields, but never wake. What stands in a
// scene can be copied all the same. Written as data:
//
//   {
//     "ConfirmPopup": { "_title": "Panel/Title", "_buttons": [{ "Style": "Green", "Button": "Panel/Accept" }] },
//     "children": {
//       "Panel": {
//         "position": [0, 40],
//         "children": { "Title": { "Label": { "text": "Sure?" } }, "Accept": { "active": false, "UIButton": {} } }
//       }
//     }
//   }
//
// An object has "active", "tag", "layer", "position", "rotation" (in degrees), "scale" and "children"; every other name
// is that of a component's class (component_classes.h), with its fields or, for several, an array. A reference is the
// path from the component's own object, or from the template's top behind a "/". Assets stand by their addresses, other
// templates behind "asset:"; these are loaded by platform/assets.
//
// A reference that isn't written takes the nearest object of its field's name below the component, or follows the hint
// in the list of fields (plain_template.h). Templates among the assets may use the short form of docs/design.md.
#pragma once

#include <string>
#include <string_view>

#include "platform/scene/game_object.h"

namespace game {

namespace detail {
AnyRef Instantiate(AnyRef original, Ref<Transform> parent);
}

// Copies the game object that this is or belongs to, with all below it, and returns the copy's counterpart. It stands
// under the parent as the original stands under its own; without a parent at the top of the active scene. References
// within the tree lead to the copies. Active components wake before this returns.
template <class T>
Ref<T> Instantiate(Ref<T> original, Ref<Transform> parent = {}) {
  original.operator->();  // must be there
  const auto copy = detail::Instantiate(original, parent);
  return Ref<T>(static_cast<T*>(copy.Pointer()), copy.Id());
}

// An empty one, for code that builds it.
Ref<GameObject> NewTemplate(std::string name);

// Raises a FormatException that names the place when the text isn't a template.
Ref<GameObject> LoadTemplate(std::string name, std::string_view json);

}  // namespace game
