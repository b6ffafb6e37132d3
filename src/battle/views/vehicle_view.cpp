/*
 * Turns the state of a simulated vehicle into moving tracks, exhaust, engine sound, soot and a
 * burning wreck. UpdateInternal reads a Drive from the last movement stats and feeds smoke, sound
 * and dependers with it at once, while OnFrame keeps turning the tracks by the stored copy.
 * Parts() picks the skin's parts or the view's own, so a change of skin or of life must go through
 * UpdateVisual to bring them up to date. As views are pooled, binding to an entity resets drive,
 * engine and look. TankView adds a signed speed, death poses and a cover plate.
 */
#include "battle/views/vehicle_view.h"

#include "battle/contracts/battle_hud.h"
#include "battle/effects/explosion.h"
#include "battle/effects/vehicle_fire.h"
#include "battle/views/tank_animation.h"
#include "battle/views/view_helpers.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/mesh_renderer.h"
#include "platform/world/particle_system.h"
#include "services/audio/entity_audio.h"
#include "simulation/covers/cover.h"
#include "simulation/movement/movable_data.h"
#include "simulation/squads/unit.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<VehicleView> s_log;

// Puffs a second. An engine smokes most when it pulls away.
constexpr float kEngineSmokesRateMax = 5;
constexpr float kEngineStartSmokesRateMax = 10;

// Speeds are parts of the maximum. At speed 0.2 without turning this gives 0.1 * 5 + 0.8 * 10 =
// 8.5, at full speed only 2.5. The start term is left out at a standstill, or a parked vehicle
// would smoke most.
float ExhaustRate(const Drive& drive) {
  const auto start = drive.speed > 0 ? (1 - drive.speed) * kEngineStartSmokesRateMax : 0;
  return (drive.speed + drive.rotationSpeed) / 2 * kEngineSmokesRateMax + start;
}

}  // namespace

void KubelWagenDriver::Visit(Fields& fields) { fields("_animator", _animator); }

void KubelWagenDriver::OnEnable() {
  // Flag and trigger must agree: a driver disabled while driving would otherwise keep true and get
  // no "Drive" at the next start.
  _isDrive = false;
  _animator->SetTrigger("Idle");
}

void KubelWagenDriver::UpdateView(float speedPercent) {
  const auto isDrive = speedPercent > 0;
  if (std::exchange(_isDrive, isDrive) != isDrive) _animator->SetTrigger(isDrive ? "Drive" : "Idle");
}

void VehicleParts::Visit(Fields& fields) {
  fields("_tracks", tracks);
  fields("_fireVFX", fire);
  fields("_hideOnDeath", hideOnDeath);
}

void VehicleSkin::Visit(Fields& fields) {
  UnitSkin::Visit(fields);
  Parts.Visit(fields);
}

void TankSkin::Visit(Fields& fields) {
  VehicleSkin::Visit(fields);
  fields("_animator", Animator);
}

void VehicleView::Visit(Fields& fields) {
  UnitView::Visit(fields);
  _ownParts.Visit(fields);
  fields("_smokeReference", _smokeReference);
  fields("_smokePoints", _smokePoints);
  fields("_deathVfx", _deathVfx);
  fields("_engineAudio", _engineAudio);
  fields("_viewDependers", _viewDependers);
}

void VehicleView::OnWake() {
  UnitView::OnWake();
  _ownParts.tracks.Init();
}

void VehicleView::OnFrame() {
  // IsAlive() has to come first, as it also checks that Game() isn't null.
  if (IsAlive() && IsDrawn() && IsInBattleState(Game()->VerifiedFrame()))
    Parts().tracks.Update(_drive, GameTime::Delta());
}

void VehicleView::OnDisable() {
  if (Parts().fire) Parts().fire->RemoveFires();
}

void VehicleView::OnEntityRefInstantiated(Session& game) {
  UnitView::OnEntityRefInstantiated(game);
  for (const auto& point : _smokePoints) {
    const auto smoke = Spawn(_smokeReference, point);
    // Spawn gives null without a template or a pool; UpdateEngine uses the smokes unchecked, so
    // none may get in here.
    if (smoke) _smokes.push_back(smoke);
  }
  // The drive of the previous entity would turn the tracks until the first update. The engine is
  // stopped after the smokes are spawned, so that it reaches them too.
  _drive = {};
  UpdateEngine(false, _drive);
  UpdateVisual();
}

void VehicleView::OnEntityRefDestroyed(Session& game) {
  UnitView::OnEntityRefDestroyed(game);
  for (auto& smoke : _smokes) Despawn(smoke);
  _smokes.clear();
}

void VehicleView::ApplySkin(Ref<UnitSkin> skin) {
  // Must be set before Parts() is called. With null, the view's own parts come back into use and
  // are initialized again.
  _currentVehicleSkin = skin ? skin->As<VehicleSkin>() : nullptr;
  Parts().tracks.Init();
  UpdateVisual();
}

// Makes it look alive or wrecked, as it is.
void VehicleView::UpdateVisual() {
  auto& parts = Parts();
  UpdateTexture();
  // Removed before new ones are made, so that a skin put on a wreck doesn't add a second set of
  // fires.
  if (parts.fire) parts.fire->RemoveFires();
  if (parts.fire && IsDead() && IsDrawn()) parts.fire->CreateFires(true);
  for (const auto& part : parts.hideOnDeath) {
    if (!part) s_log.Error("Null reference in HideOnDeath list. Need to fix");
    SetVisible(part, !IsDead());
  }
  if (IsDead()) return;
  parts.tracks.Clear();
  parts.tracks.ShowTreadMarks(false);
}

void VehicleView::UpdateTexture() {
  // At 75 percent health the factor is 0.25. A wreck is fully sooty, whatever its health says.
  const auto factor = IsDead() ? 1 : Clamp01(1 - GetHealthPercentage());
  for (const auto& renderer : RenderersList())
    if (renderer) renderer->Properties.Set(properties::kDamageFactor, factor);
}

// Gives a zero Drive for a dead or standing vehicle. Speed and rotation are magnitudes measured
// against the forward maxima: a moveSpeed of -3 with a maximum of 6 becomes 0.5, and only
// isReversing tells the direction. Steering keeps its sign and is measured against the maximum of
// the direction driven.
Drive VehicleView::ReadDrive(const Frame& frame) const {
  const auto& stats = Movable().stats;
  const auto* const data = frame.Find(Movable().assetMovable);
  if (!data || !IsAlive() || (stats.movement.moveSpeed == 0 && stats.movement.rotationSpeed == 0)) return {};
  const auto turn = stats.movement.rotationSpeed;
  return {.speed = Ratio(Abs(stats.movement.moveSpeed), data->forwardMovement.GetMaxSpeed(frame, Entity())),
          .rotationSpeed = Ratio(Abs(turn), data->forwardMovement.GetRotationMaxSpeed(frame, Entity())),
          .steering = Ratio(turn, data->MovementDataOf(!stats.moveBackward).GetRotationMaxSpeed(frame, Entity())),
          .isReversing = stats.moveBackward};
}

// Exhaust, engine and tread marks would give a hidden vehicle away.
void VehicleView::UpdateInternal(const Frame& frame, bool isVisible) {
  // Vehicles of the team count as seen even when a cover hides them from the map.
  const auto isSeen = isVisible && (IsVisibleOnMap() || IsOwnedByTeam());
  _drive = isVisible ? ReadDrive(frame) : Drive();
  Parts().tracks.ShowTreadMarks(isSeen);
  UpdateEngine(isSeen && IsAlive(), _drive);
  // Dependers of an undrawn vehicle keep their last state and catch up at the next visible update.
  if (!isVisible) return;
  for (const auto& depender : _viewDependers) depender->UpdateView(_drive.speed);
}

void VehicleView::UpdateEngine(bool isRunning, const Drive& drive) {
  for (const auto& smoke : _smokes) {
    auto& particles = *smoke->SmokeMainParticleSystem();
    particles.Settings.Rate = ExhaustRate(drive);
    // Play and Stop are called only when the state differs, so a running smoke isn't started anew
    // in every update.
    if (isRunning != particles.IsPlaying()) isRunning ? smoke->Play() : smoke->Stop();
  }
  if (!_engineAudio) return;
  _engineAudio->SetEnabled(isRunning);
  if (isRunning) _engineAudio->UpdateEngineAudio(drive.speed, drive.rotationSpeed);
}

void VehicleView::OnDamage(int damage) {
  UnitView::OnDamage(damage);
  UpdateTexture();
}

void VehicleView::OnHeal() {
  UnitView::OnHeal();
  UpdateTexture();
}

// IsDead() must already be true here, since UpdateVisual chooses between the living look and the
// wreck by it.
void VehicleView::DeathFX(DamageType /*damageType*/, const Vector3& /*damageSourcePosition*/) {
  UpdateVisual();
  UpdateEngine(false, {});
  if (_deathVfx && IsDrawn()) effects::VFXContainer::SpawnEffect(*_deathVfx, {}, GetTransform()->Position(), {});
}

void TankView::Visit(Fields& fields) {
  VehicleView::Visit(fields);
  fields("_animator", _animator);
  fields("_carrierAnimationDisplayer", _carrierAnimationDisplayer);
}

void TankView::OnEntityRefInstantiated(Session& game) {
  VehicleView::OnEntityRefInstantiated(game);
  // Undoes what OnEntityRefDestroyed did to the pooled animator and clears the turret pose of the
  // previous tank.
  if (const auto animator = AnimatorController()) {
    animator->SetEnabled(true);
    animator->ResetTurret();
  }
  if (const auto hud = battle::IBattleHud::Find(); hud && Read<Cover>()) hud->AddCoverPlate(game, *this);
  if (const auto* const unit = Read<Unit>(); unit && _carrierAnimationDisplayer)
    _carrierAnimationDisplayer->Initialize(unit->squad);
}

void TankView::OnEntityRefDestroyed(Session& game) {
  VehicleView::OnEntityRefDestroyed(game);
  if (const auto animator = AnimatorController()) animator->SetEnabled(false);
  // Asked for every tank, with or without a plate, rather than reading Cover from an entity that
  // is going away.
  if (const auto hud = battle::IBattleHud::Find()) hud->RemoveCoverPlate(*this);
  if (_carrierAnimationDisplayer) _carrierAnimationDisplayer->Uninitialize();
}

void TankView::UpdateInternal(const Frame& frame, bool isVisible) {
  VehicleView::UpdateInternal(frame, isVisible);
  const auto animator = AnimatorController();
  const auto* const data = isVisible && animator ? frame.Find(Movable().assetMovable) : nullptr;
  if (!data) return;
  const auto speed = Movable().stats.movement.moveSpeed;
  // Unlike Drive::speed this is signed, and each direction has its own maximum: -2 with a backward
  // maximum of 4 gives -0.5.
  animator->Speed =
      speed == 0 ? 0
                 : std::clamp(Ratio(speed, data->MovementDataOf(speed > 0).GetMaxSpeed(frame, Entity())), -1.0f, 1.0f);
}

void TankView::DeathFX(DamageType damageType, const Vector3& damageSourcePosition) {
  if (const auto animator = AnimatorController()) animator->TriggerDeath(damageType);
  VehicleView::DeathFX(damageType, damageSourcePosition);
}

void TankView::ApplySkin(Ref<UnitSkin> skin) {
  VehicleView::ApplySkin(skin);
  _tankSkin = skin ? skin->As<TankSkin>() : nullptr;
  // The animator of a skin put on a wreck has missed the death. The real damage type isn't stored,
  // so an explosion stands in for it.
  if (const auto animator = AnimatorController(); animator && IsDead()) animator->TriggerDeath(DamageType::Explosion);
}

}  // namespace game::views
