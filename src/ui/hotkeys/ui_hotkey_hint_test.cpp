/*
 * Runs one hint through several actions, keyboard letters and rebindings, and reads back what a
 * player would see. The object starts inactive, so the hint has to work without having been woken.
 */
#include "ui/hotkeys/ui_hotkey_hint.h"

#include <gtest/gtest.h>

#include "platform/input/key_letters.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/ui/label.h"
#include "platform/ui/ui_classes.h"
#include "ui/input/input_actions.h"

namespace game {
namespace {

TEST(UIHotkeyHintTest, ShowsTheFirstKeyAndFollowsARebinding) {
  RegisterUIClasses();
  ComponentClasses::Register<UIHotkeyHint>();
  const auto object = Instantiate(
      LoadTemplate("Hint", R"({"active": false, "RectTransform": {}, "Label": {}, "UIHotkeyHint": {"_text": "."}})"));
  const auto shown = [&] { return object->IsActive() ? object->GetComponent<Label>()->GetText() : "hidden"; };
  const auto actions = New<InputActions>();
  auto& keys = actions->Gameplay;

  const std::pair<InputAction*, std::string> cases[] = {{&keys.UnitSkillAlt, "CTRL+T"},
                                                        {&keys.MouseLeftClick, "hidden"},
                                                        {&keys.CancelCurrentAction, "ESC"},
                                                        {nullptr, "hidden"},
                                                        {&keys.HideBattleHud, "LEFTSHIFT"}};
  // The same hint serves all the cases, so a case also checks that the one before leaves nothing
  // behind, such as ESC appearing after hidden.
  for (const auto& [action, text] : cases) {
    object->GetComponent<UIHotkeyHint>()->SetHint(action);
    EXPECT_EQ(shown(), text);
  }
  object->GetComponent<UIHotkeyHint>()->SetHint(&keys.UnitSkillAlt);
  SetLetters([](Key key) { return key == Key::T ? "Ö" : ""; });  // as on some other keyboard
  // No new SetHint here: the hint must hear of the changed letters through its action.
  LetterChanges().Raise();
  EXPECT_EQ(shown(), "CTRL+Ö");
  SetLetters({});
  object->GetComponent<UIHotkeyHint>()->SetHint(&keys.HideBattleHud);
  keys.UnitSkillAlt.ApplyBindingOverride(2, "<Keyboard>/y");
  // The hint is inactive after this, yet must still follow the removal of the overrides below.
  keys.HideBattleHud.ApplyBindingOverride(0, "");
  EXPECT_EQ(shown(), "hidden");
  actions->RemoveAllBindingOverrides();
  EXPECT_EQ(shown(), "LEFTSHIFT");
  Scenes::Clear();
  // Nothing is expected afterwards: the rebinding only has to pass without reaching the hint that
  // went with its scene.
  keys.HideBattleHud.ApplyBindingOverride(0, "<Keyboard>/h");
}

}  // namespace
}  // namespace game
