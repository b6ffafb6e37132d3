/*
 * Drives what is seen, heard and felt of a projectile from launch to impact. PredictedPlace holds
 * it at a foreseen hit point until the verified frame catches up, and a collision or destruction
 * event sends the view back to the pool. The artillery variant starts hidden and is revealed at
 * once for the player's own team, or else when its place is out of the fog. Its trail is spawned
 * on that reveal and detached at the end, to fade by itself.
 */
#include "battle/views/projectile_view.h"

#include "battle/views/fog_of_war.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/audio/sound.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/line_renderer.h"
#include "services/app/taptic_manager.h"
#include "simulation/flow/players.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/projectile.h"
#include "simulation/weapons/projectile_hit.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"

namespace game::views {

using namespace simulation;

// A pooled trail still holds the points of its last flight, which would be drawn as a streak to
// the new place.
void ProjectileTrail::Activate() { GetComponent<TrailRenderer>()->Clear(); }

void ProjectileTrail::LeaveBehind() {
  // Hung below the pool, the trail no longer follows the shell's object when that is released.
  if (GameObjectPool::Instance) GetTransform()->SetParent(GameObjectPool::Instance->GetTransform());
  ReleaseAfter(GetComponent<TrailRenderer>()->Time).Forget();
}

Task<> ProjectileTrail::ReleaseAfter(float seconds) {
  co_await DelaySeconds(seconds, DestroyToken());
  GameObjectPool::Release(this, true);
}

void ProjectileView::Visit(Fields& fields) {
  BattleEntityView::Visit(fields);
  fields("_collisionExplosion", _collisionExplosion);
  fields("_emitter", _emitter);
  fields("_tapticConfiguration", _tapticConfiguration);
}

void ProjectileView::OnEntityRefInstantiated(Session& /*game*/) {
  _events.On<&ProjectileView::OnProjectileCollision>(Entity());
  _events.On<&ProjectileView::OnProjectileDestroyed>(Entity());
  if (_emitter) _emitter->Play();
  // The view is pooled, so a hit foreseen in an earlier flight must not pin the new one.
  _awaitedHit.reset();
}

// Without its tick's inputs a shell hits nothing, and would fly through its target.
FPVector3 ProjectileView::PredictedPlace(const Frame& frame, FPVector3 place) {
  // A hit foreseen for tick 120 is held until the verified frame is at 120 or later. From then on
  // the prediction is worked out afresh.
  if (_awaitedHit && Game()->VerifiedFrame().Number() >= _hitTick) _awaitedHit.reset();
  const auto* const projectile = _awaitedHit ? nullptr : frame.Get<Projectile>(Entity());
  if (!projectile) return _awaitedHit.value_or(place);
  // Steps back by one tick to get the segment flown: at x = 20 with velocity 100 and a tick of
  // 0.05 s, it runs from 15 to 20.
  const auto start = place - projectile->kinematicBody.Velocity * frame.DeltaTime();
  lockstep::Hit hit;
  if (!FindStandingHit(frame, start, place, hit) || FliesThrough(frame, *projectile, hit) ||
      IsInSameTeam(frame, hit.entity, projectile->unit))
    return place;
  _hitTick = frame.Number();
  return _awaitedHit.emplace(hit.point);
}

void ProjectileView::SpawnExplosion(const EventOnProjectileCollision& event, bool showAoe) {
  const auto point = ToVector3(event.hitPoint);
  _collisionExplosion.Show({event.tag, point, event.entityCollision},
                           {showAoe, showAoe ? ToFloat(event.damageRadius) : 0}, false);
  if (_tapticConfiguration) TapticManager::PlayTaptic(*_tapticConfiguration, GetTransform()->Position());
}

void ArtilleryProjectileView::Visit(Fields& fields) {
  ProjectileView::Visit(fields);
  fields("standartView", _standartView);
  fields("disarmedView", _disarmedView);
  fields("trail", _trail);
}

void ArtilleryProjectileView::SetDisarmed(bool isDisarmed) {
  SetVisible(_standartView, !isDisarmed);
  SetVisible(_disarmedView, isDisarmed);
}

void ArtilleryProjectileView::OnEntityRefInstantiated(Session& game) {
  ProjectileView::OnEntityRefInstantiated(game);
  _isRevealed = false;
  SetVisible(_standartView, false);
  SetVisible(_disarmedView, false);
  const auto* const projectile = Read<Projectile>();
  // Without a projectile or a PlayerComponent on its unit there is no shooter, and the shell stays
  // hidden until the fog check reveals it.
  const auto* const shooter = projectile ? game.VerifiedFrame().Get<PlayerComponent>(projectile->unit) : nullptr;
  if (shooter && IsOwnTeam(battle::GetOwnerType(game, shooter->value))) Reveal();
}

void ArtilleryProjectileView::OnBattleStateTick(Session& /*game*/, const Frame& /*frame*/) {
  // Reveal runs once per flight, so a shell that flies back into the fog stays drawn and gets no
  // second trail.
  if (!_isRevealed && FoWController::IsRevealed(GetTransform()->Position())) Reveal();
  const auto* const projectile = Read<Projectile>();
  if (_isRevealed && projectile && _standartView)
    _standartView->SetRotation(LookRotation(ToVector3(projectile->kinematicBody.Velocity)));
}

void ArtilleryProjectileView::Reveal() {
  _isRevealed = true;
  SetDisarmed(false);
  _currentTrail = Spawn(_trail, GetTransform());
}

void ArtilleryProjectileView::OnEntityRefDestroyed(Session& /*game*/) {
  if (const auto trail = std::exchange(_currentTrail, nullptr)) trail->LeaveBehind();
}

void ArtilleryProjectileView::OnProjectileCollision(const EventOnProjectileCollision& event) {
  const auto& frame = Game()->PredictedFrame();
  const auto* const weapon = frame.Get<Weapon>(event.weapon);
  // If the weapon has left the frame the cast yields null, and the explosion is shown without its
  // area.
  const auto* const artillery = dynamic_cast<const IArtilleryData*>(weapon ? frame.Find(weapon->assetConfId) : nullptr);
  // Moves first, because SpawnExplosion takes the place of the haptic pulse from the transform and
  // not from the event.
  GetTransform()->SetPosition(ToVector3(event.hitPoint));
  if (_isRevealed || FoWController::IsRevealed(ToVector3(event.hitPoint)))
    SpawnExplosion(event, artillery && artillery->ShowAoe());
  BackToPool();
}

}  // namespace game::views
