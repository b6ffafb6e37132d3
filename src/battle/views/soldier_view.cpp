/*
 * Shows one soldier of the simulation: its frames and events become parameters and triggers of his
 * animator, sounds, a flame and a push when an explosion kills him. OnEntityRefInstantiated
 * subscribes and resets, UpdateInternal then writes walking, turning and stance while he is
 * visible, and the event handlers add shots, reloads, hits and death. The animator comes from
 * Parts(), so ApplySkin has UpdateVisual set it up again. The aim layer has its own switcher with
 * its own subscription, started in UpdateVisual and stopped before the skin changes or when the
 * entity goes.
 */
#include "battle/views/soldier_view.h"

#include "battle/camera/camera_extensions.h"
#include "battle/contracts/rts_game.h"
#include "battle/effects/ignition.h"
#include "battle/views/soldier_pose.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "platform/core/random.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"
#include "services/audio/entity_audio.h"
#include "simulation/movement/movable_data.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon.h"

namespace game::views {

using namespace simulation;
using Ids = SoldierAnimation;

namespace {

const LoggerOf<SoldierView> s_log;

constexpr float kPushSeconds = 5;
constexpr float kMovementEpsilon = 0.1f;
constexpr float kSoldierRotationEpsilon = 0.1f;

bool IsBattleHalted() {
  const auto battle = FindService<battle::IRTSGame>();
  return battle && !battle->IsRunning();
}

}  // namespace

void AimAnimationLayerSwitcher::Visit(Fields& fields) {
  fields("_animator", _animator);
  fields("_layerChangeTime", _layerChangeTime);
}

// Stopping first leaves one subscription and a weight of 0, however often this is called.
void AimAnimationLayerSwitcher::Initialize(EntityRef entity) {
  Deinitialize();
  _entityRef = entity;
  _events.OnUpdate<&AimAnimationLayerSwitcher::OnUpdateView>();
}

void AimAnimationLayerSwitcher::Deinitialize() {
  _events.Clear();
  _weight = 0;
  _animator->SetLayerWeight(Ids::kAimLayer, 0);
}

void AimAnimationLayerSwitcher::OnUpdateView(Session& game) {
  const auto& frame = game.VerifiedFrame();
  if (!IsInBattleState(frame)) return;
  const auto* const movable = frame.Get<Movable>(_entityRef);
  // The layer is for aiming on the move: at speed 0 the damager isn't even read, and the target
  // falls to 0. Otherwise the main weapon must have a valid target.
  const auto* const damager =
      movable && movable->stats.movement.moveSpeed != 0 ? frame.Get<Damager>(_entityRef) : nullptr;
  const auto* const weapon = damager ? frame.Get<Weapon>(damager->mainWeaponEntity) : nullptr;
  const float target = weapon && frame.IsValid(weapon->target) ? 1 : 0;
  if (_weight == target) return;
  // _layerChangeTime is the seconds for the whole way from 0 to 1: with 0.5, an update of 0.1
  // seconds moves the weight by 0.2. Zero or less jumps straight to the target.
  _weight = _layerChangeTime > 0 ? MoveTowards(_weight, target, EntityEvents::SecondsSinceUpdate() / _layerChangeTime)
                                 : target;
  _animator->SetLayerWeight(Ids::kAimLayer, _weight);
}

void SoldierParts::Visit(Fields& fields) {
  fields("_animator", animator);
  fields("hammerSceneObject", hammer);
  fields("_flameFVX", flame);
  fields("_bodyToGetPosition", body);
  fields("_aimAnimationLayerSwitcher", aimSwitcher);
}

void SoldierSkin::Visit(Fields& fields) {
  UnitSkin::Visit(fields);
  Parts.Visit(fields);
}

void SoldierView::Visit(Fields& fields) {
  UnitView::Visit(fields);
  _ownParts.Visit(fields);
  fields("rotationWalkValue", _rotationWalkValue);
  fields("rotationTolerance", _rotationTolerance);
  fields("restHealth", _restHealth);
  fields("coverChance", _coverChance);
  fields("grwAnimation", _grwAnimation);
  fields("rpzbAnimation", _rpzbAnimation);
  fields("weaponSceneObject", _weaponSceneObject);
  fields("_audio", _audio);
  fields("_bodyFXMass", _bodyFXMass);
  fields("_fxForceMultiplier", _fxForceMultiplier);
}

void SoldierView::OnEntityRefInstantiated(Session& game) {
  UnitView::OnEntityRefInstantiated(game);
  ListenToWeapons(game.VerifiedFrame());
  _events.On<&SoldierView::OnIgnition>(Entity());
  _events.On<&SoldierView::OnGameStateChanged>();
  _isRest = false;
  _shape = MovableShape::Stand;
  // Taking the present yaw keeps the first UpdateTurning from seeing the difference to an older
  // one as a turn.
  _modelRotation = GetTransform()->Angles().y;
  UpdateVisual();
}

void SoldierView::ListenToWeapons(const Frame& frame) {
  const auto* const damager = Read<Damager>();
  if (!damager) return;
  for (const auto weapon : frame.Resolve(damager->weapons)) {
    // Both events set the same trigger, so only one is listened to, or a shot could play twice.
    if (_grwAnimation)
      _events.On<&SoldierView::OnWeaponFirePrepare>(weapon);
    else
      _events.On<&SoldierView::OnWeaponFire>(weapon);
    if (!_grwAnimation && !_rpzbAnimation) _events.On<&SoldierView::OnWeaponReloadStart>(weapon);
  }
}

void SoldierView::OnEntityRefDestroyed(Session& game) {
  UnitView::OnEntityRefDestroyed(game);
  if (Parts().aimSwitcher) Parts().aimSwitcher->Deinitialize();
  if (_audio) _audio->StopRepairing();
  if (IsDead()) FallAcrossTheScreen();
}

void SoldierView::ApplySkin(Ref<UnitSkin> skin) {
  // Must precede the change of _soldierSkin: the switcher in use would otherwise keep its
  // subscription and layer weight when Parts() gives another.
  if (Parts().aimSwitcher) Parts().aimSwitcher->Deinitialize();
  _soldierSkin = skin ? skin->As<SoldierSkin>() : nullptr;
  UpdateVisual();
  // UpdateVisual has just rebound the animator, so the death has to be played again. DeathFX isn't
  // used, as it could push the body a second time.
  if (IsDead()) AnimateDeath(DamageType::Bullet);
}

void SoldierView::UpdateVisual() {
  _flame.Release();
  ShowHammer(false);
  if (const auto animator = Parts().animator) {
    animator->Rebind();
    animator->SetEnabled(true);
    // Looked up once per set of parts, since TrySetParachuting runs in each visible update.
    _parachutes = animator->HasParameter(Ids::kParachuting);
    TrySetParachuting(*animator);
  }
  // Without a session the switcher has to wait; OnEntityRefInstantiated comes through here again.
  if (Parts().aimSwitcher && Game()) Parts().aimSwitcher->Initialize(Entity());
}

void SoldierView::ShowHammer(bool isShown) {
  // With only one of the two objects nothing is swapped, so that he isn't left empty-handed.
  if (!_weaponSceneObject || !Parts().hammer) return;
  SetVisible(Parts().hammer, isShown);
  SetVisible(_weaponSceneObject, !isShown);
}

void SoldierView::TrySetParachuting(Animator& animator) const {
  if (!_parachutes) return;
  animator.SetBool(Ids::kParachuting, IsDelayedAppearing());
  animator.SetInteger(Ids::kAppearingState, static_cast<int>(DelayedAppearingState()));
}

void SoldierView::UpdateInternal(const Frame& frame, bool isVisible) {
  if (!isVisible) _flame.Release();
  if (!isVisible || !Parts().animator) return;
  auto& animator = *Parts().animator;
  TrySetParachuting(animator);
  const auto* const human = Game()->PredictedFrame().Get<HumanAnimator>(Entity());
  if (IsDelayedAppearing() || !human) return;
  _shape = human->shape;
  if (IsBattleHalted()) {
    // Zeroed because the animator keeps its last values, and he would walk on the spot while the
    // battle is halted.
    for (const auto parameter : {Ids::kTurning, Ids::kPosX, Ids::kPosY}) animator.SetFloat(parameter, 0);
    return;
  }
  UpdateTurning(animator);
  const auto isArming = IsArming();
  animator.SetBool(Ids::kArming, isArming);
  if (isArming) animator.SetBool(Ids::kHalfSquat, false);
  UpdateWalk(animator, frame);
  // A resting soldier keeps the crouch and prone values he had.
  if (_isRest) return;
  animator.SetBool(Ids::kCrouch, _shape == MovableShape::Crouch);
  animator.SetBool(Ids::kProne, _shape == MovableShape::Prone);
}

void SoldierView::UpdateTurning(Animator& animator) {
  const auto yaw = GetTransform()->Angles().y;
  // Old yaw minus new one, per update and not per second: from 90 to 92 degrees gives -2. Changes
  // of up to 0.1 degrees count as none.
  const auto change = std::exchange(_modelRotation, yaw) - yaw;
  animator.SetFloat(Ids::kTurning, std::abs(change) > kSoldierRotationEpsilon ? change : 0);
}

void SoldierView::UpdateWalk(Animator& animator, const Frame& frame) const {
  const auto& movement = Movable().stats.movement;
  const auto isWalking = std::abs(ToFloat(movement.moveSpeed)) >= kMovementEpsilon;
  const auto isTurningFast = std::abs(ToFloat(movement.rotationSpeed)) > _rotationTolerance;
  // The asset is looked up only when he walks or turns fast; without it the ratio is 0. A speed of
  // 2 with a maximum of 4 gives 0.5. Backwards the ratio is negative and goes to PosY with its
  // sign turned.
  const auto* const data = isWalking || isTurningFast ? frame.Find(Movable().assetMovable) : nullptr;
  const auto ratio = data ? Ratio(movement.moveSpeed, data->forwardMovement.GetMaxSpeed(frame, Entity())) : 0;
  if (isWalking && ratio < 0)
    animator.SetFloat(Ids::kPosY, -ratio);
  else
    animator.SetFloat(Ids::kPosX, isWalking ? ratio : 0);
  if (!isTurningFast) return;
  const auto target = std::max(ratio, _rotationWalkValue);
  animator.SetFloat(Ids::kPosX, MoveTowards(animator.GetFloat(Ids::kPosX), target, EntityEvents::SecondsSinceUpdate()));
}

void SoldierView::OnWeaponFirePrepare(const EventOnWeaponFirePrepare& /*event*/) {
  if (Parts().animator) Parts().animator->SetTrigger(Ids::kFire);
}

void SoldierView::OnWeaponFire(const EventOnWeaponFire& /*event*/) {
  if (Parts().animator) Parts().animator->SetTrigger(Ids::kFire);
}

void SoldierView::OnWeaponReloadStart(const EventOnWeaponReloadStart& /*event*/) {
  if (Parts().animator) Parts().animator->SetTrigger(Ids::kReload);
}

void SoldierView::OnDamage(int damage) {
  UnitView::OnDamage(damage);
  if (game::Random::Between(0.0f, 1.0f) <= _coverChance && Parts().animator) Parts().animator->SetTrigger(Ids::kCover);
}

void SoldierView::OnHeal() {
  UnitView::OnHeal();
  // A moving soldier doesn't rest, however low his health. UpdateInternal reads the result and
  // doesn't work it out again.
  const auto isStanding = std::abs(ToFloat(Movable().stats.movement.moveSpeed)) < kMovementEpsilon;
  _isRest = GetHealthPercentage() <= _restHealth && isStanding;
  if (Parts().animator) Parts().animator->SetBool(Ids::kRest, _isRest);
}

void SoldierView::OnWorking(bool isWorking) {
  if (Parts().animator) Parts().animator->SetBool(Ids::kRepairing, isWorking);
  if (_audio) isWorking ? _audio->PlayRepairing() : _audio->StopRepairing();
  ShowHammer(isWorking);
}

void SoldierView::DeathFX(DamageType damageType, const Vector3& damageSourcePosition) {
  AnimateDeath(damageType);
  if (damageType == DamageType::Explosion) PushAwayFrom(damageSourcePosition);
}

// Seen from his feet or head, a body that lies there looks like a soldier who stands. While he has an entity, he is
// turned as that is.
void SoldierView::FallAcrossTheScreen() {
  constexpr float kAlongView = 0.7f;
  const auto camera = camera::CameraExtensions::GetCamera();
  if (!camera) return;
  const auto direction = [](const Vector3& forward) { return DirectionOf(Vector3{forward.x, 0, forward.z}); };
  const auto transform = GetTransform();
  // Both directions are levelled first, so the camera's tilt doesn't count, and the absolute value
  // treats feet and head alike. At 20 degrees to the view the product is 0.94 and he is turned; at
  // 60 it is 0.5 and he stays.
  if (std::abs(Dot(direction(transform->Forward()), direction(camera->GetTransform()->Forward()))) < kAlongView) return;
  const auto turn = game::Random::Between(60.0f, 120.0f) * (game::Random::Between(0, 2) == 0 ? 1.0f : -1.0f);
  transform->SetRotation(Quaternion::FromAxis({0, 1, 0}, turn) * transform->Rotation());
}

void SoldierView::AnimateDeath(DamageType damageType) {
  const auto animator = Parts().animator;
  if (!animator) return;
  animator->SetInteger(Ids::kDamageType, static_cast<int>(damageType));
  animator->SetBool(Ids::kDead, true);
  animator->SetTrigger(Ids::kDeath);
  // A draw of 0 to 3 gives the front death and 4 to 7 the back one. From 8 up it is the long one,
  // which sinks from standing to the knees; a soldier in another shape gets the back one instead.
  const auto draw = game::Random::Between(0, 10);
  const auto isLong = draw >= 8 && _shape == MovableShape::Stand;
  animator->SetTrigger(draw <= 3 ? Ids::kDeathFront : isLong ? Ids::kDeathLong : Ids::kDeathBack);
}

// The body stays with the view, and is switched on for the time of a flight.
void SoldierView::PushAwayFrom(const Vector3& source) {
  // Rotation is frozen because the animation does the falling. An old velocity is cleared before
  // the impulse, which would add to it.
  const auto body = FindOrAddComponent<RigidBody>(this);
  body->IsRotationFrozen = true;
  const auto start = Parts().body ? Parts().body->Position() : GetTransform()->Position();
  body->Mass = _bodyFXMass;
  body->Velocity = {};
  body->SetEnabled(true);
  body->AddForce(DirectionOf(start - source) * _fxForceMultiplier, ForceMode::Impulse);
  EndPushLater(body).Forget();
}

Task<> SoldierView::EndPushLater(Ref<RigidBody> body) {
  // The token ties the wait to the view, so that the line below doesn't touch a body that is gone.
  co_await DelaySeconds(kPushSeconds, DestroyToken());
  body->SetEnabled(false);
}

void SoldierView::OnIgnition(const EventOnIgnition& event) {
  if (!IsDrawn()) return;
  // A flame still attached is used again, with the new event's type. A skin without its own flame
  // borrows that of the view's parts.
  if (!_flame.Effect()) _flame.Attach(Parts().flame ? Parts().flame : _ownParts.flame, GetTransform());
  const auto flame = _flame.Effect();
  if (!flame) return;
  flame->SetEffectType(event.effectType);
  flame->SetTarget(GetTransform());
  flame->Play();
}

void SoldierView::OnGameStateChanged(const EventOnGameStateChanged& event) {
  const auto animator = Parts().animator;
  if (!animator) {
    const auto* const unit = Read<Unit>();
    if (const auto* const data = unit ? Game()->VerifiedFrame().Find(unit->assetConf) : nullptr)
      s_log.Warning("Animator is null, check animator on this unit: {0}", data->Path());
    return;
  }
  const auto isBattle = event.gameState == GameState::Battle;
  // Only an animator that was switched off starts afresh; a running one would lose its state
  // through Rebind.
  if (isBattle && !animator->IsEnabled()) animator->Rebind();
  animator->SetEnabled(isBattle);
}

}  // namespace game::views
