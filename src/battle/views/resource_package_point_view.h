// The view of a package of supply that squads race for.
#pragma once

#include "battle/views/battle_entity_view.h"
#include "simulation/economy/events.h"
#include "simulation/flow/events.h"

namespace game {
class SoundEmitter;
}

namespace game::views {

class CaptureProgressCircle;

class ResourcePackagePointView final : public BattleEntityView {
 public:
  const simulation::ResourcePackagePoint& Point() const { return _point; }  // as it was last seen
  OwnerType GetCapturingPlayerType() const;                                 // None while it isn't being captured

  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void OnBattleStateTick(Session& game, const Frame& frame) override;

 private:
  void UpdateState();
  void ShowState(simulation::ResourcePackagePointState state);
  void OnStatusChanged(const simulation::EventOnResourcePackagePointStatusChanged& event);
  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);

  Ref<CaptureProgressCircle> _progressBarPrototype;
  Ref<GameObject> _available;
  Ref<GameObject> _collected;
  Ref<SoundEmitter> _capturingSoundEmitter;
  Ref<SoundEmitter> _capturedSoundEmitter;
  float _circleScaleUnit = 2;  // for each metre of its trigger's radius

  Ref<CaptureProgressCircle> _progressBar;
  simulation::ResourcePackagePoint _point;
  simulation::ResourcePackagePointState _stateCache{};
};

}  // namespace game::views
