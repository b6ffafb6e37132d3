// The views of fire, gas and other places that harm whoever enters them.
#pragma once

#include <vector>

#include "battle/views/battle_entity_view.h"
#include "battle/views/view_contracts.h"

namespace game {
class ObjectRenderer;
class ParticleSystem;
}  // namespace game
namespace game::effects {
class VFX;
}

namespace game::views {

// The mark on the ground that shows how far a zone reaches. It fades in and out.
class AoeIndicatorEffect final : public Component {
 public:
  void Play(const Frame& frame, EntityRef entity);
  void Stop();

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  void Configure(const Frame& frame, EntityRef entity);

  Ref<ParticleSystem> _aoeEffect;
  Ref<ObjectRenderer> _aoeEffectRenderer;
  float _fadeInDuration = 0;
  float _fadeOutDuration = 0;
  float _targetAlpha = 1;

  float _time = 0;  // since the fade began
  bool _isFadingOut = false;
};

// After the zone has ended its effects die out, and only then does the view go back to the pool.
class BaseVoidZoneView : public BattleEntityView, public IPooledView {
 public:
  void Visit(Fields& fields) override;

 protected:
  BaseVoidZoneView() : BattleEntityView(Disposal::Manual) {}

  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void OnBattleStateTick(Session& game, const Frame& frame) override;
  // When the local player's team begins or ceases to see the zone.
  virtual void UpdateVisualsByDetection(Session& /*game*/, bool /*isDetected*/) {}

 private:
  bool _isDetected = false;
  float _returnToPoolDelay = 20;
  Ref<AoeIndicatorEffect> _aoeIndicatorEffect;
  Ref<Transform> _scaledToZone;  // takes the zone's diameter as its scale
};

class DefaultVoidZoneView : public BaseVoidZoneView {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;

 private:
  Ref<effects::VFX> _vfx;
};

// Has one effect for the local player's team and one for the enemy.
class OwnerDifferedVoidZoneView final : public BaseVoidZoneView {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;

 private:
  Ref<effects::VFX> _allyVfx;
  Ref<effects::VFX> _enemyVfx;
  Ref<effects::VFX> _currentOwnerVfx;
};

// Its particles last as long as the zone does.
class ThermiteMixtureVoidZoneView final : public DefaultVoidZoneView {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;

 private:
  float _addLifeTimeAddition = 3;
  std::vector<Ref<ParticleSystem>> _addLifetimeParticles;
  std::vector<Ref<ParticleSystem>> _addDurationParticles;
};

}  // namespace game::views
