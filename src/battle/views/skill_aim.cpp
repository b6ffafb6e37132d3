/*
 * Tints the marker through the renderers gathered in Validate, and switches it on and off.
 */
#include "battle/views/skill_aim.h"

#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/world/object_renderer.h"

namespace game::views {

void SkillAim::Validate() { _renderers = GetComponentsInChildren<ObjectRenderer>(true); }

void SkillAim::SetColor(const Color& color) {
  for (const auto& renderer : _renderers) renderer->Properties.Set(properties::kTint, color);
}

// The old state must be read before SetVisible, or the change could no longer be told.
bool SkillAim::TrySetActive(bool value) {
  const auto isChange = GetGameObject()->IsActive() != value;
  SetVisible(this, value);
  return isChange;
}

}  // namespace game::views
