#pragma once

namespace game::battle {

// Which of the five scripted first battles the player has completed. They decide on his maps, bots and buildings.
struct TutorialBattles {
  bool first = true;
  bool second = true;
  bool third = true;
  bool fourth = true;
  bool fifth = true;
};

}  // namespace game::battle
