// Pointer events, by which the mouse or a finger reaches the components of the interface.
//
// What happens goes to the uppermost object under the pointer or the nearest one above it in the tree that handles it:
// all its components that do hear of it, in their order.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/core/event.h"
#include "platform/scene/game_object.h"

namespace game {

enum class PointerButton : std::uint8_t { Primary, Secondary, Middle };

// Shared by all who hear of one thing: what one changes the next ones see.
struct PointerEvent {
  PointerButton Button = PointerButton::Primary;
  Vector2 Position;  // on the screen, in pixels
  Vector2 PressPosition;
  Vector2 Delta;           // since the last move
  Vector2 ScrollDelta;     // in steps of the wheel; up and right are positive
  Ref<GameObject> Target;  // the uppermost object under the pointer
  bool IsDragging = false;
};

struct IPointerEnterHandler : virtual Object {
  virtual void OnPointerEnter(PointerEvent& event) = 0;
};
struct IPointerExitHandler : virtual Object {
  virtual void OnPointerExit(PointerEvent& event) = 0;
};
struct IPointerDownHandler : virtual Object {
  virtual void OnPointerDown(PointerEvent& event) = 0;
};
struct IPointerUpHandler : virtual Object {
  virtual void OnPointerUp(PointerEvent& event) = 0;
};
// Hears a press and release on the same object, also when that has moved meanwhile. What a click has brought under the
// pointer doesn't hear a second one right after it, which was meant for what was there before.
struct IPointerClickHandler : virtual Object {
  virtual void OnPointerClick(PointerEvent& event) = 0;
};
// Marks a control that undoes what the one whose place it takes has done. Who clicks that twice, even slowly, doesn't
// mean this one.
struct IOppositeControl : virtual Object {};

// Hears a press where a drag may begin.
struct IPotentialDragHandler : virtual Object {
  virtual void OnPotentialDrag(PointerEvent& event) = 0;
};
struct IBeginDragHandler : virtual Object {
  virtual void OnBeginDrag(PointerEvent& event) = 0;
};
// Every component that can be dragged must have this one.
struct IDragHandler : virtual Object {
  virtual void OnDrag(PointerEvent& event) = 0;
};
struct IEndDragHandler : virtual Object {
  virtual void OnEndDrag(PointerEvent& event) = 0;
};

struct IScrollHandler : virtual Object {
  virtual void OnScroll(PointerEvent& event) = 0;
};

struct ISelectHandler : virtual Object {
  virtual void OnSelect() = 0;
};
struct IDeselectHandler : virtual Object {
  virtual void OnDeselect() = 0;
};

// The window's loop reports what the pointers do, and everyone may read their state.
class PointerInput {
 public:
  static void Move(Vector2 position);
  static void Press(PointerButton button = PointerButton::Primary);
  static void Release(PointerButton button = PointerButton::Primary);
  static void Scroll(Vector2 delta);
  static void Leave();  // the finger is lifted, or the mouse has left the window

  static Vector2 Position();
  static bool IsPressed(PointerButton button = PointerButton::Primary);
  // For rows that show something else from now on: whoever has pressed there didn't mean that, and no click follows.
  // Nor does the second half of a double click.
  static void ForgetPress(Ref<GameObject> object);
  // Whether a press would be the second half of a double click on something that has gone since. Keys and presses
  // elsewhere come between two clicks that are meant.
  static bool IsRestOfDoubleClick();
  static void EndDoubleClick();

  // The object that was pressed or chosen last, for keys and for looks; null when it was something else.
  static Ref<GameObject> Selected();
  static void Select(Ref<GameObject> object);

  // Whether the mouse is kept in the window while that has the focus.
  static bool IsConfined();
  static void SetConfined(bool isConfined);

  // After the interface has changed under a pointer that rests.
  static void Refresh();
};

// Turns what pointers do with its object into events, for others to subscribe to. Switched off, it lets them pass.
class EventTrigger final : public Component,
                           public Implements<IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler,
                                             IPointerUpHandler, IPointerClickHandler> {
 public:
  Event<PointerEvent&> Enters;
  Event<PointerEvent&> Exits;
  Event<PointerEvent&> Downs;
  Event<PointerEvent&> Ups;
  Event<PointerEvent&> Clicks;
  void Clear();

  void OnPointerEnter(PointerEvent& event) override { Enters.Raise(event); }
  void OnPointerExit(PointerEvent& event) override { Exits.Raise(event); }
  void OnPointerDown(PointerEvent& event) override { Downs.Raise(event); }
  void OnPointerUp(PointerEvent& event) override { Ups.Raise(event); }
  void OnPointerClick(PointerEvent& event) override { Clicks.Raise(event); }
};

}  // namespace game
