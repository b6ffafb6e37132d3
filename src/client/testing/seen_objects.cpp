/*
 * Finds the objects that a player could see in the interface and presses them with the pointer.
 * The searches by path, text and click handler start from SeenWindows and walk down from there,
 * leaving out a hidden object together with all below it. What they find may still be covered, so
 * PressAnyOf asks FreePointOf for a point where a click would arrive, and lets ScrollTo move the
 * lists when there is none. Nothing is kept between calls: a result holds for the moment at which
 * it was asked for.
 */
#include "client/testing/seen_objects.h"

#include <algorithm>
#include <map>

#include "platform/ui/canvas.h"
#include "platform/ui/label.h"
#include "platform/ui/picture.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/selectable.h"

namespace game {
namespace {

// Judges one object by itself. That a faded group or a disabled canvas also hides its children
// comes from ForEachSeen, which doesn't go below a hidden object.
bool IsHidden(const GameObject& object) {
  const auto canvas = object.GetComponent<Canvas>();
  const auto group = object.GetComponent<CanvasGroup>();
  return !object.IsActiveInHierarchy() || (canvas && !canvas->IsEnabled()) || (group && group->Alpha() == 0);
}

// Calls the function with the object and all below it that aren't hidden.
void ForEachSeen(const GameObject& object, const std::function<void(const GameObject&)>& function) {
  if (IsHidden(object)) return;
  function(object);
  for (const auto* const child : object.GetTransform()->ChildList()) ForEachSeen(*child->GetGameObject(), function);
}

std::vector<Ref<GameObject>> SeenThat(const std::function<bool(const GameObject&)>& isWanted) {
  std::vector<Ref<GameObject>> found;
  for (const auto& window : SeenWindows())
    ForEachSeen(*window, [&](const GameObject& object) {
      if (isWanted(object)) found.push_back(object.GetGameObject());
    });
  return found;
}

bool HasPath(const GameObject& object, std::string_view path) {
  const auto slash = path.rfind('/');
  if (slash == std::string_view::npos) return object.Name() == path;
  // The path is matched from its end upwards: for "Tokens/Buy" the object must be called Buy, and
  // some object above it, at whatever distance, Tokens.
  if (object.Name() != path.substr(slash + 1)) return false;
  for (auto above = object.GetTransform()->Parent(); above; above = above->Parent())
    if (HasPath(*above->GetGameObject(), path.substr(0, slash))) return true;
  return false;
}

Vector2 PointIn(const RectTransform& rect, Vector2 share) {
  const auto corners = rect.WorldCorners();
  return {corners[0].x + (corners[2].x - corners[0].x) * share.x,
          corners[0].y + (corners[2].y - corners[0].y) * share.y};
}

// Null when the control is switched off: then it takes no clicks.
Ref<Selectable> ControlOf(Ref<GameObject> object) {
  const auto control = object->GetComponentInParent<Selectable>();
  return control && control->IsEnabled() ? control : nullptr;
}

bool IsWithin(Ref<GameObject> inner, Ref<GameObject> outer) {
  return inner == outer || inner->GetTransform()->IsBelow(outer->GetTransform());
}

}  // namespace

std::vector<Ref<GameObject>> SeenWindows() {
  std::multimap<int, Ref<GameObject>> byOrder;
  for (const auto* const canvas : Canvas::All()) {
    if (!canvas->IsActiveAndEnabled() || !canvas->IsRoot()) continue;
    bool showsAnything = false;
    ForEachSeen(*canvas->GetGameObject(), [&](const GameObject& object) {
      const auto graphic = showsAnything ? nullptr : object.GetComponent<Graphic>();
      if (graphic && graphic->IsEnabled() && graphic->Alpha() > 0) showsAnything = true;
    });
    if (showsAnything) byOrder.emplace(canvas->SortingOrder(), canvas->GetGameObject());
  }
  std::vector<Ref<GameObject>> windows;
  // Inserting at the front turns the ascending order of the map round: canvases with the orders 0,
  // 5 and 10 come out as 10, 5, 0.
  for (const auto& [order, window] : byOrder) windows.insert(windows.begin(), window);
  return windows;
}

std::vector<Ref<GameObject>> SeenObjects(const std::string& path) {
  return SeenThat([&](const GameObject& object) { return HasPath(object, path); });
}

std::vector<Ref<GameObject>> SeenObjectsWithText(const std::string& text) {
  return SeenThat([&](const GameObject& object) {
    const auto label = object.GetComponent<Label>();
    return label && label->GetText() == text;
  });
}

std::vector<Ref<GameObject>> SeenControls() {
  return SeenThat([](const GameObject& object) { return object.GetComponent<IPointerClickHandler>() != nullptr; });
}

std::vector<std::string> SeenTexts(const GameObject& object) {
  std::vector<std::string> texts;
  ForEachSeen(object, [&](const GameObject& inner) {
    if (const auto label = inner.GetComponent<Label>(); label && label->IsEnabled()) texts.push_back(label->GetText());
  });
  return texts;
}

std::optional<Vector2> FreePointOf(Ref<GameObject> object) {
  const auto rect = object->GetComponent<RectTransform>();
  const auto control = ControlOf(object);
  if (!rect || (control && !control->CanInteract())) return std::nullopt;
  // The middle of a popup's background is covered by the popup itself.
  for (const Vector2 share : {Vector2{0.5f, 0.5f}, {0.05f, 0.5f}, {0.95f, 0.5f}, {0.5f, 0.1f}}) {
    const auto point = PointIn(*rect, share);
    const auto hit = UIPicture::ObjectsAt(point);
    if (hit.empty()) continue;
    const auto hitControl = ControlOf(hit.front());
    // A hit on the object or inside it counts, unless it lands on a control that is out of use. A
    // hit elsewhere counts only if it leads to the same control, as when a button's label was
    // asked for and its background is hit.
    if (IsWithin(hit.front(), object) ? !hitControl || hitControl->CanInteract() : control && hitControl == control)
      return point;
  }
  return std::nullopt;
}

void ScrollTo(Ref<GameObject> object) {
  const auto rect = object->GetComponent<RectTransform>();
  for (auto above = rect ? rect->Parent() : nullptr; above; above = above->Parent()) {
    const auto list = above->GetComponent<ScrollView>();
    if (!list || !list->IsEnabled() || !list->Content() || !rect->IsBelow(list->Content())) continue;
    // Measured anew for each list on the way up, because moving an inner one moves the object too.
    // If the object's middle is at y 100 and the viewport's at 300, the content goes up by 200.
    const auto way = PointIn(*list->Viewport(), {0.5f, 0.5f}) - PointIn(*rect, {0.5f, 0.5f});
    const auto position = list->Content()->Position();
    list->Content()->SetPosition(
        {position.x + (list->IsHorizontal() ? way.x : 0), position.y + (list->IsVertical() ? way.y : 0), position.z});
  }
}

void PressAt(Vector2 point, PointerButton button) {
  Mouse::Move(point);
  Mouse::Press(button);
  Mouse::Release(button);
}

bool PressAnyOf(const std::vector<Ref<GameObject>>& objects) {
  for (const auto& object : objects) {
    auto point = FreePointOf(object);
    // Scrolls only when no point is free, so that what is in reach already stays where it is.
    if (!point) {
      ScrollTo(object);
      point = FreePointOf(object);
    }
    if (!point) continue;
    PressAt(*point);
    return true;
  }
  return false;
}

bool PressFirst(std::initializer_list<const char*> names) {
  // any_of stops at the first name that could be pressed, so the names stand in order of
  // preference.
  return std::ranges::any_of(names, [](const char* name) { return PressAnyOf(SeenObjects(name)); });
}

}  // namespace game
