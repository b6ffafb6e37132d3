/*
 * Compares the nearest window above the event's target with the component's own; without a target
 * or a window there, the answer is false.
 */
#include "ui/windows/window_above.h"

#include "platform/ui/pointer.h"
#include "ui/windows/ui_window.h"

namespace game {

bool IsOverOtherWindow(const PointerEvent& event, const Component& component) {
  const auto window = event.Target ? event.Target->GetComponentInParent<UIWindow>() : nullptr;
  return window && window != component.GetComponentInParent<UIWindow>();
}

}  // namespace game
