// Sizes of what is drawn, and how much of it shows through.
#pragma once

#include "platform/scene/game_object.h"
#include "platform/world/object_renderer.h"

namespace game {

// The box of the object's renderer in the world; without one an empty box at the origin.
Bounds GetRenderBounds(Ref<GameObject> object);
// The same, and for an object that isn't drawn itself the box around what stands below it.
Bounds GetBounds(Ref<GameObject> object);

void SetColorAlpha(Material& material, float alpha);  // of the colour "_Color"
void SetAlpha(Material& material, float alpha);       // the number "_Alpha"
float GetAlpha(const Material& material);

}  // namespace game
