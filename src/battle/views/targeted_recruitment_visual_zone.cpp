/*
 * Lets the player put an aim on the ground and raises an event with the place when he confirms.
 * The interface's events switch targeting through SetTargeting, which clears the last choice,
 * shows or hides the aim and the prohibited zone, and takes up the current action. While targeting
 * is on, OnLateFrame casts a ray, stores the point it hits and colours the aim by what IsBlocked
 * says of it. ConfirmTarget repeats that step before it sends the stored point.
 */
#include "battle/views/targeted_recruitment_visual_zone.h"

#include "battle/camera/plane_targeting_util.h"
#include "battle/contracts/current_action.h"
#include "battle/contracts/desktop_input.h"
#include "battle/contracts/owner_type.h"
#include "battle/contracts/skill_events.h"
#include "battle/views/prohibited_zone.h"
#include "battle/views/skill_aim.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/template.h"
#include "platform/ui/pointer.h"
#include "platform/world/camera.h"
#include "ui/visual/map_looks.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_service.h"

namespace game::views {
namespace {

using camera::PlaneTargetingUtil;

std::optional<Vector3> TryGetHitPoint(std::optional<Vector2> pointer) {
  const auto camera = Camera::Main();
  if (!camera) return std::nullopt;
  return pointer ? PlaneTargetingUtil::RaycastPlane(*pointer, *camera) : PlaneTargetingUtil::RaycastPlane(*camera);
}

}  // namespace

void TargetedRecruitmentVisualZone::Visit(Fields& fields) {
  fields("_confirmButton", _confirmButton);
  fields("_unavailableConfirmButton", _unavailableConfirmButton);
  fields("_aimTemplate", _aimTemplate);
  fields("_validColor", _validColor);
  fields("_invalidColor", _invalidColor);
  fields("_radius", _radius);
}

void TargetedRecruitmentVisualZone::OnWake() {
  using Self = TargetedRecruitmentVisualZone;
  // The aim has to exist before the subscriptions below, as SetTargeting uses it without a check.
  _aim = Instantiate(_aimTemplate, GetTransform());
  _aim->SetLocalScale(AimScale());
  _aim->TrySetActive(false);
  SetAvailability(false);
  lockstep::SessionRunner::Events()->Subscribe(this, &Self::OnGameStateChanged);
  UIService::Subscribe<battle::RecruitmentTargetingNeededEvent>(this, &Self::OnTargetingNeeded);
  UIService::Subscribe<battle::RecruitmentTargetingCancelledEvent>(this, &Self::OnTargetingCancelled);
  if (_confirmButton) _confirmButton->Clicked.Subscribe(this, &Self::ConfirmTarget);
  BattleServices::Register(SharedOf(this));
}

void TargetedRecruitmentVisualZone::SetConfirmButtons(Ref<UIButton> button, Ref<GameObject> unavailable) {
  _confirmButton = button;
  _unavailableConfirmButton = unavailable;
  _confirmButton->Clicked.Subscribe(this, &TargetedRecruitmentVisualZone::ConfirmTarget);
  SetAvailability(false);
}

void TargetedRecruitmentVisualZone::SetTargeting(bool isTargeting) {
  // A repeated request changes nothing, so a choice under way keeps its pulled point. The flag is
  // set first because SetAvailability reads it.
  if (std::exchange(_isTargeting, isTargeting) == isTargeting) return;
  // A point left from the last pull would win over the mouse in Pointer.
  _pulledTo.reset();
  _hitPoint.reset();
  _aim->TrySetActive(isTargeting);
  SetAvailability(false);
  if (const auto* const game = RunningGame())
    _aim->SetRotation(Quaternion::FromAxis(kVectorUp, ToAngle(MapViewDataResolver::GetMinimapRotation(*game))));
  if (const auto zone = FindService<ITargetedRecruitProhibitedZoneService>()) isTargeting ? zone->Show() : zone->Hide();
  _action.End();
  if (!isTargeting) return;
  // Cancelling goes through the event, so other listeners hear of it too, and comes back here by
  // OnTargetingCancelled.
  _action = battle::CurrentActions::Begin(
      {.cancel = [] { UIService::RaiseNew<battle::RecruitmentTargetingCancelledEvent>(); },
       .confirm =
           [this] {
             if (!PointerInput::Selected()) ConfirmTarget();  // otherwise a control of the HUD was clicked
           }});
}

std::optional<Vector2> TargetedRecruitmentVisualZone::Pointer() const {
  if (_pulledTo) return _pulledTo;
  const auto desktop = FindService<battle::IDesktopInput>();
  return desktop && desktop->IsMouseAvailable() ? std::optional(desktop->MousePosition()) : std::nullopt;
}

void TargetedRecruitmentVisualZone::OnLateFrame() {
  const auto* const game = _isTargeting ? RunningGame() : nullptr;
  const auto hitPoint = game ? TryGetHitPoint(Pointer()) : std::nullopt;
  if (!hitPoint) return;
  // Stored before the test, since IsBlocked reads the member. When the ray misses, the return
  // above leaves the last point and colour in place.
  _hitPoint = hitPoint;
  const auto isBlocked = IsBlocked(*game);
  _aim->SetPosition(*hitPoint);
  _aim->SetColor(isBlocked ? _invalidColor : _validColor);
  SetAvailability(!isBlocked);
}

// No point yet counts as blocked, which also keeps the dereference valid.
bool TargetedRecruitmentVisualZone::IsBlocked(const lockstep::Session& game) const {
  return !_hitPoint || PlaneTargetingUtil::IsPositionBlocked(game.VerifiedFrame(), battle::LocalPlayerOf(game),
                                                             *_hitPoint, _radius, camera::PositionBlockCheck::All);
}

// Both are hidden while a pointer exists or targeting is off; otherwise one of the two shows.
void TargetedRecruitmentVisualZone::SetAvailability(bool isAvailable) {
  const auto needsButton = _isTargeting && !Pointer();
  SetVisible(_confirmButton, needsButton && isAvailable);
  SetVisible(_unavailableConfirmButton, needsButton && !isAvailable);
}

// The pointer may have moved since the last frame.
void TargetedRecruitmentVisualZone::ConfirmTarget() {
  OnLateFrame();
  const auto* const game = RunningGame();
  if (!_isTargeting || !game || IsBlocked(*game)) return;
  auto& confirmed = UIService::GetEvent<battle::RecruitmentTargetingConfirmedEvent>();
  // The height is dropped: a hit at (4, 0.2, 7) is sent as (4, 0, 7).
  confirmed.target = {_hitPoint->x, 0, _hitPoint->z};
  UIService::RaiseEvent(confirmed);
  // Comes last because it clears _hitPoint, which the event's target is read from.
  SetTargeting(false);
}

void TargetedRecruitmentVisualZone::OnGameStateChanged(const simulation::EventOnGameStateChanged& event) {
  if (event.gameState == simulation::GameState::Ending) SetTargeting(false);
}

}  // namespace game::views
