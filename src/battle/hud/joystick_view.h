#pragma once

#include "platform/scene/component.h"
#include "platform/ui/pointer.h"

namespace game {
class RectTransform;
}

namespace game::hud {

// A stick on the screen. Letting it go near its middle means "never mind".
class JoystickView final : public Component, public Implements<IPointerDownHandler, IPointerUpHandler, IDragHandler> {
 public:
  Event<> OnDown;
  Event<Vector2> OnMoved;
  Event<> OnUp;

  // In units of the full throw, so never longer than 1. It keeps its value from the release to the next press.
  Vector2 InputDirection() const { return _inputDirection; }
  bool IsStickInCancellationZone() const { return Length(_inputDirection) <= _cancellationRadius; }
  void SetAvailability(bool value);
  void ResetPosition();

  void OnPointerDown(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<RectTransform> _outerCircle;
  Ref<RectTransform> _innerCircle;
  Ref<RectTransform> _cancellationZone;
  Ref<GameObject> _innerAvailable;
  Ref<GameObject> _innerUnavailable;
  float _offsetFactorWithBgSize = 0.5f;  // the full throw, as a part of the outer circle's size
  float _cancellationRadius = 0.3f;

  Vector2 _inputDirection;
};

}  // namespace game::hud
