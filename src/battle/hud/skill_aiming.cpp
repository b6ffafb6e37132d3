/*
 * Turns the player's pointing into an ActivateSkillCommand. SkillInputUIElement picks one of two
 * gestures by the skill's zone: a rectangle is aimed by a start point and a direction, any other
 * zone by a single point. Init stores the skill and then shows the gesture, whose OnEnable opens a
 * current action that can cancel or confirm it. Late frames place and colour an aim on the ground,
 * and both gestures end in SendSkill unless the ground is blocked. Disabling a gesture ends its
 * action and hides its aim.
 */
#include "battle/hud/skill_aiming.h"

#include "battle/camera/camera_extensions.h"
#include "battle/camera/camera_vfx_controller.h"
#include "battle/camera/home_camera_controller.h"
#include "battle/camera/plane_targeting_util.h"
#include "battle/contracts/current_action.h"
#include "battle/contracts/skill_events.h"
#include "battle/hud/arrow_mesh_generator.h"
#include "battle/hud/hud_helpers.h"
#include "battle/hud/joystick_view.h"
#include "battle/hud/skill_buttons.h"
#include "battle/views/prohibited_zone.h"
#include "battle/views/skill_aim.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/template.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "platform/world/mesh_renderer.h"
#include "services/guidance/game_triggers.h"
#include "simulation/combat/void_zone.h"
#include "simulation/skills/commands.h"
#include "simulation/skills/skill_data.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_service.h"
#include "ui/windows/window_above.h"

namespace game::hud {
namespace {

using views::SkillVisualZonesUtils;

// Edges and directions below this count as having no length, which keeps the divisions by them
// away from zero.
constexpr float kTooShort = 1e-5f;

const LoggerOf<RectangleSelection> s_log;

Vector2 OnGround(const Vector3& v) { return {v.x, v.z}; }

// Finds the nearest point of the edge, not of the endless line through it. For an edge from (0, 0)
// to (10, 0), the point (5, 3) is 3 away; for (14, 3) the part is clamped to 1, and the distance
// is 5, to the edge's end.
float DistanceToEdge(Vector2 point, Vector2 from, Vector2 to) {
  const auto edge = to - from;
  const float part = Dot(edge, edge) < kTooShort ? 0 : Clamp01(Dot(point - from, edge) / Dot(edge, edge));
  return Distance(point, from + edge * part);
}

// A circle with a radius wins over the skill's void zone. The result is empty when the skill has
// neither, or when it would need the void zone and there is no battle to look it up in.
std::optional<float> RadiusOf(const simulation::SkillData& skill) {
  if (skill.Zone.Field == simulation::SkillZone::CIRCLE && skill.Zone.Circle.radius > 0)
    return ToFloat(skill.Zone.Circle.radius);
  const auto battle = LocalBattle::Find();
  const auto* const voidZone = battle ? battle->frame.Find(skill.voidZoneDataRef) : nullptr;
  return voidZone ? std::optional(ToFloat(voidZone->radius)) : std::nullopt;
}

void SetCameraShake(bool isEnabled) {
  if (const auto effects = camera::CameraVFXController::Instance()) effects->SetShakeEnabled(isEnabled);
}

}  // namespace

bool AimedRectangle::OutlineTouches(Vector2 center, float radius) const {
  // The direction may have any length. Without one the rectangle shrinks to its start, and the
  // test becomes the distance from the start to the center.
  const auto ahead = Length(direction) > kTooShort ? direction * (1 / Length(direction)) : Vector2();
  const auto side = Vector2{-ahead.y, ahead.x} * (width / 2);
  const auto end = start + ahead * length;
  // The corners must follow each other around the rectangle, since the loop joins neighbours and
  // the last to the first. Start (0, 0), direction (0, 2), width 4 and length 10 give (-2, 10),
  // (2, 10), (2, 0) and (-2, 0).
  const std::array corners{end + side, end - side, start - side, start + side};
  for (std::size_t i = 0; i < corners.size(); ++i)
    if (DistanceToEdge(center, corners[i], corners[(i + 1) % corners.size()]) < radius) return true;
  return false;
}

void RectSkillAim::Visit(Fields& fields) { fields("_arrow", _arrow); }

void RectSkillAim::SetColor(const Color& color) { _arrow->Properties.Set(views::properties::kTint, color); }

void RectSkillAim::SetLocalScale(const Vector3& scale) { GetTransform()->SetLocalScale(scale); }

// Tells whether the call changed anything, so the old state has to be read before it is set.
bool RectSkillAim::TrySetActive(bool value) {
  const bool isChange = GetGameObject()->IsActive() != value;
  SetVisible(this, value);
  return isChange;
}

bool RectSkillAim::TrySetArrowActive(bool value) {
  SetVisible(_arrow, value);
  return _arrow != nullptr;
}

void RectSkillAim::SetMesh(std::shared_ptr<Mesh> mesh) { _arrow->SetMesh(std::move(mesh)); }

void SkillGestureUIElementBase::Visit(Fields& fields) {
  fields("_validColor", _validColor);
  fields("_invalidColor", _invalidColor);
}

// The fields are set before the element is shown, because showing it runs OnEnable, which reads
// _skillData. The skill is kept by pointer and must outlive the aiming.
void SkillGestureUIElementBase::Init(const simulation::SkillData& skillData, Ref<SkillButtonBase> button,
                                     std::function<void()> callback) {
  _skillData = &skillData;
  _button = button;
  _callback = std::move(callback);
  SetVisible(this, true);
}

// An override has to call this, or the gesture can be neither cancelled nor confirmed through the
// current actions. OnDisable is its counterpart.
void SkillGestureUIElementBase::OnEnable() {
  _action = battle::CurrentActions::Begin({.cancel =
                                               [this] {
                                                 if (_button) _button->OnCancel();
                                               },
                                           .confirm = [this] { OnMouseConfirm(); }});
}

void SkillGestureUIElementBase::OnDisable() { _action.End(); }

// With a mouse the point is the ground under it; otherwise it comes from the camera, so the player
// aims by moving the view. It is empty when no ground is hit.
std::optional<Vector3> SkillGestureUIElementBase::TryGetHitPoint() const {
  if (const auto desktop = StandaloneInputController::Find(); desktop && desktop->IsMouseAvailable())
    return GroundUnder(desktop->MousePosition());
  const auto camera = camera::CameraExtensions::GetCamera();
  return camera ? camera::PlaneTargetingUtil::RaycastPlane(*camera) : std::nullopt;
}

void SkillGestureUIElementBase::SendSkill(const Vector3& position, Vector2 direction) {
  simulation::ActivateSkillCommand command;
  command.skillHashCode = _skillData->id.idHashcode;
  command.skillInput.position = lockstep::ToFPVector3(position);
  command.skillInput.direction = {lockstep::ToFP(direction.x), lockstep::ToFP(direction.y)};
  Send(command);
  // The callback is taken out before it runs. It is thus called once for an Init, and a new one
  // that it may set by starting another aiming isn't lost.
  if (const auto callback = std::exchange(_callback, nullptr)) callback();
}

void ConfirmPositionButton::Visit(Fields& fields) {
  SkillGestureUIElementBase::Visit(fields);
  fields("_aimTemplate", _aimTemplate);
  fields("_available", _available, "");
  fields("_unavailable", _unavailable, "");
}

void ConfirmPositionButton::OnWake() {
  // The aim is an object of its own that this element creates once and reuses, so OnDisable hides
  // it and OnDestroy destroys it.
  _aim = Instantiate(_aimTemplate);
  if (_available) _available->Clicked.Subscribe(this, &ConfirmPositionButton::OnClick);
}

void ConfirmPositionButton::OnEnable() {
  SkillGestureUIElementBase::OnEnable();
  // A radius of 4 gives a scale of 8. A skill without a radius leaves _diameter as it was.
  if (const auto radius = _skillData ? RadiusOf(*_skillData) : std::nullopt) _diameter = 2 * *radius;
  _aim->SetLocalScale(kVectorOne * _diameter);
  _aim->TrySetActive(true);
  // Forgets the point of the last aiming, so OnClick can't send it if no ground has been hit
  // since.
  _hitPoint.reset();
}

void ConfirmPositionButton::OnDisable() {
  SkillGestureUIElementBase::OnDisable();
  SetVisible(_aim, false);
}

void ConfirmPositionButton::OnDestroy() {
  if (_aim) Destroy(_aim->GetGameObject());
}

void ConfirmPositionButton::OnLateFrame() { Follow(); }

// When no ground is hit, the aim and _hitPoint stay at the last point that was found.
void ConfirmPositionButton::Follow() {
  const auto point = TryGetHitPoint();
  if (!point) return;
  _hitPoint = point;
  const bool isBlocked = SkillVisualZonesUtils::IsPositionBlocked(*point);
  _aim->SetPosition(*point);
  _aim->SetColor(ColorFor(isBlocked));
  SetVisible(_available, !isBlocked);
  SetVisible(_unavailable, isBlocked);
}

// The minimap may be used while aiming; a click on any other control of the HUD cancels.
void ConfirmPositionButton::OnMouseConfirm() {
  const auto pressed = PointerInput::Selected();
  if (!pressed) return OnClick();
  if (pressed->Tag != "UIMinimap") _button->OnCancel();
}

void ConfirmPositionButton::OnClick() {
  // Aims once more, so that the skill goes where the player points now and not where the last
  // frame left the aim. The block is tested again too, as the point may be an older one.
  Follow();
  if (!_hitPoint || SkillVisualZonesUtils::IsPositionBlocked(*_hitPoint)) return;
  SendSkill(*_hitPoint, {});
  ReportButtonClick(UIElementId::BattleHud_ConfirmSkillPositionButton);
}

void RectangleSelection::Visit(Fields& fields) {
  SkillGestureUIElementBase::Visit(fields);
  fields("_joystick", _joystick, "");
  fields("_aimTemplate", _aimTemplate);
  fields("_hintTransform", _hintTransform, "");
  fields("_hintOffsetY", _hintOffsetY);
  fields("_tipLength", _tipLength);
}

void RectangleSelection::OnWake() {
  _aim = Instantiate(_aimTemplate);
  // Without a joystick the pointer's drag events steer the gesture. With one, those handlers
  // return at once and these three take their place.
  if (!_joystick) return;
  _joystick->OnDown.Subscribe(this, &RectangleSelection::OnJoystickDown);
  _joystick->OnMoved.Subscribe(this, &RectangleSelection::OnJoystickMoved);
  _joystick->OnUp.Subscribe(this, &RectangleSelection::OnJoystickUp);
}

void RectangleSelection::OnEnable() {
  SkillGestureUIElementBase::OnEnable();
  SetCameraShake(false);
  if (_skillData) ShapeArrow();
  // With a joystick the aim stays hidden until Turn has a direction to show. With a pointer it is
  // visible at once and follows it.
  _aim->TrySetActive(!_joystick);
  _aim->TrySetArrowActive(!_joystick);
  if (_joystick) return;
  PlaceAt(PointerInput::Position());
  // Before a drag gives a direction, the arrow looks from the pointer towards the middle of the
  // view. The added step forward leaves it a direction even when the pointer is exactly in the
  // middle.
  if (const auto middle = GroundUnder(Screen::Size() * 0.5f))
    _aim->SetRotation(LookRotation(*middle + kVectorForward - _zoneStartPoint));
}

void RectangleSelection::OnDisable() {
  SkillGestureUIElementBase::OnDisable();
  SetCameraShake(true);
  SetVisible(_aim, false);
  // The element may be disabled in the middle of a drag, and this gives the camera its input back.
  SetDragging(false);
  if (_joystick) _joystick->ResetPosition();
}

void RectangleSelection::OnDestroy() {
  if (_aim) Destroy(_aim->GetGameObject());
}

void RectangleSelection::ShapeArrow() {
  const auto& zone = _skillData->Zone.Rectangle;
  const float width = ToFloat(zone.width);
  // The tip is part of the zone's length: a length of 10 with a tip of 3 leaves a stem of 7. A tip
  // longer than the zone would make the stem negative, so it becomes 1 with a warning.
  float stem = ToFloat(zone.length) - _tipLength;
  if (stem < 0) {
    s_log.Warning("Potentially misconfigured tip of arrow length at {0} object", Name());
    stem = 1;
  }
  _aim->SetMesh(GlobalServices::Get<IArrowMeshGenerator>()->GenerateMesh({stem, width, _tipLength, width}));
}

// There are three cases. During a drag the start point stays fixed and the whole rectangle is
// tested; before it, the start point follows the joystick or the mouse, and that point alone is
// tested, as there is no direction yet.
void RectangleSelection::OnLateFrame() {
  const auto battle = LocalBattle::Find();
  if (!battle) return;
  if (_isDragging) {
    const bool isBlocked = IsBlocked();
    _aim->SetColor(ColorFor(isBlocked));
    if (_joystick) _joystick->SetAvailability(!isBlocked);
  } else if (_joystick) {
    PlaceAt(JoystickPosition());
    _joystick->SetAvailability(!camera::PlaneTargetingUtil::IsPositionBlocked(
        battle->frame, battle->player, _zoneStartPoint, 0.01f, camera::PositionBlockCheck::CheckForbiddenZone));
  } else {
    const auto mouse = PointerInput::Position();
    PlaceAt(mouse);
    _aim->SetColor(ColorFor(SkillVisualZonesUtils::IsPositionBlocked(_zoneStartPoint)));
    if (_hintTransform) _hintTransform->SetPosition({mouse.x, mouse.y + _hintOffsetY, 0});
  }
}

// A screen point that misses the ground keeps the former start point.
void RectangleSelection::PlaceAt(Vector2 screenPoint) {
  _zoneStartPoint = GroundUnder(screenPoint).value_or(_zoneStartPoint);
  _aim->SetPosition(_zoneStartPoint);
}

void RectangleSelection::SetDragging(bool isDragging) {
  // Repeated calls stop here, so OnDisable without a drag doesn't halt the camera.
  if (std::exchange(_isDragging, isDragging) == isDragging) return;
  SetVisible(_hintTransform, !isDragging);
  const auto camera = camera::HomeCameraController::Instance();
  if (!camera) return;
  // The camera ignores its input during a drag, so the movement that turns the arrow doesn't move
  // the view as well.
  camera->SetActiveInput(!isDragging);
  camera->StopMovement();
}

void RectangleSelection::Turn(const Vector3& direction) {
  // The direction keeps the length of the pull, which does no harm to the test, as AimedRectangle
  // brings it to length 1.
  _direction = OnGround(direction);
  _aim->SetRotation(LookRotation(direction));
  _aim->TrySetActive(true);
  _aim->TrySetArrowActive(true);
}

bool RectangleSelection::IsBlocked() const {
  const auto forbidden = SkillVisualZonesUtils::GetSkillBlockZone();
  const auto& zone = _skillData->Zone.Rectangle;
  return AimedRectangle{OnGround(_zoneStartPoint), _direction, ToFloat(zone.width), ToFloat(zone.length)}
      .OutlineTouches(OnGround(forbidden.center), forbidden.radius);
}

// After a release on forbidden ground the aiming goes on.
void RectangleSelection::Release() {
  // The drag ends before the test, so the camera is free again even if the skill can't be sent
  // from here.
  SetDragging(false);
  _aim->TrySetArrowActive(!_joystick);
  // A zero direction is a joystick that was pressed and let go without being moved.
  if (_direction != Vector2() && !IsBlocked()) SendSkill(_zoneStartPoint, _direction);
}

void RectangleSelection::OnBeginDrag(PointerEvent& event) {
  if (_joystick || event.Button != PointerButton::Primary) return;
  PlaceAt(event.PressPosition);
  SetDragging(true);
  // The pointer has already left the place of the press, so the arrow is turned at once instead of
  // at the next movement.
  OnDrag(event);
}

void RectangleSelection::OnDrag(PointerEvent& event) {
  if (_joystick || !_isDragging || event.Button != PointerButton::Primary) return;
  // The arrow points away from the pull, as with a slingshot: from a start at (10, 5) on the
  // ground, a pull to (10, 2) gives the direction (0, 3).
  if (const auto pulled = GroundUnder(event.Position)) Turn(_zoneStartPoint - *pulled);
}

// Over a window that has opened meanwhile the skill isn't let go, and the aiming waits below it.
void RectangleSelection::OnEndDrag(PointerEvent& event) {
  if (_joystick || !_isDragging || event.Button != PointerButton::Primary) return;
  IsOverOtherWindow(event, *this) ? SetDragging(false) : Release();
}

Vector2 RectangleSelection::JoystickPosition() const {
  const auto position = _joystick->GetTransform()->Position();
  return {position.x, position.y};
}

void RectangleSelection::OnJoystickDown() {
  // Clears the direction of the last aiming, which Release would otherwise take for one of this
  // press.
  _direction = {};
  PlaceAt(JoystickPosition());
  SetDragging(true);
}

void RectangleSelection::OnJoystickMoved(Vector2 direction) {
  // The stick's movement is subtracted on the screen, and both points are then cast to the ground.
  // With the joystick at (300, 200) and a movement of (0, -50), the arrow looks towards the ground
  // under (300, 250).
  const auto start = GroundUnder(JoystickPosition()), ahead = GroundUnder(JoystickPosition() - direction);
  if (start && ahead) Turn(*ahead - *start);  // The other thumb may have moved the view since the press.
  // This must follow Turn, which shows the aim; in the cancellation zone it is hidden again.
  _aim->TrySetActive(!_joystick->IsStickInCancellationZone());
}

void RectangleSelection::OnJoystickUp() {
  // The drag may have been ended by OnDisable while the thumb was still down, and its release then
  // sends nothing.
  if (!_isDragging) return;
  if (_joystick->IsStickInCancellationZone())
    UIService::RaiseNew<battle::OnGeneralSkillCancelClick>();
  else
    Release();
}

void SkillInputUIElement::Visit(Fields& fields) {
  fields("_rectangleSelection", _rectangleSelection);
  fields("_confirmPositionButton", _confirmPositionButton);
}

void SkillInputUIElement::Init(const simulation::SkillData& skillData, Ref<SkillButtonBase> button,
                               std::function<void()> callback) {
  // Hiding both first leaves one gesture at most and makes sure that the chosen one is enabled
  // anew, so its OnEnable reads the new skill even if it was showing already.
  Hide();
  if (skillData.Zone.Field == simulation::SkillZone::RECTANGLE)
    _rectangleSelection->Init(skillData, button, std::move(callback));
  else
    _confirmPositionButton->Init(skillData, button, std::move(callback));
}

void SkillInputUIElement::Hide() {
  SetVisible(_rectangleSelection, false);
  SetVisible(_confirmPositionButton, false);
}

}  // namespace game::hud
