// Keeps the plates of squads that stand close together readable.
#pragma once

#include <span>

#include "platform/scene/math.h"

namespace game {
class RectTransform;
}

namespace game::plates {

struct SpacedPlate {
  Rect place;            // on the screen, where the plate would stand alone
  Vector2 shift;         // from there to where it is drawn
  bool isFixed = false;  // the others make way for it
  bool isCover = false;  // nothing can be read below it, so the others leave it fast
};

Rect PlaceOf(const RectTransform& rect);

// Plates that cover each other move apart the short way, and return as soon as there is room. They take their time, so
// that nothing jumps.
void MoveApart(std::span<SpacedPlate> plates, float seconds);

}  // namespace game::plates
