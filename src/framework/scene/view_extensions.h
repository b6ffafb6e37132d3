// Everyday operations of views on their parts.
#pragma once

#include <cstdint>
#include <initializer_list>

#include "platform/scene/game_object.h"

namespace game {

class Label;

void SetText(Ref<Label> label, std::int64_t value);

// Templates may leave the object out.
void SetVisible(Ref<SceneObject> object, bool isVisible);

// Shows the look at this index and hides the others.
template <class Place>
void ShowOnly(std::initializer_list<Ref<GameObject>> looks, Place place) {
  for (int i = 0; const auto& look : looks) SetVisible(look, i++ == static_cast<int>(place));
}

}  // namespace game
