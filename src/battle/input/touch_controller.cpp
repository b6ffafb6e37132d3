#include "battle/input/touch_controller.h"

#include <algorithm>

#include "battle/camera/home_camera_controller.h"
#include "battle/camera/plane_targeting_util.h"
#include "battle/contracts/current_action.h"
#include "battle/contracts/field_fingers.h"
#include "battle/input/input_components_blocker.h"
#include "battle/input/tap_ray.h"
#include "platform/input/touches.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/screen.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::input {
namespace {

using battle::Gesture;

constexpr float kMinTimeToProcessSelection = 0.12f;  // seconds
constexpr float kLongestTapInGesture = 0.2f;         // seconds
// Both are parts of the screen's diagonal.
constexpr float kMinDistanceBetweenFingers = 0.1f;
constexpr float kMinDiffDistanceBetweenFingersInTime = 0.001f;

// The mark of a target that is being chosen stands in the middle of the view, unless another finger draws an arrow from
// there: then the view rests.
void MoveMarkTo(Vector2 screenPoint) {
  const auto view = camera::HomeCameraController::Instance();
  const auto place = view && view->IsInputActive()
                         ? camera::PlaneTargetingUtil::RaycastPlane(screenPoint, *view->GetCamera())
                         : std::nullopt;
  if (place) view->LookAt(*place, false, false);
}

}  // namespace

void GestureDetector::ProcessTwoFingerSet(Vector2 fingerPosition1, Vector2 fingerPosition2) {
  const float distance = Distance(fingerPosition1, fingerPosition2);
  if (!_start) _start = {distance, GameTime::Now()};
  if (_currentGesture == Gesture::None) _currentGesture = Classify(distance);
  if (_currentGesture != Gesture::None) RaiseGesture(_dispatcher, _currentGesture, fingerPosition1, fingerPosition2);
}

double GestureDetector::Duration() const { return _start ? GameTime::Now() - _start->time : 0; }

void GestureDetector::ProcessAllFingerUp() {
  _start.reset();
  if (_currentGesture != Gesture::None) RaiseGestureEnd(_dispatcher, std::exchange(_currentGesture, Gesture::None));
}

Gesture GestureDetector::Classify(float distance) const {
  const float diagonal = Length(Screen::Size());
  // The fingers moved at some time since the last frame. Where frames are slow, a quick pinch counts all the same.
  const auto earliestMove = GameTime::Now() - GameTime::Delta();
  if (earliestMove - _start->time > kMinTimeToProcessSelection)
    return distance >= kMinDistanceBetweenFingers * diagonal ? Gesture::TwoFingerPinchSelection
                                                             : Gesture::TwoFingerDragSelection;
  const bool hasChanged = std::abs(distance - _start->distance) >= kMinDiffDistanceBetweenFingersInTime * diagonal;
  return hasChanged ? Gesture::Zoom : Gesture::None;
}

TouchController::TouchController(battle::InputEventBus& dispatcher, const InputComponentsBlocker& blocker)
    : _dispatcher(dispatcher), _blocker(blocker) {
  Touches::FingerDowns().Subscribe(this, &TouchController::OnFingerDown);
  Touches::FingerUpdates().Subscribe(this, &TouchController::OnFingerUpdate);
  Touches::FingerUps().Subscribe(this, &TouchController::OnFingerUp);
}

// Busy thumbs tap several times a second.
bool TouchController::IsFieldBusy() const {
  constexpr float kLongestPause = 0.3f;  // seconds
  return !_fieldFingers.empty() || (_lastLeft && GameTime::Now() - *_lastLeft < kLongestPause);
}

void TouchController::OnFingerDown(Finger& finger) {
  if (battle::IsFieldFinger(finger)) _fieldFingers.push_back(&finger);
}

void TouchController::OnFingerUpdate(Finger& finger) {
  if (_blocker.allowMisclicksClosingPredicate.Invoke() && !finger.StartedOverGui) {
    UIService::RaiseNew<MissClicked>([&](MissClicked& event) {
      event.position = finger.ScreenPosition;
      event.consumeInput = [touch = finger.shared_from_this()] { touch->Expired = true; };
    });
  }
  if (_fieldFingers.size() == 2) {
    _lastActionIsGesture = true;
    _gestureDetector.ProcessTwoFingerSet(_fieldFingers[0]->ScreenPosition, _fieldFingers[1]->ScreenPosition);
  }
  // The plate on which it began goes with the view, and would take its end for a tap.
  const bool isLong = _gestureDetector.Duration() > kLongestTapInGesture;
  for (auto* const one : _fieldFingers) one->Expired |= one->HasStrayed || isLong;
}

// Only the last one that leaves is judged.
void TouchController::OnFingerUp(Finger& finger) {
  if (std::erase(_fieldFingers, &finger) == 0) return;
  _lastLeft = GameTime::Now();
  if (!_fieldFingers.empty()) return _gestureDetector.ProcessFingerUp();
  _gestureDetector.ProcessAllFingerUp();
  if (std::exchange(_lastActionIsGesture, false)) return;
  if (!finger.Tap || finger.Expired || finger.StartedOverGui || finger.IsOverGui()) return;
  if (battle::CurrentActions::TakeClicks()) return MoveMarkTo(finger.ScreenPosition);

  const auto hit = CastTapRay(finger.ScreenPosition);
  if (!hit || AbsorbsTap(*hit)) return;
  if (finger.TapCount == 1) RaiseTap<battle::SingleTapEvent>(_dispatcher, *hit);
  if (finger.TapCount == 2) RaiseTap<battle::DoubleTapEvent>(_dispatcher, *hit);
}

}  // namespace game::input
