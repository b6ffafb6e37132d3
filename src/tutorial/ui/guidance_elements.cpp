/*
 * Keeps the pointing elements of a tutorial in place on the screen. A call to Set, Show or
 * SetTarget stores the target and switches the element on; the frame methods then measure that
 * target anew and move, turn or hide the element. An element that has to wait for its target is
 * moved far out of sight or has its parts hidden, because once switched off it would get no more
 * frames in which to notice the return. Offsets are multiplied by a lossy scale, which turns units
 * of the overlay or of the control into screen units. Finger and navigation arrow share the
 * gesture choice, the edge arrow and the test for windows above them.
 */
#include "tutorial/ui/guidance_elements.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "battle/camera/camera_extensions.h"
#include "battle/camera/home_camera_controller.h"
#include "battle/input/input_helper.h"
#include "battle/input/standalone_input_controller.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/picture.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "services/guidance/game_triggers.h"
#include "services/guidance/tutorial_controller.h"
#include "ui/windows/ui_service.h"

namespace game::tutorial {
namespace {

bool IsMouse(FingerType fingerType) {
  return fingerType == FingerType::LeftMouse || fingerType == FingerType::RightMouse;
}

// What the player has to do with his present controls. On a phone a mouse button is a tap, and some players have chosen
// to give their orders by two.
FingerType GestureFor(FingerType fingerType) {
  // Touch gestures and arrows pass unchanged, as does everything while the standalone controls are
  // on. Otherwise LeftMouse becomes Single, and RightMouse becomes Double if the tap mode is
  // DoubleTapOnly, else Single.
  if (!IsMouse(fingerType) || input::StandaloneInputController::IsEnabled()) return fingerType;
  const bool isOrder = fingerType == FingerType::RightMouse;
  return isOrder && input::InputHelper::HasTapMode(TapModeType::DoubleTapOnly) ? FingerType::Double
                                                                               : FingerType::Single;
}

// Where an arrow stands that leads to something out of sight, and how far it is turned.
struct Lead {
  static constexpr float kBorderSize = 0.3f;  // of the screen, on each side
  Vector2 place;
  float angle = 0;

  explicit Lead(Vector2 target) {
    const auto size = Screen::Size();
    const auto border = size * kBorderSize;
    // With a screen of 1000 by 500 the borders are 300 and 150, so a target at (2000, 250) puts
    // the arrow at (700, 250).
    place = {std::clamp(target.x, border.x, size.x - border.x), std::clamp(target.y, border.y, size.y - border.y)};
    const auto way = target - size * 0.5f;
    // Measured from the middle of the screen. The 90 degrees are taken off because the picture
    // points up when it is not turned: a target straight above gives 90 - 90 = 0, one straight to
    // the right 0 - 90 = -90.
    angle = std::atan2(way.y, way.x) * 180 / std::numbers::pi_v<float> - 90;
  }
};

// A point exactly on the border counts as outside. With an empty border the whole screen is the
// inside.
bool IsInside(Vector2 point, Vector2 border) {
  const auto size = Screen::Size();
  return point.x > border.x && point.x < size.x - border.x && point.y > border.y && point.y < size.y - border.y;
}

// Whether a window of a higher order lies at that point of the screen. The overlay itself doesn't count.
bool IsBelowWindow(Vector2 point, int order, Ref<Transform> overlay) {
  for (const auto& hit : UIPicture::ObjectsAt(point)) {
    if (hit->GetTransform()->IsBelow(overlay)) continue;
    // The first hit outside the overlay that has a root canvas decides; later hits are not looked
    // at. An equal order doesn't hide the element.
    if (const auto canvas = Canvas::RootOf(hit->GetTransform())) return canvas->SortingOrder() > order;
  }
  return false;
}

// Whether a window lies on the control, or something larger in its own one. Neighbours that overlap don't count, nor
// does the overlay itself.
bool IsCovered(const UIObject& control, Ref<Transform> overlay) {
  const auto rect = control.GetComponent<RectTransform>();
  const auto middle = CentreOf(control);
  const auto hits = UIPicture::ObjectsAt({middle.x, middle.y});
  // Without a rectangle there is nothing to compare, and without a hit nothing lies there, so both
  // count as uncovered.
  if (!rect || hits.empty()) return false;
  const auto hit = hits.front()->GetTransform();
  const auto parent = control.GetTransform()->Parent();
  // Three kinds of hit are harmless: a part of the overlay, anything under the control's own
  // parent, which takes in the control and its neighbours, and an ancestor on which the control
  // itself stands.
  if (hit->IsBelow(overlay) || (parent && hit->IsBelow(parent)) || control.GetTransform()->IsBelow(hit)) return false;
  const auto window = Canvas::RootOf(control.GetTransform());
  // In another window the sorting orders decide, and a tie counts as covered.
  if (const auto other = Canvas::RootOf(hit); window && other != window)
    return other->SortingOrder() >= window->SortingOrder();  // below a control that takes no pointers lies a lower one
  const auto own = ScreenRectOf(*rect);
  const auto above = hits.front()->GetComponent<RectTransform>();
  // Within one window the size decides: over a control 100 wide, a hit has to be wider than 150 to
  // count as a cover.
  return above && ScreenRectOf(*above).width > own.width * 1.5f;
}

}  // namespace

// Corners 0 and 2 lie diagonally opposite, so half their sum is the middle wherever the pivot is.
// The position of the transform would be the pivot, and serves just for elements without a
// rectangle.
Vector3 CentreOf(const UIObject& element) {
  const auto rect = element.GetComponent<RectTransform>();
  if (!rect) return element.GetTransform()->Position();
  const auto corners = rect->WorldCorners();
  return (corners[0] + corners[2]) * 0.5f;
}

// Takes corner 0 as the origin and corner 2 as the far end, so width and height are right for
// controls that are not rotated.
Rect ScreenRectOf(const RectTransform& rect) {
  const auto corners = rect.WorldCorners();
  return {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
}

// Animation

void TutorialElementAnimation::Play(State state, AnimationId trigger) {
  // Stored before the trigger is set, because End compares against it to tell whether the clip
  // that ended is still the one wanted.
  _state = state;
  _animator->SetTrigger(trigger);
}

// A trigger that no transition has used up yet would start its clip later, so all three are taken
// back. With the state at None, the end of a clip that still runs raises no event.
void TutorialElementAnimation::Reset() {
  for (const char* const trigger : {"Show", "Hide", "Update"}) _animator->ResetTrigger(trigger);
  _state = State::None;
}

void TutorialElementAnimation::End(State state, const Event<>& event) {
  if (_state != state) return;  // another clip has taken over
  // Cleared before the event, so that a listener can start the next clip at once without having
  // its state overwritten here.
  _state = State::None;
  event.Raise();
}

void TutorialElementAnimation::VisitAnimation(AnimationEvents& events) {
  events("ShowingEnd", [this] { End(State::Showing, ShowEnd); }, {"Show"});
  events("HidingEnd", [this] { End(State::Hiding, HideEnd); }, {"Hide"});
  events("UpdatingEnd", [this] { End(State::Update, UpdateEnd); }, {"Update"});
}

// Finger

const char* TutorialFingerBase::GetTriggerName(FingerType fingerType) {
  switch (fingerType) {
    case FingerType::Single: return "Single";
    case FingerType::Double: return "Double";
    case FingerType::Long: return "Long";
    case FingerType::LeftMouse: return "LeftMouseButton";
    case FingerType::MiddleMouse: return "MiddleMouseButton";
    case FingerType::RightMouse: return "RightMouseButton";
    default: return "Pointing";
  }
}

void TutorialFingerBase::Set(FingerType fingerType, int angle) {
  Enable();
  // The gesture is kept as it was asked for, not as it is shown, so that OnFrame can translate it
  // again when the controls change.
  _wanted = fingerType;
  ShowGesture(GestureFor(fingerType));
  GetTransform()->SetLocalAngles({0, 0, static_cast<float>(angle)});
}

// The player may change his controls while it points.
void TutorialFingerBase::OnFrame() {
  if (const auto gesture = GestureFor(_wanted); gesture != _gesture) ShowGesture(gesture);
}

void TutorialFingerBase::ShowGesture(FingerType gesture) {
  _gesture = gesture;
  const bool isArrow = gesture == FingerType::Arrow;
  // Without the mouse picture, the hand stays visible for mouse gestures too, though the animator
  // still gets the mouse trigger.
  const bool isMouse = _circles && IsMouse(gesture);
  _finger->SetActive(!isArrow && !isMouse);
  _arrow->SetActive(isArrow);
  SetVisible(_circles, isMouse);
  _animator->SetTrigger(GetTriggerName(gesture));
}

void TutorialFingerBase::SetAlphaSmoothly(float alpha, float speed) {
  // A running fade would go on writing its own alpha, so it ends first. The new one takes 1 /
  // speed seconds, for instance 0.1 for a speed of 10, which is why speed must not be 0. An
  // inactive element gets its alpha at once.
  _fade.Kill();
  if (GetGameObject()->IsActiveInHierarchy())
    _fade = game::FadeTo(_canvasGroup, alpha, 1 / speed).SetEase(Ease::Linear);
  else
    _canvasGroup->SetAlpha(alpha);
}

void TutorialFingerBase::Visit(Fields& fields) {
  fields("_finger", _finger);
  fields("_arrow", _arrow);
  fields("_circles", _circles, "");
  fields("_animator", _animator, ".");
  fields("_canvasGroup", _canvasGroup, ".");
}

void TutorialFingerElement::Set(FingerType fingerType, int angle, Vector2 offset, Ref<UIObject> uiObject) {
  // A repeated request changes nothing, so the gesture and the fade don't begin again. A control
  // that has died meanwhile fails the first test, and the finger is set up anew.
  if (_uiObject && _uiObject == uiObject && _fingerType == fingerType && _angle == angle && _offset == offset) return;
  Disable();
  _uiObject = uiObject;
  _fingerType = fingerType;
  _angle = angle;
  _offset = offset;
  // These are the defaults for a finger that belongs to its control. SetAsTold replaces bond and
  // order after this method has returned.
  _bond = Bond::IsPart;
  _highestOrder = -1;
  _isLeading = false;
  uiObject->MarkAsFingerParentedToThis(true);
  SetAlphaSmoothly(0, 1);  // at once, as it is off
  TutorialFingerBase::Set(fingerType, angle);
  SetAlphaSmoothly(1, 1);
  // Placed now, so that it doesn't show for a frame where it last stood.
  OnLateFrame();
}

void TutorialFingerElement::Set(Ref<TutorialUIData> data, Ref<UIObject> uiObject) {
  // The data is stored after this call, because the Disable inside it clears _data.
  Set(data->fingerType, data->angle, data->fingerOffset, uiObject);
  _data = data;
}

void TutorialFingerElement::SetAsTold(Ref<TutorialUIData> data, Ref<UIObject> uiObject) {
  Set(data, uiObject);
  // fingerParentedTo wins over follow. With neither, the finger stays where the control's middle
  // was at this moment, which _firstCentre keeps.
  _bond = data->fingerParentedTo ? Bond::IsPart : data->follow ? Bond::Follows : Bond::None;
  _firstCentre = CentreOf(*uiObject);
  _highestOrder = data->overrideFingerOrderSorting;
  // The other Set has marked the control as a parent already; the mark is corrected here for the
  // looser bonds.
  uiObject->MarkAsFingerParentedToThis(_bond == Bond::IsPart);
  // The placing done within Set still used the default bond and order, so it is repeated with
  // those from the data.
  OnLateFrame();
}

void TutorialFingerElement::OnLateFrame() {
  const Vector3 outOfSight{0, 10000, 0};  // not off: it has to notice when the control is back
  if (_bond == Bond::Follows) {           // also to a control that was made anew
    if (const auto present = UIService::TryGetUIObject(_data->fingerElement)) _uiObject = present;
    if (!_uiObject) return GetTransform()->SetPosition(outOfSight);
  }
  // A finger that doesn't follow ends with its control. One that follows has left above and waits
  // for a successor.
  if (!_uiObject) return Disable();
  if (_data) _offset = _data->fingerOffset;
  const auto overlay = GetTransform()->Parent();
  const auto centre = _bond == Bond::None ? _firstCentre : CentreOf(*_uiObject);
  // An order of -1 means that none was given, so the window of the control itself is the measure.
  // Otherwise whatever lies above the given order hides the finger.
  const bool isCovered = _highestOrder == -1 ? IsCovered(*_uiObject, overlay)
                                             : IsBelowWindow({centre.x, centre.y}, _highestOrder, overlay);
  if (!_uiObject->GetGameObject()->IsActiveInHierarchy() || isCovered) return GetTransform()->SetPosition(outOfSight);
  // Controls that follow the map leave the screen with it.
  const bool isLeading = !IsInside({centre.x, centre.y}, {});
  // The gesture is set just when the finger changes between pointing and leading, since setting it
  // each frame would restart the animation. On the way back this also restores the finger's own
  // angle.
  if (std::exchange(_isLeading, isLeading) != isLeading)
    TutorialFingerBase::Set(isLeading ? FingerType::Arrow : _fingerType, _angle);
  const auto unit = overlay->LossyScale().x;
  if (isLeading) {
    const Lead lead({centre.x, centre.y});
    GetTransform()->SetLocalScale({1, 1, 1});
    GetTransform()->SetLocalAngles({0, 0, lead.angle});
    GetTransform()->SetPosition({lead.place.x, lead.place.y, 0});
  } else {
    // As a part, the finger takes the size of its control. With a control scale of 3 under an
    // overlay scale of 2, the local scale is 1.5, which comes to 3 again on the screen, and an
    // offset of 10 becomes 30.
    const auto ownUnit = _bond == Bond::IsPart ? _uiObject->GetTransform()->LossyScale().x : unit;
    GetTransform()->SetLocalScale(Vector3{1, 1, 1} * (ownUnit / unit));
    GetTransform()->SetPosition(centre + Vector3{_offset.x, _offset.y, 0} * ownUnit);
  }
}

// The mark has to leave the control before the reference is dropped. Set calls this first, so a
// former control is released there too.
void TutorialFingerElement::Disable() {
  if (_uiObject) _uiObject->MarkAsFingerParentedToThis(false);
  _uiObject = {};
  _data = {};
  TutorialFingerBase::Disable();
}

// Navigation arrow

// Guidance that is renewed doesn't begin its gesture anew.
void TutorialNavigationArrowElement::Show(Finder target, FingerType fingerType, Vector3 offset, int highestOrder) {
  // Finders can't be compared, so the places they find now are: two that find the same place, or
  // both none, count as the same target. The new finder is taken over in either case.
  const bool isShown = _target && _fingerType == fingerType && _offset == offset && _target() == target();
  _target = std::move(target);
  if (isShown) return;
  _fingerType = fingerType;
  _offset = offset;
  _highestOrder = highestOrder;
  // Makes OnFrame set the gesture when the place is first seen in view.
  _alreadyOnScreen = false;
  const auto tutorials = TutorialController::Instance();
  _isSoftTutor =
      tutorials && tutorials->CurrentTutorial && tutorials->CurrentTutorial->id == simulation::TutorialId::FTUE2;
  Enable();
  // Both parts stay hidden until OnFrame knows which of them is due. As the inner finger is off,
  // its alpha becomes 1 at once, which also undoes an earlier FadeTo.
  _arrow->SetAlpha(0);
  _innerFinger->GetGameObject()->SetActive(false);
  _innerFinger->SetAlphaSmoothly(1, 10);
}

void TutorialNavigationArrowElement::Hide() {
  // Without a finder, the next Show doesn't take the target as shown already and begins anew.
  _target = nullptr;
  Disable();
}

// The element itself stays on, so that OnFrame goes on looking for the target. The finger begins
// its gesture again when it returns.
void TutorialNavigationArrowElement::HideParts() {
  _arrow->SetAlpha(0);
  _innerFinger->GetGameObject()->SetActive(false);
  _alreadyOnScreen = false;
}

void TutorialNavigationArrowElement::OnFrame() {
  const auto camera = camera::HomeCameraController::Instance() ? camera::CameraExtensions::GetCamera() : nullptr;
  const auto target = camera && _target ? _target() : std::nullopt;
  if (!target) return HideParts();

  const auto size = Screen::Size();
  auto point = camera->WorldToScreenPoint(*target);
  // The height of minus one screen lies outside in any case, so the arrow shows and stands at the
  // lower border. On 1000 by 500, an x of 200 becomes 800, and Lead puts the arrow at (700, 150).
  if (point.z < 0) point = {size.x - point.x, -size.y, 0};  // behind the camera everything is mirrored
  const Vector2 place{point.x, point.y};
  // Outside the soft tutorial the place has to come into the middle of the screen, on a width of
  // 1000 between 300 and 700, before the finger replaces the arrow.
  const bool isOnScreen = IsInside(place, _isSoftTutor ? Vector2() : size * Lead::kBorderSize);
  const Lead lead(place);
  const auto shown = isOnScreen ? place : lead.place;
  if (_highestOrder != -1 && IsBelowWindow(shown, _highestOrder, GetTransform()->Parent())) return HideParts();
  _arrow->SetAlpha(isOnScreen ? 0 : 1);
  // Set just on coming into view, as a call in each frame would keep restarting the gesture.
  if (isOnScreen && !_alreadyOnScreen) _innerFinger->Set(_fingerType, 0);
  _innerFinger->GetGameObject()->SetActive(isOnScreen);
  _alreadyOnScreen = isOnScreen;

  GetTransform()->SetPosition(Vector3{shown.x, shown.y, 0} + _offset * GetTransform()->LossyScale().x);
  if (!isOnScreen) _arrow->GetTransform()->SetLocalAngles({0, 0, lead.angle});
}

void TutorialNavigationArrowElement::Visit(Fields& fields) {
  fields("_arrow", _arrow);
  fields("_innerFinger", _innerFinger);
}

// Hint bubble

void TutorialHintElement::Set(Data data, Anchor anchor) {
  _data = std::move(data);
  _anchor = std::move(anchor);
  Enable();
  ShowText();
  _animator->SetTrigger("Show");
  Place();  // the last, because a bubble whose target is gone ends here
}

// Subscribed while the bubble is on; OnDisable ends it, so each switching on has one subscription.
void TutorialHintElement::OnEnable() {
  _languageChange = Localisation::LanguageChanges().Subscribe([this] { ShowText(); });
}

void TutorialHintElement::ShowText() const {
  if (_data.term.empty()) return;
  const auto text = Translate(_data.term);
  // A term without a translation is shown in angle brackets, so that it stands out rather than
  // leaving the bubble empty.
  _text->SetText(text.empty() ? "<" + _data.term + ">" : text);
}

void TutorialHintElement::OnFrame() { Place(); }

void TutorialHintElement::Place() {
  const auto point = _anchor ? _anchor() : std::nullopt;
  // The bubble stays as it is when its anchor finds nothing; whoever listens to TargetLost decides
  // what becomes of it.
  if (!point) return TargetLost.Raise(*this);
  using enum TutorialUIData::Pivot;
  if (_data.pivot != None && _data.pivot != Left && _data.pivot != Right) throw ArgumentOutOfRangeException("pivot");
  // The point lies on the upper edge of the plate: at its left end for Left, its right end for
  // Right and in the middle for None. The text thus grows downwards, and for Left to the right.
  _plate->SetPivot({_data.pivot == None ? 0.5f : _data.pivot == Left ? 0.0f : 1.0f, 1});
  const auto unit = GetTransform()->LossyScale().x;
  GetTransform()->SetPosition(*point + Vector3{_data.position.x, _data.position.y, 0} * unit);
}

void TutorialHintElement::Visit(Fields& fields) {
  fields("_plate", _plate);
  fields("_text", _text, "_plate/");
  fields("_animator", _animator, ".");
}

// Ring and marked area

void TutorialRingElement::Set(Ref<TutorialUIData> data, Ref<UIObject> uiObject) {
  _data = data;
  _uiObject = uiObject;
  Enable();
  Place();
}

void TutorialRingElement::OnLateFrame() {
  if (!_uiObject) return Disable();
  // Without ringFollow the ring stays where Set put it, but it still ends with its control.
  if (_data && _data->ringFollow) Place();
}

void TutorialRingElement::Place() {
  const auto unit = GetTransform()->LossyScale().x;
  GetTransform()->SetPosition(CentreOf(*_uiObject) + Vector3{_data->ringOffset.x, _data->ringOffset.y, 0} * unit);
}

void TutorialSelectionAreaElement::Set(TutorialUIData::SelectionType type, Vector2 position, Vector2 size,
                                       Ref<UIObject> parent, UIElementId id) {
  using enum TutorialUIData::SelectionType;
  // Checked before anything is changed, so a wrong type leaves the former area as it was.
  if (type != Box && type != Circle) throw ArgumentOutOfRangeException("type");
  _parent = parent;
  _id = id;
  _position = position;
  _box->SetActive(type == Box);
  _circle->SetActive(type == Circle);
  GetRect()->SetSizeDelta(size);
  Enable();
  OnLateFrame();
}

void TutorialSelectionAreaElement::OnLateFrame() {
  // An id of 0 means that no control was ever given, whereas a reference that tests false with
  // another id had one that is gone. The first kind stands on the overlay itself; the second looks
  // for a successor or ends.
  if (_parent.Id() == 0) return GetRect()->SetAnchoredPosition(_position);
  if (!_parent && _id != UIElementId::None) {  // a shop makes its slots anew
    const auto present = UIService::TryGetUIObject(_id);
    // Out of sight but still on, so that the search goes on in the next frame.
    if (!present) return GetTransform()->SetPosition({0, 10000, 0});
    _parent = present;
  }
  if (!_parent) return Disable();  // its control is gone
  const auto unit = GetTransform()->LossyScale().x;
  GetTransform()->SetPosition(CentreOf(*_parent) + Vector3{_position.x, _position.y, 0} * unit);
}

void TutorialSelectionAreaElement::Visit(Fields& fields) {
  fields("_box", _box);
  fields("_circle", _circle);
}

// Cut-out

void CutOut::SetTarget(Ref<UIObject> target) {
  _target = target;
  GetGameObject()->SetActive(true);
  OnLateFrame();
}

Rect CutOut::LitArea() const {
  const auto rect = _target ? _target->GetComponent<RectTransform>() : nullptr;
  // An empty area stands for everything that leaves nothing to light: no target, one that is gone
  // or hidden, or this element being off.
  if (!GetGameObject()->IsActive() || !rect || !rect->GetGameObject()->IsActiveInHierarchy()) return {};
  const auto margin = _margin * GetTransform()->LossyScale().x;
  const auto area = ScreenRectOf(*rect);
  // The margin is added on both sides: 12 at a scale of 2 is 24, so a control 100 wide gives an
  // area 148 wide.
  return {area.x - margin, area.y - margin, area.width + 2 * margin, area.height + 2 * margin};
}

void CutOut::OnLateFrame() {
  const auto hole = LitArea();
  _frame->GetGameObject()->SetActive(hole.width > 0);
  // For an empty area both corners are the same point, so the local hole has no width either and
  // BuildMesh draws nothing.
  const auto low = GetRect()->ToLocal({hole.x, hole.y}).value_or(Vector2());
  const auto high = GetRect()->ToLocal({hole.x + hole.width, hole.y + hole.height}).value_or(Vector2());
  const Rect local{low.x, low.y, high.x - low.x, high.y - low.y};
  // The mesh is built again just when the hole has moved or changed its size, not in each frame.
  if (local == _hole) return;
  _hole = local;
  _frame->SetSizeDelta({local.width, local.height});
  _frame->GetTransform()->SetLocalPosition({local.x + local.width / 2, local.y + local.height / 2, 0});
  SetVerticesDirty();
}

void CutOut::BuildMesh(UIMesh& mesh) {
  const auto all = GetRect()->LocalRect();
  if (_hole.width <= 0) return;  // without a control nothing is dark
  const auto color = Color32::From(GetColor());
  const float left = _hole.x, right = _hole.x + _hole.width, low = _hole.y, high = _hole.y + _hole.height;
  const float end = all.x + all.width, top = all.y + all.height;
  const auto add = [&](float x, float y, float x2, float y2) {
    if (x2 > x && y2 > y) mesh.AddQuad({}, {x, y, x2 - x, y2 - y}, {}, color);
  };
  // Four strips leave the hole free: below and above over the full width, left and right between
  // them, so none overlap. Around a hole of 200 by 100 in the middle of 1000 by 500, they are two
  // of 1000 by 200 and two of 400 by 100.
  add(all.x, all.y, end, low);
  add(all.x, high, end, top);
  add(all.x, low, left, high);
  add(right, low, end, high);
}

void CutOut::Visit(Fields& fields) {
  Graphic::Visit(fields);
  fields("_frame", _frame);
  fields("_margin", _margin);
}

// Invisible background

void TutorialInvisibleBackground::Activate(bool hideOnClick) {
  HideOnClick = hideOnClick;
  _enableTime = GameTime::Now();
  Enable();
}

void TutorialInvisibleBackground::OnPointerClick(PointerEvent& /*event*/) {
  // A click in the first second after Activate is swallowed without a report, and doesn't hide the
  // background.
  if (GameTime::Now() - _enableTime < kClickCooldown) return;
  ReportButtonClick(UIElementId::WidgetTutorial_InvisibleBackground);
  if (HideOnClick) Disable();
}

void RegisterGuidanceElementClasses() {
  ComponentClasses::Register<TutorialElementAnimation, TutorialFingerBase, TutorialFingerElement,
                             TutorialNavigationArrowElement, TutorialHintElement, TutorialRingElement,
                             TutorialSelectionAreaElement, CutOut, TutorialInvisibleBackground>();
}

}  // namespace game::tutorial
