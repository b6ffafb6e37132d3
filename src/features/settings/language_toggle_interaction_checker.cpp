/*
 * Goes through the toggle buttons once, on the first frame, and leaves active only those whose
 * parameter parses as an available language; one that doesn't parse is hidden too.
 */
#include "features/settings/language_toggle_interaction_checker.h"

#include "platform/core/enum_names.h"
#include "protomodel/player/profile.h"
#include "services/settings/language_extensions.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::settings {

void LanguageToggleInteractionChecker::OnFirstFrame() {
  for (const auto& button : GetComponentsInChildren<UIToggleButton>()) {
    const auto language = ParseEnum<protomodel::player::Language>(button->Param());
    button->GetGameObject()->SetActive(language && LanguageExtensions::IsLanguageAvailable(*language));
  }
}

}  // namespace game::settings
