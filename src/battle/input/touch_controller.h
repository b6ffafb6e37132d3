// Turns fingers into the input's taps and gestures.
#pragma once

#include <optional>
#include <vector>

#include "battle/contracts/input_events.h"

namespace game {
struct Finger;
}

namespace game::input {

class InputComponentsBlocker;

// Two fingers that change their distance at once are a zoom. If they keep it for a moment they draw a rectangle: by
// dragging when they are close together, between them when they are far apart. That holds for the rest of the touch.
class GestureDetector {
 public:
  explicit GestureDetector(battle::InputEventBus& dispatcher) : _dispatcher(dispatcher) {}

  void ProcessTwoFingerSet(Vector2 fingerPosition1, Vector2 fingerPosition2);
  void ProcessFingerUp() { _start.reset(); }  // the next one that comes beside the other may only tap
  void ProcessAllFingerUp();
  double Duration() const;  // in seconds since the second finger came; 0 without one

 private:
  struct Start {
    float distance;
    double time;
  };

  battle::Gesture Classify(float distance) const;

  battle::InputEventBus& _dispatcher;
  std::optional<Start> _start;
  battle::Gesture _currentGesture = battle::Gesture::None;
};

// A touch is no tap when it began or ended on the interface, when the interface has used it up, or when it was part of
// a gesture.
class TouchController final : public Object {
 public:
  TouchController(battle::InputEventBus& dispatcher, const InputComponentsBlocker& blocker);
  bool IsFieldBusy() const;

 private:
  void OnFingerDown(Finger& finger);
  void OnFingerUpdate(Finger& finger);
  void OnFingerUp(Finger& finger);

  battle::InputEventBus& _dispatcher;
  const InputComponentsBlocker& _blocker;
  GestureDetector _gestureDetector{_dispatcher};
  std::vector<Finger*> _fieldFingers;  // that haven't left yet
  std::optional<double> _lastLeft;     // when the last one of them did
  bool _lastActionIsGesture = false;
};

}  // namespace game::input
