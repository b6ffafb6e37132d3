#pragma once

namespace game {

class ApplicationRestarter {
 public:
  // Ends the program in the ordinary way and starts it again. Further calls do nothing.
  static void Restart();
  static void StopGame();  // the battle that is running, if there is one
};

}  // namespace game
