/*
 * Registers the component classes for the graphics options and the language toggle's checker, so
 * that templates can use them.
 */
#include "features/settings/settings_views.h"

#include "features/settings/language_toggle_interaction_checker.h"
#include "features/settings/ui_graphics_settings.h"
#include "platform/scene/component_classes.h"

namespace game::settings {

void RegisterSettingsViews() { ComponentClasses::Register<UIGraphicsSettings, LanguageToggleInteractionChecker>(); }

}  // namespace game::settings
