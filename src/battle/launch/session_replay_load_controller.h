// Plays a recorded battle again.
#pragma once

#include "platform/lockstep_view/session_runner.h"

namespace game::launch {

struct SessionReplayLoadController {
  // Starts only the runner: scenes and HUD are the caller's to load.
  static Ref<lockstep::SessionRunner> StartReplayGameInternal(lockstep::Recording replay);
};

// Plays the default runner's battle faster or slower than life. At the speed 1 it leaves the runner alone.
class RTSGameReplayController final : public Component {
 public:
  void SetSimulationSpeedMultiplier(float multiplier) { _simulationSpeedMultiplier = multiplier; }
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  float _simulationSpeedMultiplier = 1;
  Ref<lockstep::SessionRunner> _heldRunner;
  lockstep::DeltaTimeType _ownTimeOfRunner{};
};

}  // namespace game::launch
