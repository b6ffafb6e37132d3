#pragma once

namespace game {

class Component;
struct PointerEvent;

// Whether the pointer is over another window than the component's, such as one that has opened during a drag.
bool IsOverOtherWindow(const PointerEvent& event, const Component& component);

}  // namespace game
