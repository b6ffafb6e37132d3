/*
 * Switches an object on or off and passes over a null reference.
 */
#include "ui/widgets/looks.h"

#include "framework/scene/scene_extensions.h"

namespace game {

void SetVisible(Ref<SceneObject> object, bool isVisible) {
  if (object) SetActiveFast(object, isVisible);
}

}  // namespace game
