// The views of shells, rockets and bombs. The simulation flies them; the view adds sound, trail and impact.
#pragma once

#include <optional>

#include "battle/effects/explosion.h"
#include "battle/views/battle_entity_view.h"
#include "battle/views/view_contracts.h"
#include "framework/pools/game_object_pool.h"
#include "services/app/taptic_config.h"
#include "simulation/combat/events.h"

namespace game {
class SoundEmitter;
class TrailRenderer;
}  // namespace game

namespace game::views {

// The trail of one flight. It stays behind when the shell is gone, and goes back to the pool once it has faded.
class ProjectileTrail final : public PoolGameObject {
 public:
  void LeaveBehind();

  void Activate() override;

 private:
  Task<> ReleaseAfter(float seconds);
};

class ProjectileView : public BattleEntityView, public IPooledView {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  lockstep::FPVector3 PredictedPlace(const Frame& frame, lockstep::FPVector3 place) override;
  virtual void OnProjectileCollision(const simulation::EventOnProjectileCollision& /*event*/) {}

  void SpawnExplosion(const simulation::EventOnProjectileCollision& event, bool showAoe);

 private:
  void OnProjectileDestroyed(const simulation::EventOnProjectileDestroyed& /*event*/) { BackToPool(); }

  effects::CollisionExplosion _collisionExplosion;
  Ref<SoundEmitter> _emitter;
  std::optional<TapticPattern> _tapticConfiguration;

  // Where it waits for the news that it has hit something, and since which tick.
  std::optional<lockstep::FPVector3> _awaitedHit;
  std::int32_t _hitTick = 0;
};

// An enemy's shell isn't drawn before it has left the fog.
class ArtilleryProjectileView final : public ProjectileView {
 public:
  void SetDisarmed(bool isDisarmed);

  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void OnBattleStateTick(Session& game, const Frame& frame) override;
  void OnProjectileCollision(const simulation::EventOnProjectileCollision& event) override;

 private:
  void Reveal();

  Ref<Transform> _standartView;
  Ref<Transform> _disarmedView;
  Ref<ProjectileTrail> _trail;

  Ref<ProjectileTrail> _currentTrail;
  bool _isRevealed = false;
};

}  // namespace game::views
