// Operations of the HUD's elements in every frame: they look at the battle, and write what has changed.
#pragma once

#include <optional>
#include <string>

#include "battle/views/view_helpers.h"
#include "platform/lockstep/session.h"

namespace game {
class Image;
}

namespace game::simulation {
struct PlayerState;
struct RuntimePlayer;
}  // namespace game::simulation

namespace game::widgets {

using views::RunningGame;

// The running battle as the player at this device has it. Good until the next tick.
struct LocalBattle {
  lockstep::Session& game;
  const lockstep::Frame& frame;
  lockstep::PlayerRef player;

  static std::optional<LocalBattle> Find();        // nullopt without a battle or a local player
  static std::optional<LocalBattle> FindFought();  // also nullopt before the fight and after it

  // Both are null until the player's data has come.
  const simulation::PlayerState* State() const;
  const simulation::RuntimePlayer* Setup() const;
};

// Lets work run on every n-th tick, also when several ticks pass in one rendered frame.
class EveryNthTick {
 public:
  bool IsDue(const lockstep::Frame& frame, int period);

 private:
  std::optional<int> _round;
};

int WholeSecondsUp(lockstep::FP seconds);

// Both drop the hours, and show no time below zero.
std::string FormatMinutes(int seconds);        // 1:05
std::string FormatPaddedMinutes(int seconds);  // 01:05

// Leaves out steps too small to be seen, each of which would build the image's mesh anew.
void SetFill(Ref<Image> image, float amount);

// Makes the components of this folder known to templates.
void RegisterBattleWidgetClasses();

}  // namespace game::widgets
