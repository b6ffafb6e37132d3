/*
 * Drives the input classes by simulated presses, moves and frames, and compares what they report
 * with short logs. The action tests share a fixture that notes each start and end of an action,
 * while the touch tests listen to Touches or to the buttons of a small scene. Keyboard, Mouse and
 * Touches are shared by the whole program, so a test that leaves a key held or a setting changed
 * passes it on to the next.
 */
#include <gmock/gmock.h>

#include <string>
#include <utility>
#include <vector>

#include "platform/device/application.h"
#include "platform/input/input_action_asset.h"
#include "platform/input/key_capture.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/ui/screen.h"
#include "platform/ui/selectable.h"
#include "platform/ui/slider.h"
#include "platform/ui/ui_classes.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

void Pass(std::chrono::milliseconds time = 10ms) {
  // Counts in whole frames of 10 ms: 30 ms are three frames, and 0 ms runs none, which leaves a
  // press and its release in the same frame.
  for (; time > 0ms; time -= 10ms) FrameLoop::RunFrame(10ms);
}

struct Map : InputActionMap {
  Map() : InputActionMap("Map") {}
  InputAction& Skill = AddButton("Skill", {Bind("<Keyboard>/t")});
  InputAction& Other = AddButton("Other", {BindWithModifier("<Keyboard>/ctrl", "<Keyboard>/t")});
  InputAction& Cancel = AddButton("Cancel", {Bind("<Mouse>/rightButton"), Bind("<Keyboard>/escape")});
  InputAction& Close = AddButton("Close", {Bind("<Keyboard>/escape")});
  InputAction& Pan = AddValue("Pan", {BindVector("Keys", "<Keyboard>/w", "<Keyboard>/s", "<Keyboard>/a")});
  InputAction& Zoom = AddValue("Zoom", {Bind("<Mouse>/scroll")});
  InputAction& Turn = AddButton("Turn", {BindVector("Keys", "<Keyboard>/numpadPlus", "<Keyboard>/numpadMinus")});
};

struct TestActions : InputActionAsset {
  // The map can be added only in the body, when it and its actions exist; the base class is built
  // before them.
  TestActions() { AddMaps({&map}); }
  Map map;
};

class InputActionTest : public testing::Test {
 protected:
  InputActionTest() {
    for (auto* const action : _actions->InputActionAsset::Actions()) {
      _subscriptions.push_back(action->Performed.Subscribe([=, this] { _log.push_back("+" + action->Name()); }));
      _subscriptions.push_back(action->Canceled.Subscribe([=, this] { _log.push_back("-" + action->Name()); }));
    }
    _map.Enable();
  }

  std::vector<std::string> Heard() { return std::exchange(_log, {}); }
  // Presses all keys before it releases the first, so the list is a chord and its order matters:
  // Ctrl, T is the combination, while T, Ctrl starts the plain action.
  std::vector<std::string> Type(std::vector<Key> keys) {
    for (const auto key : keys) Keyboard::Press(key);
    for (const auto key : keys) Keyboard::Release(key);
    return Heard();
  }

  // The order of these members matters: _map refers into _actions, and _subscriptions comes last
  // so that it is destroyed first, while the log that its handlers write to still exists.
  const std::shared_ptr<TestActions> _actions = New<TestActions>();
  Map& _map = _actions->map;
  std::vector<std::string> _log;
  std::vector<Subscription> _subscriptions;
};

TEST_F(InputActionTest, KeysReachEveryActionButACombinationHidesItsPlainKey) {
  EXPECT_THAT(Type({Key::Escape}), ElementsAre("+Cancel", "+Close", "-Cancel", "-Close"));
  EXPECT_THAT(Type({Key::T}), ElementsAre("+Skill", "-Skill"));
  EXPECT_THAT(Type({Key::RightCtrl, Key::T}), ElementsAre("+Other", "-Other"));
  EXPECT_THAT(Type({Key::T, Key::LeftCtrl}), ElementsAre("+Skill", "-Skill"));
}

// The first key starts Turn, the second brings the sum to zero and ends it, the release of the
// first leaves the second alone and starts it again, and the last release ends it.
TEST_F(InputActionTest, OfTwoOppositeKeysTheOneThatStaysCounts) {
  for (const auto& keys : {std::vector{Key::NumpadPlus, Key::NumpadMinus}, {Key::NumpadMinus, Key::NumpadPlus}})
    EXPECT_THAT(Type(keys), ElementsAre("+Turn", "-Turn", "+Turn", "-Turn"));
}

TEST_F(InputActionTest, APressBelongsToThoseThatWereEnabledBeforeIt) {
  _map.Close.Disable();
  // Runs within the press of Escape, so Close is enabled while that press is still being handed
  // out. It must stay silent until the next press, or one Escape would set off both.
  const auto handOver = _map.Cancel.Performed.Subscribe([this] {
    _map.Cancel.Disable();
    _map.Close.Enable();
  });
  EXPECT_THAT(Type({Key::Escape}), ElementsAre("+Cancel", "-Cancel"));
  EXPECT_THAT(Type({Key::Escape}), ElementsAre("+Close", "-Close"));
}

TEST_F(InputActionTest, ValuesFollowTheirControlsAndFramesSeeEachPressOnce) {
  _map.Pan.Disable();
  // W goes down while Pan is disabled, so its value must come from the key's state after it is
  // enabled, not from the press.
  Keyboard::Press(Key::W);
  _map.Pan.Enable();
  Mouse::Scroll({0, 1});
  Mouse::Scroll({0, 2});
  // Scrolling adds up within a frame: 1 + 2 steps of 120 each give 360.
  EXPECT_EQ(_map.Zoom.ReadValue(), (Vector2{0, 360}));
  Mouse::Press(PointerButton::Secondary);
  Mouse::Release(PointerButton::Secondary);
  // The end of this frame clears the scrolling. The right button went down and up before it, and
  // Cancel must still show both.
  Pass();
  EXPECT_EQ(_map.Zoom.ReadValue(), Vector2());
  EXPECT_EQ(_map.Pan.ReadValue(), (Vector2{0, 1}));
  EXPECT_TRUE(_map.Cancel.WasPressedThisFrame() && _map.Cancel.WasReleasedThisFrame());
  Keyboard::Press(Key::A);
  Pass();
  // W and A together give a vector of length 1, not (-1, 1), so x is about -0.707.
  EXPECT_NEAR(_map.Pan.ReadValue().x, -0.707f, 0.001f);
  EXPECT_FALSE(_map.Cancel.WasPressedThisFrame());
  Keyboard::Release(Key::A);
  Keyboard::Release(Key::W);
  EXPECT_FALSE(_map.Pan.IsPressed());
}

TEST_F(InputActionTest, ACapturedKeyIsBoundAndOutlastsSaving) {
  // Types while the capture waits and then runs past its timeout of 1 s, so that the task has
  // ended when its result is read. The empty log shows that captured keys start no actions.
  const auto capture = [this](std::vector<Key> keys) {
    auto task = CaptureKey({.excluded = {Key::F10}, .timeout = 1s});
    EXPECT_THAT(Type(keys), IsEmpty());
    Pass(1100ms);
    return task.Result();
  };
  EXPECT_EQ(capture({Key::Escape}), std::nullopt);
  EXPECT_EQ(capture({Key::F10}), std::nullopt);
  EXPECT_EQ(capture({Key::W, Key::A}), "<Keyboard>/a");
  const auto path = capture({Key::F10, Key::Numpad7});
  ASSERT_TRUE(path);
  EXPECT_EQ(ToHumanReadableString(*path), "Numpad 7");

  _map.Skill.ApplyBindingOverride(0, *path);
  _map.Cancel.ApplyBindingOverride(1, "");
  // An entry for an action that this map lacks. Its closing brace is added only at the insertion,
  // so the last check finds it whatever fields follow the path.
  const std::string keyOfLaterVersion = R"(,{"action":"Map/Salute","id":"Map/Salute/0","path":"<Keyboard>/k")";
  auto saved = _actions->SaveBindingOverridesAsJson();
  saved.insert(saved.rfind(']'), keyOfLaterVersion + "}");
  // Made after saving, so loading must undo it: Close answers to Escape again and not to X.
  _map.Close.ApplyBindingOverride(0, "<Keyboard>/x");
  EXPECT_THROW(_actions->LoadBindingOverridesFromJson("{"), FormatException);
  _actions->LoadBindingOverridesFromJson(saved);
  EXPECT_THAT(Type({Key::T, Key::X, Key::Numpad7, Key::Escape}), ElementsAre("+Skill", "+Close", "-Skill", "-Close"));
  EXPECT_THAT(_actions->SaveBindingOverridesAsJson(), ::testing::HasSubstr(keyOfLaterVersion));
}

TEST(TouchesTest, ReleasesAreTapsSwipesOrNeither) {
  struct Touch {
    std::chrono::milliseconds pauseBefore;
    float from, to;
    std::chrono::milliseconds held;
    std::string is;
  };
  // A tap counts on from the last one only when it is soon and near: 100 ms later at 105 gives 2,
  // but 500 ms later or at 400 gives 1. A move of 200 is a swipe, the tap after a swipe starts
  // again at 1, and 600 ms is too long for a tap.
  const Touch touches[] = {{1000ms, 100, 103, 100ms, "tap 1"}, {100ms, 105, 105, 0ms, "tap 2"},
                           {500ms, 105, 105, 50ms, "tap 1"},   {100ms, 400, 400, 50ms, "tap 1"},
                           {100ms, 400, 600, 100ms, "swipe"},  {100ms, 600, 600, 50ms, "tap 1"},
                           {100ms, 600, 600, 600ms, "neither"}};
  std::string seen;
  const auto ups = Touches::FingerUps().Subscribe([&](Finger& finger) {
    seen = finger.Tap ? "tap " + std::to_string(finger.TapCount) : finger.Swipe ? "swipe" : "neither";
  });
  for (const auto& touch : touches) {
    Pass(touch.pauseBefore);
    Touches::Press(7, {touch.from, 100});
    Pass(touch.held);
    Touches::Move(7, {touch.to, 100});
    Touches::Release(7);
    Pass(30ms);
    EXPECT_EQ(std::exchange(seen, {}), touch.is) << "touch " << &touch - touches;
    EXPECT_THAT(Touches::Fingers(), IsEmpty());
  }
}

TEST(TouchesTest, AFingerThatRollsOrJustMissesASmallControlMeansIt) {
  RegisterUIClasses();
  Screen::SetSize({1920, 1080});
  Touches::SetDpi(400);
  const auto top = Instantiate(
      LoadTemplate("Top", R"({ "Canvas": {}, "GraphicRaycaster": {}, "ScrollView": { "content": "List" }, "children": {
    "List": { "RectTransform": {} },
    "Small": { "Graphic": {}, "Button": {}, "RectTransform": { "sizeDelta": [60, 60] } },
    "Neighbour": { "Graphic": {}, "Button": {}, "RectTransform": { "anchoredPosition": [70, 0], "sizeDelta": [60, 60] } },
    "Tile": { "Graphic": {}, "Button": {}, "RectTransform": { "anchoredPosition": [0, 300], "sizeDelta": [200, 200] }, "children": {
      "Mark": { "Graphic": {}, "Button": {}, "RectTransform": { "anchoredPosition": [70, 70], "sizeDelta": [40, 40] } } } },
    "Corner": { "Graphic": {}, "Button": {}, "RectTransform": { "anchoredPosition": [-880, -460], "sizeDelta": [60, 60] } },
    "Inner": { "Graphic": {}, "Button": {}, "RectTransform": { "anchoredPosition": [830, 0], "sizeDelta": [60, 60] } },
    "Covered": { "Graphic": {}, "Button": {}, "RectTransform": { "anchoredPosition": [500, 0], "sizeDelta": [60, 60] } },
    "Lid": { "Graphic": {}, "RectTransform": { "anchoredPosition": [500, 0], "sizeDelta": [90, 90] } } } })"));
  std::string pressed;
  std::vector<Subscription> clicks;
  for (const auto& button : top->GetComponentsInChildren<Button>())
    clicks.push_back(button->Clicked.Subscribe([&, name = button->Name()] { pressed += name; }));
  Pass();
  // Points are offsets from the middle of the screen. A near miss goes to the nearest small
  // control: 33 is 3 from Small and 7 from Neighbour, and 37 is the reverse. A miss by 38 still
  // counts and one by 50 doesn't, but Corner is hit from 48 away on both axes. The large Tile gets
  // no margin, Mark wins over Tile from 15 outside its edge, and Lid also shields Covered from a
  // touch beside both.
  const std::pair<Vector2, std::string> touches[] = {
      {{0, 0}, "Small"},    {{-68, 0}, "Small"},    {{0, 68}, "Small"},     {{-80, 0}, ""},
      {{33, 0}, "Small"},   {{37, 0}, "Neighbour"}, {{42, 0}, "Neighbour"}, {{-110, 300}, ""},
      {{-95, 300}, "Tile"}, {{70, 335}, "Mark"},    {{10, 310}, "Tile"},    {{-958, -538}, "Corner"},
      {{-880, -380}, ""},   {{450, 0}, ""},         {{895, 0}, "Inner"},    {{950, 0}, ""}};
  for (const auto& [fromMiddle, expected] : touches) {
    const auto point = Vector2{960, 540} + fromMiddle;
    Touches::Press(7, point);
    // The finger rolls by about 21 pixels, which must neither spoil the click nor turn it into
    // scrolling.
    Touches::Move(7, point + Vector2{15, 15});
    Touches::Release(7);
    Pass(30ms);
    EXPECT_EQ(std::exchange(pressed, {}), expected) << fromMiddle.x << ", " << fromMiddle.y;
  }
  Touches::SetDpi(96);
  Scenes::Clear();
}

TEST(TouchesTest, EachThumbPressesAControlOfItsOwn) {
  RegisterUIClasses();
  Screen::SetSize({1920, 1080});
  const auto top = Instantiate(LoadTemplate("Top", R"({ "Canvas": {}, "GraphicRaycaster": {}, "children": {
    "Left": { "Graphic": {}, "Button": {}, "RectTransform": { "anchoredPosition": [-500, 0], "sizeDelta": [90, 90] } },
    "Right": { "Graphic": {}, "Button": {}, "RectTransform": { "anchoredPosition": [500, 0], "sizeDelta": [90, 90] } },
    "Slider": { "Graphic": {}, "Slider": { "handle": "Handle" }, "RectTransform": { "anchoredPosition": [0, 300], "sizeDelta": [800, 90] },
      "children": { "Handle": { "RectTransform": { "sizeDelta": [10, 10] } } } } } })"));
  std::string pressed;
  std::vector<Subscription> clicks;
  for (const auto& button : top->GetComponentsInChildren<Button>())
    clicks.push_back(button->Clicked.Subscribe([&, name = button->Name()] { pressed += name; }));
  Pass();
  const Vector2 left{460, 540}, right{1460, 540}, ground{960, 200};

  Touches::Press(1, left);
  Touches::Press(2, right);
  Touches::Release(1);
  Touches::Press(3, left);
  Touches::Release(2);
  Touches::Release(3);
  EXPECT_EQ(std::exchange(pressed, {}), "LeftRightLeft") << "fast fingers overlap";

  const auto taps = Touches::FingerUps().Subscribe([&](Finger& finger) {
    if (!finger.StartedOverGui) pressed += "Ground";
  });
  Pass(200ms);
  // The tap on the ground must be reported before the click on Right, whether or not a frame has
  // seen the first finger before the second comes down.
  for (const bool isSeen : {true, false}) {
    Touches::Press(1, ground);
    if (isSeen) Pass();
    Touches::Press(2, right);
    Touches::Release(1);
    Touches::Release(2);
    EXPECT_EQ(std::exchange(pressed, {}), "GroundRight") << "whom it orders is chosen after it";
    Pass(200ms);
  }

  Touches::Press(1, ground);
  Touches::Press(2, right);
  Touches::Move(1, ground + Vector2{300, 0});
  Touches::Release(2);
  Touches::Press(2, right);
  Touches::Move(2, ground);
  Touches::Release(2);
  Touches::Release(1);
  EXPECT_EQ(std::exchange(pressed, {}), "Right") << "the other thumb drags the view meanwhile";

  const auto slider = top->GetComponentInChildren<Slider>();
  Touches::Press(1, {960, 840});
  Touches::Press(2, {660, 840});
  Touches::Move(2, {760, 840});
  Touches::Release(2);
  // The track runs from 560 to 1360, so 960 is 0.5 and 1160 will be 0.75; the second finger at 760
  // would have made it 0.25.
  EXPECT_NEAR(slider->Value(), 0.5, 0.01) << "it belongs to the first finger";
  Touches::Move(1, {1160, 840});
  Touches::Release(1);
  EXPECT_NEAR(slider->Value(), 0.75, 0.01);
  Pass(200ms);

  pressed.clear();
  Touches::SetMouseIsAFinger(true);
  Mouse::Move(left);
  Mouse::Press();
  // The button is still held here; losing the focus cancels the finger instead of lifting it, so
  // Left isn't clicked.
  Application::Focuses().Raise(false);
  EXPECT_EQ(std::exchange(pressed, {}), "") << "another window has taken the focus";
  Application::Focuses().Raise(true);
  Touches::SetMouseIsAFinger(false);
  Pass(200ms);
  EXPECT_THAT(Touches::Fingers(), IsEmpty());
  Scenes::Clear();
}

TEST(TouchesTest, ATapStaysOneHoweverSlowTheFramesAre) {
  struct Touch {
    std::optional<std::chrono::milliseconds> press, release;  // as the window has timed them
    int frames;                                               // between the two
    bool isTap;
  };
  // With times from the window only these count: 100 ms is a tap even if a frame of 900 ms lies
  // between, and 600 ms is none. Without them the frames decide: none or one between still makes a
  // tap, two don't.
  const Touch touches[] = {{5000ms, 5100ms, 1, true}, {5000ms, 5600ms, 1, false}, {5000ms, 5100ms, 0, true},
                           {{}, {}, 0, true},         {{}, {}, 1, true},          {{}, {}, 2, false}};
  std::optional<bool> isTap;
  const auto ups = Touches::FingerUps().Subscribe([&](Finger& finger) { isTap = finger.Tap; });
  for (const auto& touch : touches) {
    Touches::SetTime(touch.press);
    Touches::Press(7, {100, 100});
    for (int frame = 0; frame < touch.frames; ++frame) FrameLoop::RunFrame(900ms);
    Touches::SetTime(touch.release);
    Touches::Release(7);
    Frames(3, 900ms);
    EXPECT_EQ(std::exchange(isTap, {}), touch.isTap) << "touch " << &touch - touches;
  }
  Touches::SetTime({});
}

TEST_F(InputActionTest, OnAPhoneTheMouseIsOneFingerOrWithCtrlTwo) {
  Touches::SetMouseIsAFinger(true);
  const auto fingersOfPress = [] {
    // The last place of the pointer before Ctrl goes down becomes that of the second finger, so
    // this move must come first.
    Mouse::Move({100, 100});
    Keyboard::Press(Key::LeftCtrl);
    Mouse::Move({300, 100});
    Mouse::Press();
    Mouse::Press(PointerButton::Secondary);
    Pass();
    std::vector<float> places;
    for (const auto& finger : Touches::Fingers()) places.push_back(finger->ScreenPosition.x);
    Mouse::Release();
    Keyboard::Release(Key::LeftCtrl);
    Pass(30ms);
    return places;
  };
  Touches::SetMultiTouch(false);
  EXPECT_THAT(fingersOfPress(), ElementsAre(300));
  Touches::SetMultiTouch(true);
  EXPECT_THAT(fingersOfPress(), ElementsAre(300, 100));
  EXPECT_THAT(Heard(), IsEmpty());
  Touches::SetMouseIsAFinger(false);
}

TEST_F(InputActionTest, WhatIsHeldIsLetGoWhenAnotherWindowTakesTheFocus) {
  Mouse::Move({100, 100});
  Mouse::Press(PointerButton::Secondary);
  EXPECT_THAT(Heard(), ElementsAre("+Cancel"));
  // Cancel must end although the test never calls Mouse::Release; the mouse does it for each
  // button that is held.
  Application::Focuses().Raise(false);
  EXPECT_THAT(Heard(), ElementsAre("-Cancel"));
  Application::Focuses().Raise(true);
  EXPECT_FALSE(Mouse::IsInWindow());  // until it moves there
  Mouse::Move({120, 100});
  EXPECT_TRUE(Mouse::IsInWindow());
}

}  // namespace
}  // namespace game
