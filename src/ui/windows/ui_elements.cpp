/*
 * Keeps the elements by id, and beside them the ids that are hidden or locked. A request is stored
 * by id and not on an element, so it can come before there is an element to obey it. When a
 * request really changes a list, the event for the elements themselves is raised first and the one
 * on the interface's bus second; a repeated request raises neither.
 */
#include "ui/windows/ui_elements.h"

#include <algorithm>
#include <map>
#include <vector>

#include "platform/ui/canvas.h"
#include "ui/windows/seen_element.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

std::map<UIElementId, std::vector<Ref<UIObject>>> s_objects;
std::vector<UIElementId> s_hidden;  // both in the order of their coming
std::vector<UIElementId> s_locked;

bool Has(const std::vector<UIElementId>& all, UIElementId id) { return std::ranges::find(all, id) != all.end(); }

// Says whether anything is different now.
bool Mark(std::vector<UIElementId>& all, std::span<const UIElementId> ids, bool isIn) {
  // Comparing sizes is enough, because one call either only adds or only removes. With A hidden,
  // hiding A and B takes the size from 1 to 2; hiding A again leaves it at 1.
  const auto before = all.size();
  for (const auto id : ids) {
    if (!isIn)
      std::erase(all, id);
    else if (!Has(all, id))
      all.push_back(id);
  }
  return all.size() != before;
}

template <class T>
void Tell(const Event<>& objects) {
  objects.Raise();
  UIService::RaiseNew<T>();
}

}  // namespace

void UIElementsCollector::AddUIElement(Ref<UIObject> element) {
  if (element->Id() == UIElementId::None) return;
  auto& objects = s_objects[element->Id()];
  // An element may be registered by its own Init and again with its whole window. The second time
  // must not list it twice or raise the event again.
  if (std::ranges::find(objects, element) != objects.end()) return;
  objects.push_back(element);
  UIService::RaiseNew<UIElementAdded>([&](UIElementAdded& event) { event.id = element->Id(); });
}

void UIElementsCollector::RemoveUIElement(Ref<UIObject> element) {
  // The element is looked up under the id it has now, so it must be removed before its id changes.
  const auto found = s_objects.find(element->Id());
  if (found == s_objects.end()) return;
  std::erase(found->second, element);
  if (found->second.empty()) s_objects.erase(found);
}

bool IsSeen(const UIObject& element) {
  if (!element.GetGameObject()->IsActiveInHierarchy()) return false;
  for (auto place = element.GetTransform(); place; place = place->Parent())
    if (const auto group = place->GetComponent<CanvasGroup>(); group && group->Alpha() <= 0) return false;
  return true;
}

Ref<UIObject> UIElementsCollector::TryGetUIObject(UIElementId id) {
  Ref<UIObject> active, last;
  const auto found = s_objects.find(id);
  if (found == s_objects.end()) return last;
  for (const auto& object : found->second) {
    if (!object) continue;
    if (IsSeen(*object)) return object;
    // This is overwritten in each round, while active keeps the first match. Of an inactive, an
    // active but transparent and another inactive object, the second is returned.
    last = object;
    if (!active && object->GetGameObject()->IsActiveInHierarchy()) active = object;
  }
  return active ? active : last;
}

void UIElementsCollector::FindAndMapUIObjects(Ref<Transform> window) {
  for (const auto& object : window->GetComponentsInChildren<UIObject>(true)) AddUIElement(object);
}

void UIElementsCollector::UnmapUIObjects(Ref<Transform> window) {
  for (const auto& object : window->GetComponentsInChildren<UIObject>(true)) RemoveUIElement(object);
}

void UIHideController::HideUIElements(std::span<const UIElementId> ids) {
  if (Mark(s_hidden, ids, true)) Tell<UIElementHiddenStateChanged>(HiddenStateChanges());
}

void UIHideController::ShowUIElements(std::span<const UIElementId> ids) {
  if (Mark(s_hidden, ids, false)) Tell<UIElementHiddenStateChanged>(HiddenStateChanges());
}

void UIHideController::SetInteractUIElements(std::span<const UIElementId> ids, bool interact) {
  // The list holds what is locked, so allowing interaction takes ids out of it.
  if (Mark(s_locked, ids, !interact)) Tell<UIElementInteractiveStateChanged>(InteractiveStateChanges());
}

bool UIHideController::IsUIElementHidden(UIElementId id) { return Has(s_hidden, id); }
bool UIHideController::IsUIElementInteractable(UIElementId id) { return !Has(s_locked, id); }

std::string UIHideController::GetElementsInformation() {
  std::string text = "\nHiddenElements:\n";
  for (const auto id : s_hidden) text += ToString(id) + "\n";
  text += "\nNotInteractableElements:\n";
  for (const auto id : s_locked) text += ToString(id) + "\n";
  return text;
}

Event<>& UIHideController::HiddenStateChanges() {
  static Event<> event;
  return event;
}

Event<>& UIHideController::InteractiveStateChanges() {
  static Event<> event;
  return event;
}

}  // namespace game
