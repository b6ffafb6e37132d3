// The views of mines. They can't be selected, and the enemy sees them only while their fuse burns.
#pragma once

#include <string>
#include <vector>

#include "battle/views/gameplay_object_view.h"
#include "platform/scene/math.h"
#include "simulation/combat/events.h"
#include "simulation/squads/events.h"

namespace game {
class MeshRenderer;
class ObjectRenderer;
}  // namespace game
namespace game::effects {
class VFXContainer;
}

namespace game::views {

class MineView : public GameplayObjectView {
 public:
  bool TrySelect(bool /*freshSelection*/) final { return false; }
  bool TryDeselect() final { return true; }
  bool IsVisibleOnMap() const final;
  bool IsAlive() const override;

  void Visit(Fields& fields) override;

 protected:
  using GameplayObjectView::GameplayObjectView;

  void OnEntityRefInstantiated(Session& game) override;
  void OnBattleStateTick(Session& game, const Frame& frame) final;
  void ShowDeath();

  std::vector<Ref<MeshRenderer>> _renderers;

 private:
  void OnSelfExploded(const simulation::EventSelfExploded& event);

  Ref<effects::VFXContainer> _deathVfx;
  std::string _deathSfx;
  Ref<ObjectRenderer> _radius;  // a disc as large as the blast
  Color _radiusColor;
  float _radiusScale = 2;
};

// A mine that drives to its target, and leaves a wreck.
class ExplosiveUnitView final : public MineView {
 public:
  ExplosiveUnitView() : MineView(Disposal::Manual) {}

  bool IsAlive() const override { return !_isDead && MineView::IsAlive(); }
  float GetHealthPercentage() const override { return 1; }
  std::string GetHealthStringValue() const override { return {}; }

  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;

 private:
  void OnDeathSim(const simulation::EventOnUnitDeath& /*event*/) { Die(); }
  void OnDisbandSim(const simulation::EventOnUnitDisband& /*event*/) { Die(); }
  void Die();

  Ref<GameObject> _model;
  bool _isDead = false;
};

class LandmineUnitView final : public MineView {
 public:
  float GetHealthPercentage() const override;
  std::string GetHealthStringValue() const override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;

 private:
  void OnDisbandSim(const simulation::EventOnUnitDisband& /*event*/) { ShowDeath(); }
};

}  // namespace game::views
