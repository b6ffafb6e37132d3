/*
 * Drives the input actions with simulated key presses and checks what comes out at the far end.
 * The first test collects the names of the called handlers in a log, while actions are enabled
 * step by step and handlers come and go. The second one changes letters and bindings and reads the
 * resulting text from a label. Both build on the state left by their earlier steps, so the order
 * of the lines matters.
 */
#include "ui/input/ui_input_actions.h"
#include "ui/input/input_actions.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "platform/input/key_letters.h"
#include "platform/localisation/localized_text.h"
#include "platform/scene/game_object.h"
#include "platform/ui/label.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::UnorderedElementsAre;

TEST(UIInputActionsTest, KeysGoWhereTheyBelong) {
  const std::shared_ptr<IUIInputActions> actions = New<UIInputActions>(New<InputActions>());
  std::vector<std::string> log;
  const auto note = [&log](const char* what) { return [&log, what] { log.push_back(what); }; };
  // Gives back what one press has logged and empties the log, so each expectation sees its own
  // press alone.
  const auto press = [&log](Key key) {
    Keyboard::Press(key);
    Keyboard::Release(key);
    return std::exchange(log, {});
  };
  const auto onTab = actions->OnSwitchTab.Subscribe(note("tab"));
  const auto onExit = actions->OnExitGame.Subscribe(note("exit"));
  auto onLower = actions->OnCloseWindow(note("lower"));
  // Declared ahead of its handler, which ends it from within. That checks that a handler may
  // remove itself while it runs.
  Subscription onUpper;
  onUpper = actions->OnCloseWindow([&] {
    log.push_back("upper");
    onUpper.End();
  });

  // Two handlers are waiting, but no action is enabled yet.
  EXPECT_THAT(press(Key::Escape), IsEmpty());
  actions->EnableExitAction();
  EXPECT_THAT(press(Key::Escape), ElementsAre("exit"));
  actions->EnableCloseExitAction();
  // CloseExitMenu works without CloseWindow. The order doesn't count, since two separate actions
  // answer the same key.
  EXPECT_THAT(press(Key::Escape), UnorderedElementsAre("upper", "exit"));
  EXPECT_THAT(press(Key::Tab), IsEmpty());
  actions->Enable();
  // Both closing actions are on now. "lower" stays in the list, so a press that closed twice would
  // log it twice.
  EXPECT_THAT(press(Key::Escape), UnorderedElementsAre("lower", "exit"));
  {
    const auto onAd = actions->OnCloseWindow(note("ad"), true);
    const auto onLater = actions->OnCloseWindow(note("later"));
    // "later" came last, but "ad" stays above it.
    EXPECT_THAT(press(Key::Escape), UnorderedElementsAre("ad", "exit"));
  }
  EXPECT_THAT(press(Key::Tab), ElementsAre("tab"));
  Keyboard::Press(Key::UpArrow);
  Keyboard::Press(Key::LeftArrow);
  // Up and left together give (-1, 1), shortened to length 1: -1 / √2 is about -0.707.
  EXPECT_NEAR(actions->ScrollAction().Axis().x, -0.707f, 0.001f);
  Keyboard::Release(Key::LeftArrow);
  EXPECT_EQ(actions->ScrollAction().Axis(), (Vector2{0, 1}));
  Keyboard::Release(Key::UpArrow);
  EXPECT_FALSE(actions->ScrollAction().IsActive());
  actions->Disable();
  EXPECT_THAT(press(Key::Escape), IsEmpty());
}

TEST(UIInputActionsTest, TextsNameTheKeysOfThisKeyboard) {
  const auto actions = New<InputActions>();
  auto& move = actions->Gameplay.CameraMove;
  const auto line = GameObject::Create("Line");
  line->AddComponent<Label>();
  line->AddComponent<LocalizedText>()->SetTerm("Tutorial/KEYS_MOVE");
  const auto expect = [&](const std::string& keys) {
    EXPECT_EQ(line->GetComponent<Label>()->GetText(), "Look around with " + keys);
  };
  expect("WASD");
  // Letters are given for two keys only. S and D fall back on their ordinary names.
  SetLetters([](Key key) { return key == Key::W ? "Z" : key == Key::A ? "Q" : ""; });  // as on a French one
  LetterChanges().Raise();
  expect("ZQSD");
  // Binding 6 is W, the up key of the second vector. "Left Shift" has more than one character, so
  // the names are now set apart by commas.
  move.ApplyBindingOverride(6, "<Keyboard>/leftShift");
  expect("Left Shift, Q, S, D");
  move.ApplyBindingOverride(6, "");
  expect("QSD");
  for (const std::size_t index : {7, 8, 9}) move.ApplyBindingOverride(index, "");
  // The letters have no names left, so the arrows step in, spoken as up, left, down, right
  // although they are bound as up, down, left, right.
  expect("Up Arrow, Left Arrow, Down Arrow, Right Arrow");
  // The letters are shared by the whole process, so they are put back for other tests.
  SetLetters({});
}

}  // namespace
}  // namespace game
