/*
 * Turns weapon state from the simulation into what the model shows. WeaponOwnerView matches the
 * views to weapons by index and calls Set, which subscribes to the weapon's events. From then on
 * OnLateFrame reads the state once per tick and blends the turret between the last two aims in
 * every frame. Shots, hits and reloads arrive as events and lead to flashes and sounds. UnSet
 * undoes the binding, also when the weapon itself has disappeared.
 */
#include "battle/views/weapon_view.h"

#include "battle/camera/camera_extensions.h"
#include "battle/effects/muzzle.h"
#include "battle/views/tank_animation.h"
#include "battle/views/unit_fire_range.h"
#include "battle/views/unit_view.h"
#include "battle/views/view_helpers.h"
#include "platform/world/particle_system.h"
#include "services/audio/entity_audio.h"
#include "simulation/weapons/damager.h"

namespace game::views {

using namespace simulation;

namespace {

// A flame that leaves the nozzle at this speed reaches as far as the range below.
constexpr float kFlameSpeed = 9.25f;
constexpr float kFlameRange = 17;

// No weapon turns by more degrees in a tick. What is further off has been turned by ticks that weren't seen.
constexpr float kMostTurn = 20;

// Compares the cosine of half the angle: cos(10°) is about 0.9848, so this is true beyond 20
// degrees, the same limit as kMostTurn. The absolute value is needed because a quaternion and its
// negative are the same rotation.
bool IsFar(const Quaternion& a, const Quaternion& b) {
  constexpr float kCosineOfHalf = 0.9848f;
  return std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w) < kCosineOfHalf;
}

}  // namespace

void WeaponView::Visit(Fields& fields) {
  fields("Index", Index);
  fields("defaultYAngle", _defaultYAngle);
  fields("TurretBase", _turretBase);
  fields("TurretBarrels", _turretBarrels);
  fields("_firePoints", _firePoints);
  fields("_muzzle", _muzzle);
  fields("_spawnMuzzleGlobal", _spawnMuzzleGlobal);
  fields("_audio", _audio);
  fields("_viewDependers", _viewDependers);
}

void WeaponView::Set(Session& game, EntityRef weapon) {
  // Set may be called again on a view that is already bound, and without this each event would be
  // handled twice.
  _events.Clear();
  _game = &game;
  _entityRef = weapon;
  _owner = GetComponentInParent<GameplayObjectView>();
  _hull = _owner ? _owner->GetTransform() : nullptr;
  // Marks the aim as unknown, so the first state read is taken over as it is and isn't blended
  // with that of a former weapon.
  _tick = -1;
  if (const auto* const state = game.PredictedFrame().Get<Weapon>(weapon))
    _conf = game.PredictedFrame().Find(state->assetConfId);
  SetEnabled(true);
  Initialize();
}

void WeaponView::Initialize() {
  _events.On<&WeaponView::OnFireSim>(_entityRef);
  _events.On<&WeaponView::OnReloadStart>(_entityRef);
  _events.On<&WeaponView::OnReloadFinish>(_entityRef);
}

void WeaponView::UnSet() {
  _events.Clear();
  _game = nullptr;
  _entityRef = {};
  SetEnabled(false);
  if (_audio) _audio->Stop();
}

void WeaponView::OnLateFrame() {
  if (!_game) return;
  const auto& frame = _game->PredictedFrame();
  // Between ticks the state is not read again, only blended. After a failed read the tick stays
  // old and the next frame tries again.
  if (_tick != frame.Number() && !ReadState(frame)) return;
  TurnTurret();
  for (const auto& depender : _viewDependers) depender->UpdateView(_turretBase ? GetTurretOrientation() : 0);
}

bool WeaponView::ReadState(const Frame& frame) {
  // The verified frame decides, because a weapon that is missing only from a predicted frame may
  // turn out to be there after all.
  if (!_game->VerifiedFrame().Exists(_entityRef)) {
    UnSet();
    return false;
  }
  const auto* const weapon = frame.Get<Weapon>(_entityRef);
  const auto* const turret = frame.Get<Turret>(_entityRef);
  if (!weapon || !turret) return false;
  // The configuration can change while the weapon stays the same entity, so it is looked up again
  // when the id differs.
  if (!_conf || _conf->Id() != weapon->assetConfId.id) _conf = frame.Find(weapon->assetConfId);

  const auto* const hull = _hull ? frame.Get<Transform3D>(weapon->owner) : nullptr;
  // Removes the hull's rotation: with the hull at a yaw of 90 and the turret at 120 in the world,
  // 30 remains. Without a hull the world rotation is used.
  const auto onHull =
      (hull ? ToQuaternion(hull->rotation).Inverse() : Quaternion()) * ToQuaternion(turret->WorldRotation());
  Aim aim{onHull * Quaternion::FromAxis(kVectorUp, _defaultYAngle), ToFloat(turret->barrelRotation)};
  // On the first read both aims become equal, and the turret doesn't swing in from an old
  // direction.
  if (_tick < 0) _aimNow = aim;
  _aimBefore = _aimNow;
  // Weapons don't aim in predicted ticks. One that has no target is carried along.
  if (frame.IsPredicted() && !weapon->target) aim = _aimNow;
  // If the turret is 60 degrees off, it goes 20/60 or a third of the way in this tick, and reaches
  // a target at rest in three ticks. The barrel isn't limited.
  if (IsFar(_aimNow.turret, aim.turret))
    aim.turret = Slerp(_aimNow.turret, aim.turret, kMostTurn / Angle(_aimNow.turret, aim.turret));
  _aimNow = aim;
  _tick = frame.Number();
  UpdateInternal(frame, *weapon);
  return true;
}

// The aim is kept relative to the hull and blended between ticks, so that the turret moves as smoothly as the hull.
void WeaponView::TurnTurret() {
  // With yaws of 10 and 20 and a progress of 0.25 the turret stands at 12.5, so the picture trails
  // the latest tick.
  const auto part = ToFloat(_game->TickProgress());
  if (_turretBase)
    _turretBase->SetRotation((_hull ? _hull->Rotation() : Quaternion()) *
                             Lerp(_aimBefore.turret, _aimNow.turret, part));
  if (_turretBarrels)
    _turretBarrels->SetLocalRotation(Quaternion::FromAxis(kVectorRight, Lerp(_aimBefore.barrel, _aimNow.barrel, part)));
}

WeaponStats WeaponView::Stats() const {
  const auto* const weapon = _game ? _game->PredictedFrame().Get<Weapon>(_entityRef) : nullptr;
  return weapon ? weapon->data : WeaponStats();
}

float WeaponView::GetTurretOrientation() const { return _turretBase ? _turretBase->LocalAngles().y : 0; }

// Shots from the windows of a house are seen although the shooter isn't.
bool WeaponView::IsSeen() const {
  if (!_owner || _owner->IsOwnedByTeam() || _owner->IsVisibleOnMap()) return true;
  const auto unit = _owner->As<UnitView>();
  return unit && unit->IsDetected();
}

Ref<effects::Muzzle> WeaponView::GetMuzzle() {
  // The check comes before the counter is advanced, so hidden shots don't use up a fire point.
  if (_firePoints.empty() || !IsSeen()) return nullptr;
  const auto point = _firePoints[_nextFirePoint++ % _firePoints.size()];
  // A flash without a parent stays where the shot was fired while the weapon moves on. Position
  // and rotation are set below in either case.
  const auto muzzle = Spawn(_muzzle, _spawnMuzzleGlobal ? nullptr : point);
  if (!muzzle) return nullptr;
  muzzle->GetTransform()->SetPosition(point->Position());
  muzzle->GetTransform()->SetRotation(point->Rotation());
  return muzzle;
}

void WeaponView::OnFireSim(const EventOnWeaponFire& /*event*/) {
  OnFire();
  // Shots depend on the camera and not on IsSeen, so a shooter that shows no flash can still be
  // heard. Reloading is heard only from a weapon that is seen.
  if (_audio && camera::CameraExtensions::IsObjectOnScreen(GetTransform()->Position(), true)) _audio->PlayShot();
}

void WeaponView::OnReloadStart(const EventOnWeaponReloadStart& /*event*/) {
  if (_audio && IsSeen()) _audio->PlayReloading();
}

void WeaponView::OnReloadFinish(const EventOnWeaponReloadFinish& /*event*/) {
  if (_audio && IsSeen()) _audio->PlayReloadingFinish();
}

void CannonView::Visit(Fields& fields) {
  WeaponView::Visit(fields);
  fields("_animator", _animator);
}

void CannonView::OnFire() {
  if (const auto muzzle = GetMuzzle()) muzzle->Play();
  if (!_animator) return;
  _animator->Orientation = GetTurretOrientation();
  _animator->PlayShot();
}

void SmallArmsView::Initialize() {
  WeaponView::Initialize();
  _events.On<&SmallArmsView::OnHit>(Entity());
}

// The flash is tied to the hit and not to the shot, because the muzzle needs the point that was
// struck.
void SmallArmsView::OnHit(const EventOnSmallArmsHit& event) {
  if (const auto muzzle = GetMuzzle())
    muzzle->Play(effects::HitInfo{event.tag, ToVector3(event.hitPoint), event.entityCollision});
}

void FlamethrowerView::Visit(Fields& fields) {
  WeaponView::Visit(fields);
  fields("_fireEffect", _fireEffect);
}

void FlamethrowerView::UnSet() {
  // Also resets the status, so the next binding starts from a flame that is off.
  SetFiring(false);
  WeaponView::UnSet();
}

void FlamethrowerView::UpdateInternal(const Frame& frame, const Weapon& weapon) {
  const auto isFiring = weapon.data.fireTime > 0 && !weapon.disabled && IsSeen();
  // A range of 34 is twice kFlameRange and gives a multiplier of 18.5. It is set before the effect
  // starts and follows the range while firing goes on.
  if (isFiring && _fireEffect && Conf())
    _fireEffect->Settings.SpeedMultiplier =
        ToFloat(Conf()->GetFireRange(frame, weapon.owner)) / kFlameRange * kFlameSpeed;
  // Effect and sound change only with the status. Otherwise they would be started anew in every
  // tick.
  if (isFiring == _lastFiringStatus) return;
  SetFiring(isFiring);
  if (_audio) isFiring ? _audio->PlayLoop() : _audio->PlayLoopFinish();
}

void FlamethrowerView::SetFiring(bool isFiring) {
  _lastFiringStatus = isFiring;
  if (_fireEffect) isFiring ? _fireEffect->Play() : _fireEffect->Stop();
}

void WeaponOwnerView::Visit(Fields& fields) { fields("_unitFireRange", _unitFireRange); }

void WeaponOwnerView::Initialize(Session& game, EntityRef owner) {
  // Has to come before the subscription, since it clears the events as well as the old views.
  DeinitWeaponsViews();
  _events.On<&WeaponOwnerView::OnWeaponsChanged>(owner);
  BindWeapons(game, owner);
}

void WeaponOwnerView::OnWeaponsChanged(const EventOnDamagerWeaponsChanged& event) {
  BindWeapons(*event.session, event.entity);
}

void WeaponOwnerView::BindWeapons(Session& game, EntityRef owner) {
  const auto& frame = game.PredictedFrame();
  if (_unitFireRange) _unitFireRange->UpdateSettings(GetMainFireRange(frame, owner), UnitRangeType::Fire);
  const auto* const damager = frame.Get<Damager>(owner);
  if (!damager) return;
  const auto weapons = frame.Resolve(damager->weapons);
  // Collected anew each time, because other parts of the model may be active after a change of
  // weapons.
  _views.clear();
  CollectOwn(*GetTransform(), Search::ActiveOnly, _views);
  // A view whose index has no weapon stays as it is: with two weapons, only the indices 0 and 1
  // are bound.
  for (const auto& view : _views)
    if (view->Index < weapons.Count() && frame.Has<Weapon>(weapons[view->Index])) view->Set(game, weapons[view->Index]);
}

void WeaponOwnerView::DeinitWeaponsViews() {
  _events.Clear();
  // A view may have been destroyed with its part of the model since it was collected.
  for (const auto& view : _views)
    if (view) view->UnSet();
  _views.clear();
}

void WeaponOwnerView::SetActiveFireRangeView(bool isVisible) {
  if (_unitFireRange) _unitFireRange->SetActive(isVisible);
}

}  // namespace game::views
