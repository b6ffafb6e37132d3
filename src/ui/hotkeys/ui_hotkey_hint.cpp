/*
 * Turns an action's bindings into a short text and keeps a label in step with it. SetHint
 * subscribes to rebindings and to the player's setting, and both end in ChangeVisibility, which
 * alone decides whether the object is active.
 */
#include "ui/hotkeys/ui_hotkey_hint.h"

#include "platform/core/text.h"
#include "platform/input/input_action.h"
#include "platform/input/key_letters.h"
#include "platform/scene/game_object.h"
#include "platform/ui/label.h"
#include "services/settings/settings_controller.h"

namespace game {

std::string HotkeyText(const InputAction& action) {
  std::string text;
  bool isCombination = false;
  for (const auto& binding : action.Bindings()) {
    isCombination |= binding.IsComposite();
    const auto& path = binding.EffectivePath();
    if (binding.IsComposite() || !path.starts_with("<Keyboard>")) continue;
    // A composite only announces the parts that follow it, such as ctrl and t, which become
    // CTRL+T; the next plain key is another way to trigger the action and isn't added.
    if (isCombination && !binding.IsPartOfComposite()) break;
    if (path.ends_with("/escape")) return "ESC";
    const auto letter = LetterOn(path);
    // A key without a letter is named by its path: "<Keyboard>/leftShift" becomes LEFTSHIFT.
    text += (text.empty() ? "" : "+") + (letter.empty() ? ToUpper(path.substr(path.rfind('/') + 1)) : letter);
    if (!isCombination) break;
  }
  return text;
}

// It subscribes here because a hint that begins hidden never wakes, and so isn't told of its end either.
void UIHotkeyHint::SetHint(InputAction* action) {
  const Ref<UIHotkeyHint> self = this;
  const auto onRebound = [self, action] {
    if (self) self->ShowKeyOf(action);
  };
  _rebinding = action ? action->Rebound.Subscribe(onRebound) : Subscription();
  _setting = SettingsController::HotkeysHintVisibilityChanged().Subscribe([self](bool isVisible) {
    if (self) self->ChangeVisibility(isVisible);
  });
  ShowKeyOf(action);
}

void UIHotkeyHint::ChangeVisibility(bool isVisible) {
  // ShowKeyOf passes true, so there the key and the setting decide.
  GetGameObject()->SetActive(_isSet && isVisible && SettingsController::IsHotkeysHelpActive());
}

void UIHotkeyHint::Visit(Fields& fields) { fields("_text", _text); }

void UIHotkeyHint::ShowKeyOf(const InputAction* action) {
  auto text = action ? HotkeyText(*action) : std::string();
  _isSet = !text.empty();
  _text->SetText(std::move(text));
  ChangeVisibility(true);
}

}  // namespace game
