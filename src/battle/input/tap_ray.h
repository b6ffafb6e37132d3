// Turns a point of the screen into the events of a tap, for fingers and the mouse alike.
#pragma once

#include <optional>

#include "battle/input/raise.h"
#include "platform/scene/game_object.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"

namespace game::input {

// The uppermost thing under the point that can be tapped.
inline std::optional<RaycastHit> CastTapRay(Vector2 screenPoint) {
  constexpr auto kTappable =
      Layers::MaskOf(Layers::kInteractive) | Layers::MaskOf(Layers::kTerrain) | Layers::MaskOf(Layers::kUI);
  const auto camera = Camera::Main();
  return camera ? Raycasts::Nearest(camera->ScreenPointToRay(screenPoint), kTappable) : std::nullopt;
}

inline bool AbsorbsTap(const RaycastHit& hit) { return hit.object->Layer == Layers::kWater; }

template <class TapEvent>
void RaiseTap(battle::InputEventBus& bus, const RaycastHit& hit) {
  Raise<TapEvent>(bus, [&](TapEvent& event) {
    event.hitCollider = hit.collider;
    event.point = hit.point;
  });
}

inline void RaiseGesture(battle::InputEventBus& bus, battle::Gesture gesture, Vector2 finger1, Vector2 finger2) {
  Raise<battle::GestureProcessEvent>(bus, [&](auto& event) {
    event.gesture = gesture;
    event.fingerPosition1 = finger1;
    event.fingerPosition2 = finger2;
  });
}

inline void RaiseGestureEnd(battle::InputEventBus& bus, battle::Gesture gesture) {
  Raise<battle::GestureEndEvent>(bus, [&](auto& event) { event.gesture = gesture; });
}

}  // namespace game::input
