// Events of pointers on an object, for code that stands elsewhere.
#pragma once

#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/ui/pointer.h"

namespace game {

class PointerEvents final
    : public Component,
      public Implements<IPointerDownHandler, IPointerUpHandler, IPointerClickHandler, IPointerEnterHandler,
                        IPointerExitHandler, IDragHandler, IBeginDragHandler, IEndDragHandler> {
 public:
  Event<PointerEvent&> onBeginDrag;
  Event<PointerEvent&> onDrag;
  Event<PointerEvent&> onEndDrag;
  Event<PointerEvent&> onPointerClick;
  Event<PointerEvent&> onPointerDown;
  Event<PointerEvent&> onPointerUp;
  Event<PointerEvent&> onPointerEnter;
  Event<PointerEvent&> onPointerExit;

  void OnBeginDrag(PointerEvent& event) override { onBeginDrag.Raise(event); }
  void OnDrag(PointerEvent& event) override { onDrag.Raise(event); }
  void OnEndDrag(PointerEvent& event) override { onEndDrag.Raise(event); }
  void OnPointerClick(PointerEvent& event) override { onPointerClick.Raise(event); }
  void OnPointerDown(PointerEvent& event) override { onPointerDown.Raise(event); }
  void OnPointerUp(PointerEvent& event) override { onPointerUp.Raise(event); }
  void OnPointerEnter(PointerEvent& event) override { onPointerEnter.Raise(event); }
  void OnPointerExit(PointerEvent& event) override { onPointerExit.Raise(event); }
};

// Covers what lies behind an open panel, which a touch beside it closes.
class CloseMask final : public Component, public Implements<IPointerDownHandler, IPointerUpHandler, IDragHandler> {
 public:
  Event<> onClick;

  void OnPointerDown(PointerEvent& /*event*/) override {}
  void OnPointerUp(PointerEvent& /*event*/) override { onClick.Raise(); }
  void OnDrag(PointerEvent& /*event*/) override { onClick.Raise(); }
};

// A panel that goes with the first press beside it. Whoever opens it arms it and selects its object.
class DeselectableComponent final : public Component, public Implements<IDeselectHandler> {
 public:
  bool readyToDeselect = false;
  Ref<GameObject> activator;  // The control that opens the panel: a press on it doesn't count.

  void OnDeselect() override;
  void Visit(Fields& fields) override;
};

}  // namespace game
