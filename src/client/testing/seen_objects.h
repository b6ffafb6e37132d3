// The objects of the interface that a player would see, for tests that act as one.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

#include "platform/input/mouse.h"
#include "platform/scene/game_object.h"
#include "platform/scene/math.h"

namespace game {

// The canvases that show anything, the uppermost first.
std::vector<Ref<GameObject>> SeenWindows();
// In the order of their windows. Each name of the path may stand anywhere below the one before it.
std::vector<Ref<GameObject>> SeenObjects(const std::string& path);
std::vector<Ref<GameObject>> SeenObjectsWithText(const std::string& text);
std::vector<Ref<GameObject>> SeenControls();                   // whatever reacts to a click, covered or not
std::vector<std::string> SeenTexts(const GameObject& object);  // its own, and those below it

// A point of the screen at which a pointer hits the object, or the control that it is a part of. There is none while it
// is covered or out of use.
std::optional<Vector2> FreePointOf(Ref<GameObject> object);
// Moves the lists that hold the object until it is in their middle.
void ScrollTo(Ref<GameObject> object);

void PressAt(Vector2 point, PointerButton button = PointerButton::Primary);
// Press the first of them that is free now, if any.
bool PressAnyOf(const std::vector<Ref<GameObject>>& objects);
bool PressFirst(std::initializer_list<const char*> names);

}  // namespace game
