/*
 * Hides an object that loses the selection, unless the pointer is pressed on it or on its
 * activator.
 */
#include "ui/widgets/pointer_events.h"

#include "platform/ui/picture.h"

namespace game {
namespace {

bool IsUnderPointer(Ref<GameObject> object) {
  const auto under = UIPicture::LastSeenAt(PointerInput::Position());
  // Climbs from the picture that was hit through its parents, so a press on a child counts too.
  for (auto at = under ? under->GetTransform() : nullptr; at; at = at->Parent())
    if (at->GetGameObject() == object) return true;
  return false;
}

}  // namespace

void DeselectableComponent::OnDeselect() {
  if (PointerInput::IsPressed() && (IsUnderPointer(GetGameObject()) || IsUnderPointer(activator))) return;
  // The flag is used up here, so setting it once hides the object at most once.
  if (std::exchange(readyToDeselect, false)) GetGameObject()->SetActive(false);
}

void DeselectableComponent::Visit(Fields& fields) {
  fields("readyToDeselect", readyToDeselect);
  fields("activator", activator);
}

}  // namespace game
