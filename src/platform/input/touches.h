// The fingers on the screen, and which of them tap or swipe.
//
// Each finger is a pointer of the interface and reaches it at once. Everybody else hears of taps at once, too, and of
// all else at the beginning of the next frame. A finger that stays for longer is seen down in one frame and up in a
// later one.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "platform/core/event.h"
#include "platform/scene/math.h"
#include "platform/scene/ref.h"

namespace game {

class GameObject;

using FingerId = std::int64_t;

// Positions are in pixels, from the bottom left.
struct Finger : std::enable_shared_from_this<Finger> {
  Vector2 ScreenPosition;
  Vector2 StartScreenPosition;
  Vector2 ScreenDelta;  // since the last frame

  bool Down = false;  // it touched the screen in this frame
  bool Set = false;   // it is on the screen
  bool Up = false;    // it left in this frame, which is its last in the list

  bool HasStrayed = false;  // too far for a tap

  // A finger that leaves soon has tapped when it stayed in place, and swiped when it didn't.
  bool Tap = false;
  bool Swipe = false;
  int TapCount = 0;  // 2 for the second tap of a double tap

  std::vector<Ref<GameObject>> StartObjects;  // what it touched first of the interface, the uppermost first
  bool StartedOverGui = false;
  bool Expired = false;  // set by the handler that has used this touch, whose end then is no click

  bool IsOverGui() const;
  bool HasTouched(const GameObject& object) const;  // or what stands below it in the tree
};

class Touches {
 public:
  static const std::vector<std::shared_ptr<Finger>>& Fingers();  // in the order of their coming
  static std::shared_ptr<Finger> Newest();  // It may have left since the last frame; null without any.

  static Event<Finger&>& FingerDowns();
  static Event<Finger&>& FingerUpdates();  // for each finger in each frame
  static Event<Finger&>& FingerUps();

  // Whether an element of the interface that takes pointers lies at this point.
  static bool IsOverGui(Vector2 screenPoint);

  // While this is off, a finger that comes beside another one is ignored.
  static bool IsMultiTouch();
  static void SetMultiTouch(bool isMultiTouch);
  // For phones, and for trying their variant on a desktop: the left button is a finger. Pressed with Ctrl, it rests a
  // second finger where the pointer was when Ctrl went down.
  static bool IsMouseAFinger();
  static void SetMouseIsAFinger(bool isFinger);

  static float Dpi();
  static float Roll();  // by how many pixels a finger moves at most as it presses and lifts

  // Called by the window, and by tests. Moves and releases of unknown fingers are ignored.
  static void SetDpi(float dpi);
  // When the touches happened that follow, by any clock. With none a touch counts as the shortest that the frames
  // allow, so that slow frames lose no taps.
  static void SetTime(std::optional<std::chrono::milliseconds> time);
  static void Press(FingerId id, Vector2 position);
  static void Move(FingerId id, Vector2 position);
  static void Release(FingerId id);
  static void Cancel(FingerId id);  // The touch ends and presses nothing.
};

}  // namespace game
