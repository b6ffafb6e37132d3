/*
 * Lets the player give an action another key, and keeps his choices between runs. A rebinding
 * captures a key, looks for another action on the page that uses it, asks before taking it away,
 * then writes the override and stores the whole set. Loading goes the other way and settles
 * clashes between stored choices and the present defaults. Both rely on FindOtherUse and
 * ClearBinding, so they agree on what a clash is.
 */
#include "features/settings/key_rebinder.h"

#include <algorithm>

#include "features/settings/settings_pages.h"
#include "framework/logging/log_manager.h"
#include "platform/input/key_capture.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_prefs.h"
#include "ui/input/input_actions.h"
#include "ui/popups/confirmation.h"

namespace game::settings {
namespace {

const LoggerOf<KeyRebinder> s_log;
constexpr auto kKey = "StandaloneControls";
constexpr std::chrono::seconds kKeyBindingTimeout{5};

// A part of a composite has to match its own row, while any other binding is matched by whichever
// row its action has. The result points into the page, which must outlive it.
const SettingsModel* RowOf(const SettingsPageModel& page, const InputAction& action, std::size_t bindingIndex) {
  const bool isPart = action.Bindings()[bindingIndex].IsPartOfComposite();
  for (const auto& row : page) {
    const auto* const model = std::get_if<KeyBindingModel>(&row.element);
    if (model && model->action == &action && (!isPart || model->bindingIndex == bindingIndex)) return &row;
  }
  return nullptr;
}

// An action without composites loses all its keys: the one that is moved was its only one in the list.
void ClearBinding(InputAction& action, std::size_t bindingIndex) {
  // An empty override leaves the binding without a key, which differs from having no override:
  // that would bring the default back.
  if (action.Bindings()[bindingIndex].IsPartOfComposite()) return action.ApplyBindingOverride(bindingIndex, "");
  for (std::size_t i = 0; i < action.Bindings().size(); ++i) action.ApplyBindingOverride(i, "");
}

Task<bool> MayMove(const std::string& title, CancellationToken capture) {
  return Ask({.TitleText = Translate("Settings/KEY_IN_USE_TITLE"),
              .ContentText = TranslateWith("Settings/KEY_IN_USE_TEXT", title),
              .AcceptButton = {Translate("Common/CONFIRM_COMMON")},
              .CancelButton = {Translate("Common/CANCEL")}},
             std::move(capture));
}

}  // namespace

// The page is shared so that it stays alive through the waits for the key and for the answer.
Task<> KeyRebinder::PerformKeyRebinding(std::shared_ptr<const SettingsPageModel> page, InputAction* action,
                                        std::size_t bindingIndex) {
  const auto capture = _capture.Begin();
  Waiting.Raise(true);
  const auto path = co_await CaptureKey({.excluded = {Key::UpArrow, Key::DownArrow, Key::LeftArrow, Key::RightArrow,
                                                      Key::NumpadPlus, Key::NumpadMinus, Key::F10},
                                         .timeout = kKeyBindingTimeout},
                                        capture);
  // Waiting isn't lowered on this path: a newer capture has raised it for itself, and Cancel
  // lowers it on its own.
  if (capture.IsCancelled()) co_return;  // another one has begun, or the page is gone
  Waiting.Raise(false);
  if (!path) co_return;

  if (const auto other = FindOtherUse(*page, *path, *action, bindingIndex)) {
    if (!co_await MayMove(other->title, capture)) co_return;
    ClearBinding(*other->action, other->bindingIndex);
  }
  // Reached when the key was free or the player has agreed to move it. Until then neither action
  // is changed.
  action->ApplyBindingOverride(bindingIndex, *path);
  SaveKeys();
}

void KeyRebinder::Cancel() {
  _capture.Cancel();
  Waiting.Raise(false);
}

// Actions that aren't on the page may share a key.
std::optional<KeyRebinder::Use> KeyRebinder::FindOtherUse(const SettingsPageModel& page, const std::string& path,
                                                          const InputAction& action, std::size_t bindingIndex) const {
  for (auto* const other : _actions->Actions())
    for (std::size_t i = 0; i < other->Bindings().size(); ++i) {
      const auto& binding = other->Bindings()[i];
      // An action with plain bindings can't clash with itself, but the parts of a composite can
      // clash with each other. With parts at 1 to 4 and bindingIndex 2, only 2 is passed over, and
      // 1, 3 and 4 are compared.
      const bool isSame = other == &action && (!binding.IsPartOfComposite() || i == bindingIndex);
      if (isSame || binding.IsComposite() || binding.EffectivePath() != path) continue;
      if (const auto* const row = RowOf(page, *other, i))
        return Use{other, i, row->Title(), std::get<KeyBindingModel>(row->element).isBlocked};
    }
  return std::nullopt;
}

void KeyRebinder::SaveKeys() {
  PlayerPrefs::SetString(kKey, _actions->SaveBindingOverridesAsJson());
  PlayerPrefs::Save();
}

void KeyRebinder::LoadKeys() {
  const auto keys = PlayerPrefs::GetString(kKey);
  if (keys.empty()) return;
  try {
    _actions->LoadBindingOverridesFromJson(keys);
    // What this clears isn't stored here, so the same check runs again at the next load unless
    // SaveKeys has been called since.
    KeepChosenKeys();
  } catch (const Exception& error) {
    s_log.Warning("The stored keys can't be read: {0}", error.what());
  }
}

// A release may give a key that the player has chosen to another action as well. That one has none until he chooses,
// unless its keys are fixed: then he chooses anew for his own.
void KeyRebinder::KeepChosenKeys() {
  const auto page = BuildControlsPage(*_actions, {}, {});
  for (auto* const action : _actions->Actions())
    for (std::size_t i = 0; i < action->Bindings().size(); ++i) {
      // Only keys that the player has chosen are looked at. A binding without an override and one
      // that was cleared both give an empty path here.
      const auto path = action->Bindings()[i].overridePath.value_or("");
      const auto other = path.empty() ? std::nullopt : FindOtherUse(page, path, *action, i);
      if (!other) continue;
      if (other->isFixed)
        ClearBinding(*action, i);
      else if (!other->action->Bindings()[other->bindingIndex].overridePath)
        ClearBinding(*other->action, other->bindingIndex);
    }
}

// Removes the stored choices as well as those in use, or the next LoadKeys would bring them back.
void KeyRebinder::ResetToDefault() {
  PlayerPrefs::DeleteKey(kKey);
  PlayerPrefs::Save();
  _actions->RemoveAllBindingOverrides();
}

}  // namespace game::settings
