// The view of a house or trench that squads can occupy.
#pragma once

#include <string>

#include "battle/views/gameplay_object_view.h"
#include "battle/views/ignition_holder.h"
#include "simulation/combat/damageable.h"
#include "simulation/squads/events.h"

namespace game {
class DeathAudioComponent;
class Material;
class MeshRenderer;
}  // namespace game
namespace game::effects {
class PlayableParticlesVFX;
}

namespace game::views {

class SelectView;

class CoverView final : public GameplayObjectView {
 public:
  CoverView() : GameplayObjectView(Disposal::Manual) {}

  bool IsAlive() const override { return Game() && simulation::IsAlive(_damageable); }
  bool IsDamaged() const override { return !IsAlive() || simulation::IsDamaged(_damageable); }
  float GetHealthPercentage() const override;
  std::string GetHealthStringValue() const override;
  bool IsVisibleOnMap() const override { return true; }
  void ForceUpdatePlayerNumber() { UpdatePlayerNumber(); }
  bool HidesEnemies() const;  // whom the fog covers: until they are seen it passes for an empty one

  // Shows its circle for a moment, and hides that of the cover that was selected before.
  bool TrySelect(bool freshSelection) override;
  bool TryDeselect() override;
  Ref<SelectView> GetSelectView() const { return _selectView; }

  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void OnBattleStateTick(Session& game, const Frame& frame) override;

 private:
  void OnOwnerChanged(const simulation::EventOnCoverOwnerChanged& event);
  void OnCoverDestroyed(const simulation::EventOnCoverDestroyed& event);
  Task<> Collapse();

  Ref<effects::PlayableParticlesVFX> _deathVfx;
  bool _copyRotations = false;  // the death effect is turned like the cover
  Ref<DeathAudioComponent> _audio;

  Ref<SelectView> _selectView;
  simulation::Damageable _damageable;
  IgnitionHolder _captureGlow;
  bool _isCollapsing = false;
};

// Scrolls the gradient of a cover's selection visual.
class CoverSelectionAnimation final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override { SetOffset(0); }
  void OnFrame() override;
  void OnDestroy() override { SetOffset(0); }

 private:
  void SetOffset(float offset);

  float _speed = 3;
  Ref<Material> _material;
};

}  // namespace game::views
