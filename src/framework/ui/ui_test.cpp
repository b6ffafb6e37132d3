/*
 * Checks the UI helpers by driving frames by hand: each test sets up a tween or a small object
 * tree, lets a known time pass and compares the state. Times are chosen so that a tween is clearly
 * halfway or clearly over when it is looked at.
 */
#include <gmock/gmock.h>

#include <chrono>

#include "framework/ui/extended_toggle.h"
#include "framework/ui/graphic_extensions.h"
#include "framework/ui/rect_transform_extensions.h"
#include "framework/ui/tween_extensions.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/ui/canvas.h"
#include "platform/ui/screen.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/ui_classes.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;

class UIExtensionsTest : public ::testing::Test {
 protected:
  // Objects made by one test would otherwise still be in the scene for the next.
  ~UIExtensionsTest() override { Scenes::Clear(); }
};

TEST_F(UIExtensionsTest, TweensAreTasks) {
  float value = 0;
  std::vector<std::string> log;
  const auto start = [&](CancellationToken token) {
    auto tween = TweenTo([&] { return value; }, [&](float now) { value = now; }, 1, 0.3f);
    return AsTask(tween, token, [&] { log.emplace_back("killed"); }, [&] { log.emplace_back("completed"); });
  };
  const auto task = start({});
  // Four frames make 0.4 seconds, enough for the tween's 0.3.
  Frames(4, 100ms);
  EXPECT_EQ(task.Status(), TaskStatus::Succeeded);
  EXPECT_EQ(value, 1);
  // A completed tween is killed as well, yet its task stays succeeded.
  EXPECT_THAT(log, ElementsAre("completed", "killed"));

  log.clear();
  CancellationTokenSource source;
  const auto cancelled = start(source.Token());
  Frames(1, 100ms);
  source.Cancel();
  // Cancelling the source alone doesn't end the tween: the token is looked at in the tween's
  // update, a frame later.
  EXPECT_EQ(cancelled.Status(), TaskStatus::Pending);
  Frames(1, 100ms);
  EXPECT_EQ(cancelled.Status(), TaskStatus::Cancelled);
  EXPECT_THAT(log, ElementsAre("killed"));
}

TEST_F(UIExtensionsTest, LoopingTweensRest) {
  float value = 0;
  auto tween = TweenTo([&] { return value; }, [&](float now) { value = now; }, 10, 1);
  SetDelayForInfinite(tween.SetLoops(-1).SetEase(Ease::Linear), 2);
  std::vector<int> values;
  for (int i = 0; i < 9; ++i) {
    Frames(1, 500ms);
    // Ten times the value, so halfway to 10 is recorded as 50.
    values.push_back(static_cast<int>(value * 10));
  }
  // The tween loops without end and its functions refer to the local `value`, so it must not
  // outlive the test.
  tween.Kill();
  // A second there, two of rest, and again.
  EXPECT_THAT(values, ElementsAre(50, 100, 100, 100, 100, 0, 50, 100, 100));
}

TEST_F(UIExtensionsTest, RectanglesAndLayouts) {
  RegisterUIClasses();
  Screen::SetSize({960, 540});
  const auto canvas = Instantiate(LoadTemplate("Canvas", R"({
    "Canvas": {},
    "children": {
      "Panel": {
        "RectTransform": { "sizeDelta": [400, 200], "anchorMin": [0, 0], "anchorMax": [0, 0], "pivot": [0, 0] },
        "VerticalLayoutGroup": {},
        "children": {
          "Row": {
            "HorizontalLayoutGroup": { "spacing": 10 },
            "children": {
              "A": { "LayoutElement": { "preferredWidth": 30, "preferredHeight": 20 } },
              "B": { "LayoutElement": { "preferredWidth": 50, "preferredHeight": 40 } }
            }
          }
        }
      },
      "Scroll": {
        "ScrollView": { "content": "Content" },
        "children": { "Content": { "RectTransform": { "sizeDelta": [300, 100] } } }
      }
    }
  })"));
  const auto find = [&](const char* path) { return canvas->GetTransform()->Find(path)->As<RectTransform>(); };
  const auto panel = find("Panel");
  // The panel's 400 by 200 units are 200 by 100 in the world, as the canvas is scaled by half on
  // this screen.
  EXPECT_EQ(GetSize(panel), (Vector2{200, 100}));
  EXPECT_EQ(GetSize(panel), (Vector2{200, 100}));
  EXPECT_EQ(GetScreenRect(canvas->GetComponent<Canvas>()->GetRect()), (Rect{0, 0, 960, 540}));
  EXPECT_EQ(GetScreenRect(panel), (Rect{0, 0, 200, 100}));

  ForceRebuildLayoutImmediateRecursively(panel);
  // The width is 30 + 10 + 50, spacing included; the height is that of the taller child.
  EXPECT_EQ(find("Panel/Row")->Size(), (Vector2{90, 40}));
  EXPECT_EQ(find("Panel/Row/B")->Size(), (Vector2{50, 40}));
  SetWidth(panel, 300);
  // In the panel's own units, unlike the world size above; the height stays.
  EXPECT_EQ(panel->Size(), (Vector2{300, 200}));

  const auto scroll = find("Scroll")->GetComponent<ScrollView>();
  scroll->SetHorizontalNormalizedPosition(0.2f);
  ScrollTo(scroll, 0.3f, 0.2f, Ease::Linear).Forget();
  Frames(3, 100ms);
  // The target is added to the start: 0.2 + 0.3. Three frames outlast the 0.2 seconds of the move.
  EXPECT_NEAR(scroll->HorizontalNormalizedPosition(), 0.5f, 0.001f);

  // Who moves the list meanwhile goes where he wants.
  find("Scroll/Content")->SetSizeDelta({100, 300});
  // Dragging and scrolling are separate ways to take hold of the list, and either must stop the
  // move.
  for (const auto move : {&ScrollView::OnBeginDrag, &ScrollView::OnScroll}) {
    scroll->SetVerticalNormalizedPosition(1);
    ScrollListTo(scroll, 0, 0.4f);
    // Half of the 0.4 seconds, so the list is still under way when the player's event comes.
    Frames(2, 100ms);
    PointerEvent event;
    (scroll.Get()->*move)(event);
    // Read after the event, which may itself move the list. Had the tween survived, the three
    // frames below would carry it on to 0.
    const auto position = scroll->VerticalNormalizedPosition();
    Frames(3, 100ms);
    EXPECT_NEAR(scroll->VerticalNormalizedPosition(), position, 0.001f);
  }
}

TEST_F(UIExtensionsTest, AColourKeepsItsOpacity) {
  const auto graphic = GameObject::Create("Plate")->AddComponent<Graphic>();
  graphic->SetAlpha(0.5f);
  // The colour given is fully opaque, so a result of 0.5 shows that its own alpha was ignored.
  SetRGB(graphic, {1, 0, 0.25f, 1});
  EXPECT_EQ(graphic->GetColor(), (Color{1, 0, 0.25f, 0.5f}));
}

TEST_F(UIExtensionsTest, ExtendedToggleShowsWhatIsOff) {
  RegisterUIClasses();
  // The template below names this class, so it has to be registered before loading.
  ComponentClasses::Register<ExtendedToggle>();
  const auto object = Instantiate(LoadTemplate("Toggle", R"({
    "Toggle": { "on": true }, "ExtendedToggle": { "toggle": ".", "_disableState": "Off" }, "children": { "Off": {} }
  })"));
  const auto off = object->GetTransform()->Find("Off")->GetGameObject();
  // Already hidden though the toggle hasn't changed: enabling the component sets the state once.
  EXPECT_FALSE(off->IsActive());
  object->GetComponent<Toggle>()->SetOn(false);
  EXPECT_TRUE(off->IsActive());
}

}  // namespace
}  // namespace game
