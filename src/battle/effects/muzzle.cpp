/*
 * Plays the flash of a shot and, for small arms, sends a tracer to the point that was hit.
 * SmallArmsMuzzle takes a bullet from the pool, moves it to the muzzle and then fires it, in that
 * order, since Fire reads the start, the distance and the direction from where the bullet stands.
 * The bullet then finds its place in each frame from the time since the launch.
 */
#include "battle/effects/muzzle.h"

#include "battle/camera/camera_extensions.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/particle_system.h"

namespace game::effects {

void Muzzle::Play() {
  for (const auto& system : _particleSystems) system->Restart();
  // The time of release follows the main system alone, however long the listed ones run.
  EndTime = GameTime::Now() + _particleSystem->Settings.Duration;
  if (_shake && camera::CameraExtensions::IsObjectOnScreen(GetTransform()->Position(), true))
    camera::CameraExtensions::Shake();
}

void Muzzle::Visit(Fields& fields) {
  PlayableParticlesVFX::Visit(fields);
  fields("_particleSystems", _particleSystems);
  fields("_shake", _shake);
}

void Muzzle::Validate() {
  PlayableParticlesVFX::Validate();
  FindParticleSystems(*this, _particleSystems);
}

void SmallArmsBullet::Fire(const HitInfo& hitInfo) {
  _hitInfo = hitInfo;
  _startPosition = GetTransform()->Position();
  _distanceToTarget = Distance(_startPosition, hitInfo.Target);
  _startTime = GameTime::Now();
  GetTransform()->LookAt(hitInfo.Target);
}

void SmallArmsBullet::Visit(Fields& fields) {
  fields("speed", speed);
  fields("_collisionExplosion", _collisionExplosion);
}

void SmallArmsBullet::OnFrame() {
  const auto travelled = static_cast<float>(GameTime::Now() - _startTime) * speed;
  GetTransform()->SetPosition(_startPosition + GetTransform()->Forward() * travelled);
  // Checked after the move, so the bullet can pass its target by up to one frame's travel: at 100
  // metres a second and 0.02 seconds a frame, by 2 metres. The explosion goes by the stored hit
  // instead.
  if (travelled < _distanceToTarget) return;
  _collisionExplosion.Show(_hitInfo, {}, false);
  GameObjectPool::Release(this, false);
}

void SmallArmsMuzzle::Play(const HitInfo& hitInfo) {
  if (const auto pool = GameObjectPool::Instance; pool && bullet) {
    const auto flying = pool->Create(bullet);
    flying->GetTransform()->SetPosition(GetTransform()->Position());
    flying->Fire(hitInfo);
  }
  // The flash plays even where there is no pool or no bullet.
  Play();
}

void SmallArmsMuzzle::Visit(Fields& fields) {
  Muzzle::Visit(fields);
  fields("bullet", bullet);
}

}  // namespace game::effects
