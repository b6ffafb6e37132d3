// Scenery that breaks. Nothing here reaches the simulation.
#pragma once

#include <set>
#include <vector>

#include "battle/views/battle_entity_view.h"
#include "platform/scene/math.h"
#include "simulation/combat/events.h"

namespace game::effects {
class DestroyPart;
class PlayableParticlesVFX;
}  // namespace game::effects

namespace game::views {

// The view of a prop with health: it loses its parts one by one, lowest priority first, as its health falls.
class DamageablePropsView final : public BattleEntityView {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  void ProcessDeath();
  void KnockOffPart();
  bool MayExplode();

  Ref<effects::PlayableParticlesVFX> _partDestroyEffect;
  Ref<effects::PlayableParticlesVFX> _deadDestroyEffect;
  float _destroyTimer = 40;  // seconds for which a fallen part lies there
  int _maxExplosionsPerSec = 3;

  std::vector<Ref<effects::DestroyPart>> _parts;
  int _partsCountOnStart = 0;
  bool _isDead = false;
  double _windowEnd = 0;
  int _explosionsInWindow = 0;
};

// Throws over or hides the props that are only colliders of the map, when the simulation reports a hit on one.
class DamageablePropsController final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnHitProp(const simulation::EventOnHitProp& event);
  void OnResynced(Session& game);
  void Break(int colliderIndex, const Vector3& shooterPosition);

  float _force = 250;

  std::set<int> _destroyedProps;
};

}  // namespace game::views
