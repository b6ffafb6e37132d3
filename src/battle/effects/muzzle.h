// Muzzle flashes and tracers.
#pragma once

#include "battle/effects/explosion.h"

namespace game::effects {

class Muzzle : public PlayableParticlesVFX {
 public:
  void Play() override;
  virtual void Play(const HitInfo& /*hitInfo*/) { Play(); }

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;

 private:
  ParticleSystems _particleSystems;
  bool _shake = false;
};

// Flies straight to where the simulation says that the shot hit, and explodes there.
class SmallArmsBullet final : public PoolGameObject {
 public:
  float speed = 0;  // metres a second

  void Fire(const HitInfo& hitInfo);  // from where it stands
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  CollisionExplosion _collisionExplosion;
  HitInfo _hitInfo;
  double _startTime = 0;
  Vector3 _startPosition;
  float _distanceToTarget = 0;
};

class SmallArmsMuzzle final : public Muzzle {
 public:
  Ref<SmallArmsBullet> bullet;

  using Muzzle::Play;
  void Play(const HitInfo& hitInfo) override;  // launches a bullet too
  void Visit(Fields& fields) override;
};

}  // namespace game::effects
