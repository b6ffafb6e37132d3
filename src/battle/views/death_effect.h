// The blasts of entities that explode when they die.
#pragma once

#include "battle/views/entity_events.h"
#include "simulation/combat/events.h"

namespace game::effects {
class Explosion;
}

namespace game::views {

// Stands beside an entity view, and shows the blast when that entity's death is an explosive one.
class DeathEffectComponent final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnBound(Session& game);
  void OnUnbound(Session& /*game*/) { _events.Clear(); }
  void OnDeathProcessed(const simulation::EventOnDeathProcessed& event);

  Ref<effects::Explosion> _explosion;
  EntityEvents _events{this};
};

// Shows the explosion that the unit's explosive data names, if it names one.
void ShowSelfExplosion(const Frame& frame, const simulation::EventSelfExploded& event);

}  // namespace game::views
