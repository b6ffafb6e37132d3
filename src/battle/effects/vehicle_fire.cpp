/*
 * Burns fires for a limited time and manages those on a wreck. VehicleFire takes a fire from the
 * pool for each point, turns them on or off together and gives them back. CreateFires adds to its
 * list, so RemoveFires belongs between two calls of it, or each point would carry two fires.
 */
#include "battle/effects/vehicle_fire.h"

#include "framework/scene/view_extensions.h"
#include "platform/tasks/frame_loop.h"

namespace game::effects {

void Fire::Activate() {
  // A pooled object keeps its fields from the last use; without this a burnt-out fire would stop
  // in its first frame.
  _burntTime = 0;
  _isPlaying = false;
}

void Fire::Play() {
  PlayablePoolVFX::Play();
  _isPlaying = true;
}

void Fire::Stop() {
  PlayablePoolVFX::Stop();
  _isPlaying = false;
}

void Fire::Visit(Fields& fields) {
  PlayablePoolVFX::Visit(fields);
  fields("LifeTime", LifeTime);
}

void Fire::OnFrame() {
  if (!_isPlaying) return;
  _burntTime += GameTime::Delta();
  // Stop leaves the burnt time alone: a fire stopped after 10 of 30 seconds has 20 left when it is
  // played again.
  if (_burntTime >= LifeTime) Stop();
}

void Smoke::Visit(Fields& fields) {
  PlayablePoolVFX::Visit(fields);
  fields("_smokeMainParticleSystem", _smokeMainParticleSystem);
}

void Smoke::Validate() {
  PlayablePoolVFX::Validate();
  if (!_smokeMainParticleSystem && !_particleSystems.empty()) _smokeMainParticleSystem = _particleSystems.front();
}

void VehicleFire::CreateFires(bool isEnabled) {
  const auto pool = GameObjectPool::Instance;
  if (!pool || !_fireReference) return;
  for (const auto& point : _firePoints) {
    const auto transform = _fires.emplace_back(pool->Create(_fireReference, point))->GetTransform();
    transform->SetLocalPosition({});
    transform->SetLocalRotation({});
  }
  UpdateFires(isEnabled);
}

void VehicleFire::UpdateFires(bool isEnabled) {
  for (const auto& fire : _fires) {
    // A fire may be gone before its wreck lets go of it.
    if (!fire) continue;
    SetVisible(fire, isEnabled);
    isEnabled ? fire->Play() : fire->Stop();
  }
}

void VehicleFire::RemoveFires() {
  for (const auto& fire : _fires)
    if (fire) GameObjectPool::Release(fire, false);
  _fires.clear();
}

void VehicleFire::Visit(Fields& fields) {
  fields("_fireReference", _fireReference);
  fields("_firePoints", _firePoints);
}

}  // namespace game::effects
