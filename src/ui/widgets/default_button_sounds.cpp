/*
 * Adds the common click sound to buttons below an object that have none. The extension gathers the
 * buttons and fills the gaps; the component does this a frame after it is asked and keeps a list
 * of the buttons it has met.
 */
#include "ui/widgets/default_button_sounds.h"

#include <algorithm>

#include "framework/scene/scene_extensions.h"
#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"
#include "ui/widgets/button_sound.h"
#include "ui/widgets/ui_audio_logger.h"

namespace game {

std::vector<Ref<Button>> ButtonSoundExtension::GetAllButtonsMissingSound(Ref<GameObject> root,
                                                                         const Filter& excludeFilter) {
  auto buttons = root->GetComponentsInChildren<Button>(true);
  // Only the filter takes buttons out here. Whether one has a sound is looked at when sounds are
  // added.
  if (excludeFilter) std::erase_if(buttons, excludeFilter);
  return buttons;
}

std::vector<Ref<Button>> ButtonSoundExtension::AddDefaultSoundToAllButtonsMissingSound(Ref<GameObject> root,
                                                                                       const Filter& excludeFilter) {
  auto buttons = GetAllButtonsMissingSound(root, excludeFilter);
  for (const auto& button : buttons) {
    // Either component counts as a sound, so a second call for the same object adds nothing twice.
    if (button->GetComponent<ButtonSound>() || button->GetComponent<SoundEmitter>()) continue;
    const auto emitter = button->GetGameObject()->AddComponent<SoundEmitter>();
    emitter->SetEvent("event:/UI/Click");
    button->GetGameObject()->AddComponent<ButtonSound>()->SetEmitter(emitter);
  }
  return buttons;
}

void CrutchButtonSounder::OnEnable() {
  const auto parent = GetTransform()->Parent();
  // Starts at the parent, so buttons beside this object are found too. They are only listed and
  // get no sound here.
  _buttons = (parent ? parent : GetTransform())->GetComponentsInChildren<Button>(true);
}

void CrutchButtonSounder::FindAllButtonsMissingSounds(Ref<GameObject> root) {
  if (root) Find(root).Forget();
}

Task<> CrutchButtonSounder::Find(Ref<GameObject> root) {
  AudioDebug::Log(Format("CrutchButtonSounder.FindAllButtonsMissingSounds({0})", GetPath(root)), root);
  // Buttons made later in the same frame are found as well. The object may be gone after the wait,
  // hence the check below.
  co_await NextFrame();
  if (!root) co_return;
  std::erase_if(_buttons, [](const auto& button) { return !button; });
  // The result includes buttons that had a sound before, so those already listed must be passed
  // over.
  for (const auto& button : ButtonSoundExtension::AddDefaultSoundToAllButtonsMissingSound(root))
    if (std::ranges::find(_buttons, button) == _buttons.end()) _buttons.push_back(button);
}

}  // namespace game
