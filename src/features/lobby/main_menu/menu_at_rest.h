#pragma once

#include "platform/scene/math.h"

namespace game::lobby {

// Tells when a popup may open over the main menu by itself: once nothing else lies over the menu, and the player hasn't
// pressed or moved anything for a moment. A popup that opens under a busy hand would get the press that was meant for
// the menu. It has to be asked in each frame.
class MenuAtRest {
 public:
  MenuAtRest();
  bool operator()();

 private:
  Vector2 _place;
  double _lastMove;
};

// No popup interrupts the tour of the menu. Its last part, which leads to the battles, may take days and isn't
// protected.
bool TutorialAllowsPopups();

}  // namespace game::lobby
