/*
 * Measures rectangles through their world corners and passes layout work on to `Layout`. The
 * recursive operations share one list of active layouts, children first, and differ in what they
 * do with it: mark all, rebuild all at once, or mark one a frame in a task that ends with the
 * component.
 */
#include "framework/ui/rect_transform_extensions.h"

#include <algorithm>
#include <vector>

#include "platform/tasks/frame_loop.h"
#include "platform/tasks/task.h"
#include "platform/ui/canvas.h"
#include "platform/ui/screen.h"

namespace game {
namespace {

// Reads the width along the bottom edge and the height along the left one, so it fits rectangles
// that aren't rotated. `GetSize` compares all corners instead.
Rect WorldRect(const RectTransform& rect) {
  const auto corners = rect.WorldCorners();
  return {corners[0].x, corners[0].y, corners[3].x - corners[0].x, corners[1].y - corners[0].y};
}

std::vector<Ref<LayoutController>> ChildrenFirst(Ref<Component> component) {
  auto controllers = component->GetComponentsInChildren<LayoutController>();
  std::erase_if(controllers, [](const auto& one) { return !one->IsActiveAndEnabled(); });
  // The lookup lists parents before their children; a parent's layout needs its children's sizes,
  // so the order is turned round.
  std::ranges::reverse(controllers);
  return controllers;
}

Task<> MarkOneAFrame(std::vector<Ref<LayoutController>> controllers, CancellationToken token) {
  for (const auto& controller : controllers) {
    // The list lives on over many frames, and a controller may be destroyed before its turn comes.
    // Its frame passes all the same.
    if (controller) MarkLayoutForRebuild(controller);
    co_await NextFrame(token);
  }
}

}  // namespace

Ref<RectTransform> GetRectTransform(Ref<Component> element) { return element->GetTransform()->As<RectTransform>(); }

Vector2 GetSize(Ref<RectTransform> rect) {
  const auto corners = rect->WorldCorners();
  const auto [left, right] = std::ranges::minmax(corners, {}, &Vector3::x);
  const auto [low, high] = std::ranges::minmax(corners, {}, &Vector3::y);
  return {right.x - left.x, high.y - low.y};
}

void SetWidth(Ref<RectTransform> source, float width) { source->SetSize(Axis::Horizontal, width); }

Rect GetScreenRect(Ref<RectTransform> rect) {
  const auto own = WorldRect(*rect);
  const auto canvas = WorldRect(*rect->GetComponentInParent<Canvas>()->GetRect());
  const auto screen = Screen::Size();
  // On a screen 960 wide, a canvas 1,920 wide gives 0.5, so a rectangle 100 from the canvas's left
  // edge starts at pixel 50.
  const Vector2 scale{screen.x / canvas.width, screen.y / canvas.height};
  return {(own.x - canvas.x) * scale.x, (own.y - canvas.y) * scale.y, own.width * scale.x, own.height * scale.y};
}

void MarkLayoutForRebuild(Ref<RectTransform> rect) { Layout::Mark(*rect); }
void MarkLayoutForRebuild(Ref<UIBehaviour> element) { Layout::Mark(*element->GetRect()); }
void ForceRebuildLayoutImmediate(Ref<RectTransform> rect) { Layout::RebuildNow(*rect); }
void ForceRebuildLayoutImmediate(Ref<UIBehaviour> element) { Layout::RebuildNow(*element->GetRect()); }

void MarkLayoutForRebuildRecursively(Ref<Component> component) {
  for (const auto& controller : ChildrenFirst(component)) MarkLayoutForRebuild(controller);
}

void ForceRebuildLayoutImmediateRecursively(Ref<Component> component) {
  for (const auto& controller : ChildrenFirst(component)) ForceRebuildLayoutImmediate(controller);
}

void MarkLayoutForRebuildRecursivelyWithCoroutine(Ref<Component> component) {
  // The list is gathered now; layouts added during the following frames aren't marked.
  MarkOneAFrame(ChildrenFirst(component), component->DestroyToken()).Forget();
}

}  // namespace game
