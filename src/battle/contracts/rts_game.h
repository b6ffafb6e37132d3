// The running battle and its local player, as views, input and the HUD reach them:
//
//   const auto game = BattleServices::Get<IRTSGame>();
//   if (game->IsRunning()) game->SimGame()->SendCommand(command);
#pragma once

#include "framework/locators/battle_services.h"
#include "platform/lockstep/values.h"

namespace game::lockstep {
class Session;
}

namespace game::battle {

// It is registered before anything else of the battle's scene wakes on the map.
class IRTSGame : public Implements<IBattleService> {
 public:
  virtual lockstep::PlayerRef Player() const = 0;  // empty until the battle has started
  virtual lockstep::Session* SimGame() const = 0;  // null before the start and after the shutdown
  // False while the battle is paused or waits for inputs, once it is decided, and in replays.
  virtual bool IsRunning() const = 0;
};

}  // namespace game::battle
