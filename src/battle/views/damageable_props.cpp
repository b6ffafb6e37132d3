/*
 * Breaks scenery along two separate paths. DamageablePropsView compares the parts still standing
 * with the share of health left on each frame, and knocks off one at a time until they agree;
 * death is handled once. DamageablePropsController deals with props known by a collider index: hit
 * events and the simulation's record of destroyed props both lead to Break, where _destroyedProps
 * lets each index through once.
 */
#include "battle/views/damageable_props.h"

#include <algorithm>

#include "battle/effects/destroy_part.h"
#include "battle/effects/vfx.h"
#include "battle/land/map_land.h"
#include "battle/views/view_contracts.h"
#include "battle/views/view_helpers.h"
#include "platform/core/random.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/collider.h"
#include "platform/world/mesh_renderer.h"
#include "simulation/flow/globals.h"

namespace game::views {
namespace {

using effects::DestroyPart;

constexpr float kRigidbodyLifetime = 3;

Ref<RigidBody> AddBody(const SceneObject& object, float mass) {
  const auto body = object.GetGameObject()->AddComponent<RigidBody>();
  body->Mass = mass;
  return body;
}

}  // namespace

void DamageablePropsView::Visit(Fields& fields) {
  BattleEntityView::Visit(fields);
  fields("partDestroyEffect", _partDestroyEffect);
  fields("deadDestroyEffect", _deadDestroyEffect);
  fields("destroyTimer", _destroyTimer);
  fields("maxExplosionsPerSec", _maxExplosionsPerSec);
}

void DamageablePropsView::OnWake() {
  BattleEntityView::OnWake();
  _parts = GetComponentsInChildren<DestroyPart>();
  // The share of health is taken of this fixed count, because _parts shrinks as parts fall.
  _partsCountOnStart = static_cast<int>(_parts.size());
}

void DamageablePropsView::OnFrame() {
  const auto* const damageable = Read<simulation::Damageable>();
  if (!damageable || MaxHealth(*damageable) == 0) return;
  // _isDead lets later frames pass this line, so the parts that are left still fall, one a frame,
  // while the component can be read.
  if (!_isDead && !IsAlive(*damageable)) return ProcessDeath();
  // With 9 parts, half the health gives 4.5, rounded down to 4, so parts fall until 4 stand.
  const auto standing = std::floor(ToFloat(damageable->health / MaxHealth(*damageable) * _partsCountOnStart));
  if (!_parts.empty() && static_cast<float>(_parts.size()) > standing) KnockOffPart();
}

void DamageablePropsView::ProcessDeath() {
  _isDead = true;
  SpawnAt(_deadDestroyEffect, GetTransform()->Position());
  for (const auto& processor : GetComponents<IAfterDeathProcessorView>()) processor->OnAfterDeathProcess();
}

void DamageablePropsView::KnockOffPart() {
  // min_element takes the first of equal priorities, so shuffling beforehand makes the choice
  // among them random.
  std::ranges::shuffle(_parts, game::Random());
  const auto next = std::ranges::min_element(_parts, {}, [](const auto& part) { return part->priority; });
  // Copied out first, since erase invalidates the iterator.
  const auto part = *next;
  _parts.erase(next);
  // Hands what hangs below the part to the prop, so that nested parts don't fly off or get
  // destroyed with it.
  for (const auto& below : part->GetComponentsInChildren<Transform>()) below->SetParent(GetTransform());
  part->DestroyAfter(_destroyTimer);

  const auto renderer = part->GetComponent<ObjectRenderer>();
  // MayExplode counts every call, so it is asked only when there is an effect to show.
  if (_partDestroyEffect && MayExplode())
    SpawnAt(_partDestroyEffect, renderer ? renderer->WorldBounds().center : part->GetTransform()->Position());
  if (part->destroyEffect == DestroyPart::DestroyEffect::FlyAway)
    AddBody(*part, 50)->AddForce(kVectorUp * 5, ForceMode::Acceleration);
  else if (renderer)
    renderer->SetEnabled(false);
}

bool DamageablePropsView::MayExplode() {
  if (GameTime::Now() > _windowEnd) {
    _windowEnd = GameTime::Now() + 1;
    _explosionsInWindow = 0;
  }
  // Compares before counting up: with a limit of 3, calls that find 0, 1 and 2 pass and the fourth
  // is refused, until a call after the second is over opens a new window.
  return _explosionsInWindow++ < _maxExplosionsPerSec;
}

void DamageablePropsController::Visit(Fields& fields) { fields("_force", _force); }

void DamageablePropsController::OnWake() {
  auto& events = *lockstep::SessionRunner::Events();
  events.Subscribe(this, &DamageablePropsController::OnHitProp);
  events.started.Subscribe(this, &DamageablePropsController::OnResynced);
  events.resynced.Subscribe(this, &DamageablePropsController::OnResynced);
}

void DamageablePropsController::OnHitProp(const simulation::EventOnHitProp& event) {
  Break(event.colliderIndex, ToVector3(event.shooterPosition));
}

// What was shot down before this client joined mustn't stand.
void DamageablePropsController::OnResynced(Session& game) {
  const auto& frame = game.VerifiedFrame();
  // The shooter is unknown here, and the zero vector makes Break throw the prop straight up.
  for (const auto [index, isDestroyed] : frame.Resolve(frame.Globals<simulation::Globals>().destroyedProps))
    if (isDestroyed) Break(index, {});
}

void DamageablePropsController::Break(int colliderIndex, const Vector3& shooterPosition) {
  const auto prop = land::MapLand::ColliderObject(colliderIndex);
  // The insertion fails for an index that is already broken, so a resync after a hit doesn't throw
  // the prop again.
  if (!prop || !_destroyedProps.insert(colliderIndex).second) return;
  const auto position = prop->GetTransform()->Position();
  const auto direction = shooterPosition == Vector3() ? kVectorUp : DirectionOf(position - shooterPosition);
  for (const auto& renderer : prop->GetComponentsInChildren<MeshRenderer>()) {
    if (prop->Tag == "HideableProp") {
      renderer->SetEnabled(false);
    } else if (prop->Tag == "DamageableProp") {
      const auto body = AddBody(*renderer, 1);
      body->AddForce(direction * _force);
      // Removes the body alone; the mesh stays where it has come to rest.
      Destroy(body, kRigidbodyLifetime);
    }
  }
}

}  // namespace game::views
