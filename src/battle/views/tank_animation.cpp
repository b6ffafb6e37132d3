/*
 * Animates a vehicle in two steps: some components write to an animator, another turns its values
 * into a pose. TankAnimationController writes speed, turret turning, shots and death, and
 * DeploymentModeDisplayComponent writes the mode; VehiclePose reads parameters and states from the
 * animator on its own object in each late frame and moves hull, barrel and turret.
 * CarrierAnimationDisplayer stands apart and spawns a short-lived marker when its squad's event
 * arrives.
 */
#include "battle/views/tank_animation.h"

#include <algorithm>

#include "battle/views/vehicle_view.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/services/platform_utils.h"
#include "platform/animation/animator.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/covers/unit_deployment.h"

namespace game::views {
namespace {

constexpr AnimationId kSpeed = "Speed", kTurning = "Turning", kShoot = "Shoot", kDot = "Dot";
constexpr AnimationId kDeath = "Death", kDamageType = "DamageType";
constexpr AnimationId kMode = "Mode", kModeImmediatelySwitch = "ModeImmediatelySwitch";
constexpr AnimationId kShotLayer = "Gun", kShotState = "Shot";

constexpr float kShotSeconds = 0.2f;
constexpr float kRotationEpsilon = 0.0001f;

}  // namespace

void TankAnimationController::PlatformAnimator::Visit(Fields& fields) {
  fields("_platform", platform);
  fields("_controller", controller);
}

bool TankAnimationController::PlatformAnimator::IsRelevant() const {
  const auto utils = GlobalServices::Get<IPlatformUtils>();
  return platform == Platform::PC ? utils->IsStandalone() : utils->IsMobile();
}

void TankAnimationController::Visit(Fields& fields) {
  fields("animator", _animator);
  fields("turret", _turret);
  fields("_platformAnimators", _platformAnimators);
}

void TankAnimationController::OnWake() {
  const auto relevant = std::ranges::find_if(_platformAnimators, &PlatformAnimator::IsRelevant);
  if (relevant != _platformAnimators.end()) _animator = relevant->controller;
  if (!_animator) SetEnabled(false);
}

void TankAnimationController::OnEnable() {
  Speed = 0;
  if (_animator) _animator->SetEnabled(true);
}

void TankAnimationController::OnFrame() {
  if (!_animator) return;
  _animator->SetFloat(kSpeed, Speed);
  if (!_turret) return;
  const auto yaw = _turret->Angles().y;
  // exchange() returns the old yaw while storing the new one, so a turn from 30 to 32 degrees
  // gives -2 for this frame.
  const auto change = std::exchange(_turretRotation, yaw) - yaw;
  _animator->SetFloat(kTurning, std::abs(change) > kRotationEpsilon ? change : 0);
}

void TankAnimationController::ResetTurret() {
  if (_animator) _animator->Rebind();
}

void TankAnimationController::TriggerDeath(simulation::DamageType damageType) {
  if (!_animator) return;
  // Speed is zeroed as well, otherwise OnFrame() would write the old value back. The damage type
  // goes in before the trigger, so it is there when the death transition is taken.
  _animator->SetFloat(kSpeed, Speed = 0);
  _animator->SetInteger(kDamageType, static_cast<int>(damageType));
  _animator->SetTrigger(kDeath);
}

void TankAnimationController::PlayShot() {
  if (!_animator) return;
  _animator->SetFloat(kDot, Orientation);
  _animator->SetBool(kShoot, true);
  EndShotLater().Forget();
}

Task<> TankAnimationController::EndShotLater() {
  co_await DelaySeconds(kShotSeconds, DestroyToken());
  if (_animator) _animator->SetBool(kShoot, false);
}

void VehiclePose::Visit(Fields& fields) {
  fields("_barrel", _barrel);
  fields("_turret", _turret);
  fields("_recoil", _recoil);
  fields("_rocking", _rocking);
  fields("_deployedDrop", _deployedDrop);
  fields("_deployed", _deployed);
}

void VehiclePose::OnWake() {
  _animator = GetComponent<Animator>();
  // Rest positions are taken once and later offsets start from them, so recoil and wreck movement
  // don't add up over frames.
  if (_barrel) _barrelRest = _barrel->LocalPosition();
  if (_turret) _turretRest = _turret->LocalPosition();
}

void VehiclePose::OnEnable() {
  _speed = _deployment = _wreck = 0;
  if (_turret) _turret->SetLocalPosition(_turretRest);
}

void VehiclePose::OnLateFrame() {
  const auto& animator = *_animator;
  const auto seconds = GameTime::Delta();
  const auto mode = animator.GetFloat(kMode);
  // The step is one unit a second, so a full deployment takes a second unless the immediate flag
  // makes it jump.
  _deployment = animator.GetBool(kModeImmediatelySwitch) ? mode : MoveTowards(_deployment, mode, seconds);
  _speed = MoveTowards(_speed, animator.GetFloat(kSpeed), 1.5f * seconds);

  // The kick comes at once and dies away slowly.
  const auto time = animator.State(kShotLayer) == kShotState ? animator.NormalizedTime(kShotLayer) : 1;
  // The kick reaches 1 at a tenth of the shot state, is 0.5 at 0.55 and 0 at its end. Outside that
  // state time is 1, which also gives 0.
  const auto kick = SmoothStep(0, 0.1f, time) * (1 - SmoothStep(0.1f, 1, time));
  const auto yaw = animator.GetFloat(kDot) * kRadiansPerDegree;
  // When the real speed jumps from 0 to 1, the difference is clamped to -0.5 and the lean is -2.5
  // degrees; it fades as _speed catches up, in about 0.7 seconds. Braking gives the opposite sign.
  const auto lean = std::clamp(_speed - animator.GetFloat(kSpeed), -0.5f, 0.5f) * 5;
  const auto wreck = animator.State() == kDeath ? animator.NormalizedTime() : 0;
  // A parabola: 0 at both ends of the death state and 1 halfway, where an undeployed hull is 0.5 -
  // 0.075 = 0.425 metres up; at the end it has sunk by 0.15.
  const auto hop = 4 * wreck * (1 - wreck);

  const auto model = GetTransform();
  // The kick is split by the shot's yaw so that the hull rocks along the line of fire: at 0
  // degrees it is all pitch, at 90 all roll.
  model->SetLocalAngles(
      {lean - kick * _rocking * std::cos(yaw) + 2 * wreck, 0, kick * _rocking * std::sin(yaw) + 4 * wreck});
  model->SetLocalPosition(kVectorUp * (0.5f * hop - 0.15f * wreck - _deployedDrop * _deployment));
  if (_barrel) _barrel->SetLocalPosition(_barrelRest - _barrel->LocalRotation() * kVectorForward * (kick * _recoil));
  if (_deployed) {
    SetVisible(_deployed, _deployment > 0);
    _deployed->SetLocalScale({1, _deployment, 1});
  }
  if (_turret && wreck != _wreck) {
    _turret->SetLocalPosition(_turretRest + Vector3{0.3f * wreck, 1.5f * hop, -0.3f * wreck});
    // Turns by the change since the last frame, on top of the current rotation: going from 0.2 to
    // 0.3 adds 1, 4 and 0.8 degrees.
    _turret->SetLocalRotation(_turret->LocalRotation() * Quaternion::FromAngles(Vector3{10, 40, 8} * (wreck - _wreck)));
  }
  _wreck = wreck;
}

void DeploymentModeDisplayComponent::Visit(Fields& fields) {
  fields("_animator", _animator);
  fields("_unitView", _unitView);
}

void DeploymentModeDisplayComponent::OnWake() {
  if (!_unitView) _unitView = GetComponentInParent<TankView>();
  _unitView->OnEntityInstantiated.Subscribe(this, &DeploymentModeDisplayComponent::OnEntityInstantiated);
  _unitView->OnEntityDestroyed.Subscribe(this, &DeploymentModeDisplayComponent::OnEntityDestroyed);
  _unitView->SkinChanged.Subscribe(this, &DeploymentModeDisplayComponent::UpdateAnimator);
}

void DeploymentModeDisplayComponent::OnEntityInstantiated(Session& /*game*/) {
  _events.On<&DeploymentModeDisplayComponent::OnSwitchStarted>(_unitView->Entity());
  _events.On<&DeploymentModeDisplayComponent::OnSwitchFinished>(_unitView->Entity());
  UpdateAnimator();
}

void DeploymentModeDisplayComponent::UpdateAnimator() {
  // A skin may bring another animator that hasn't been told the mode, so the current mode is set
  // below without a transition.
  if (const auto controller = _unitView->AnimatorController()) _animator = controller->Animator();
  if (const auto* const deployment = _unitView->Read<simulation::UnitDeployment>())
    SetMode(deployment->deployed ? 1 : 0, true);
}

void DeploymentModeDisplayComponent::OnSwitchStarted(const simulation::EventUnitDeploymentModeSwitchStarted& event) {
  SetMode(event.modeIdx, false);
}

void DeploymentModeDisplayComponent::OnSwitchFinished(const simulation::EventUnitDeploymentModeSwitchFinished& event) {
  // Finishing snaps to the final mode, so a switch shorter than VehiclePose's one second still
  // ends in the full pose.
  SetMode(event.modeIdx, true);
}

void DeploymentModeDisplayComponent::SetMode(int mode, bool immediately) {
  if (!_animator) return;
  _animator->SetInteger(kMode, mode);
  _animator->SetBool(kModeImmediatelySwitch, immediately);
}

void CarrierAnimationDisplayer::Visit(Fields& fields) {
  fields("_offset", _offset);
  fields("_scale", _scale);
  fields("_selectionProto", _selectionProto);
  fields("_durationSeconds", _durationSeconds);
}

void CarrierAnimationDisplayer::Initialize(EntityRef squad) {
  _events.On<&CarrierAnimationDisplayer::ShowAnimation>(squad);
}

void CarrierAnimationDisplayer::Uninitialize() {
  _events.Clear();
  Despawn(_marker);
}

void CarrierAnimationDisplayer::ShowAnimation(const simulation::EventOnGatherIntoCarrierCalled& /*event*/) {
  Despawn(_marker);
  if (const auto carrier = GetComponentInParent<UnitView>(); carrier && !carrier->IsVisibleOnMap()) return;
  _marker = Spawn(_selectionProto, GetTransform());
  if (!_marker) return;
  // This is a world position, so _offset isn't turned with the carrier.
  _marker->GetTransform()->SetPosition(GetTransform()->Position() + _offset);
  _marker->GetTransform()->SetLocalScale(_scale);
  HideLater().Forget();
}

Task<> CarrierAnimationDisplayer::HideLater() {
  const auto call = ++_calls;
  co_await DelaySeconds(_durationSeconds, DestroyToken());
  // Only the latest call may remove the marker. With calls at 0 and 0.6 seconds and a duration of
  // 1, the first wakes at 1, holds 1 while _calls is 2, and leaves the second marker standing
  // until 1.6.
  if (call == _calls) Despawn(_marker);
}

}  // namespace game::views
