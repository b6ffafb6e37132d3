// The interface's elements by their ids, and what is asked of ids. All of it is there from the program's start, and is
// reached through UIService.
#pragma once

#include <span>
#include <string>

#include "framework/ui/ui_element_id.h"
#include "platform/core/event.h"
#include "platform/scene/transform.h"

namespace game {

class UIObject;

class UIElementsCollector {
 public:
  static void AddUIElement(Ref<UIObject> element);
  static void RemoveUIElement(Ref<UIObject> element);
  // The first with that id that is seen, or else one that is active, or the last that was added. Null without any.
  static Ref<UIObject> TryGetUIObject(UIElementId id);

  // Everything in the window, whether it is active or not.
  static void FindAndMapUIObjects(Ref<Transform> window);
  static void UnmapUIObjects(Ref<Transform> window);
};

// A request to hide or lock an id holds for every element that has it, now or later. One request undoes any number of
// opposite ones.
class UIHideController {
 public:
  static void HideUIElement(UIElementId id) { HideUIElements({&id, 1}); }
  static void ShowUIElement(UIElementId id) { ShowUIElements({&id, 1}); }
  static void HideUIElements(std::span<const UIElementId> ids);
  static void ShowUIElements(std::span<const UIElementId> ids);
  static void SetInteractUIElements(std::span<const UIElementId> ids, bool interact);
  static bool IsUIElementHidden(UIElementId id);
  static bool IsUIElementInteractable(UIElementId id);
  static std::string GetElementsInformation();  // for logs

 protected:
  friend class UIObject;
  static Event<>& HiddenStateChanges();
  static Event<>& InteractiveStateChanges();
};

}  // namespace game
