// Lets the devices of an online battle compare their frames: when the fighting begins, and then every ten minutes. A
// difference is logged, and the battle goes on. It is a battle service.
#pragma once

#include "framework/locators/battle_services.h"
#include "platform/lockstep/math/fp.h"

namespace game::lockstep {
class Session;
}
namespace game::simulation {
struct EventOnGameStateChanged;
}

namespace game::online {

class ManualChecksumSystem final : public Implements<IBattleService> {
 public:
  ManualChecksumSystem();

 private:
  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);
  void OnSimulated(lockstep::Session& game);

  const Subscription _comparison;
  lockstep::FP _lastArming;  // by the battle's clock
  bool _isArmed = false;
};

}  // namespace game::online
