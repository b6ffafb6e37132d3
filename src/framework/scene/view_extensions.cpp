/*
 * Writes numbers into labels and switches objects on or off, leaving absent objects and those
 * already right alone.
 */
#include "framework/scene/view_extensions.h"

#include "platform/ui/label.h"

namespace game {

void SetText(Ref<Label> label, std::int64_t value) { label->SetText(std::to_string(value)); }

void SetVisible(Ref<SceneObject> object, bool isVisible) {
  if (object && object->GetGameObject()->IsActive() != isVisible) object->GetGameObject()->SetActive(isVisible);
}

}  // namespace game
