/*
 * Loads widgets from small JSON templates, runs frames of a set length and compares what is seen
 * with what is expected. The fixture registers the component classes first, as the templates call
 * them by name, and clears the scenes after each test so that no widget lives on into the next.
 */
#include <gmock/gmock.h>

#include "platform/animation/animation_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"
#include "platform/ui/ui_classes.h"
#include "ui/effects/animator_drivers.h"
#include "ui/effects/deliverable_resource.h"
#include "ui/widgets/animated_texts.h"
#include "ui/widgets/labeled_bars.h"
#include "ui/widgets/widget_classes.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;

class AnimatedWidgetsTest : public ::testing::Test {
 protected:
  AnimatedWidgetsTest() {
    RegisterUIClasses();
    RegisterAnimationClasses();
    RegisterWidgetClasses();
  }
  ~AnimatedWidgetsTest() override { Scenes::Clear(); }

  template <class T>
  static Ref<T> Load(const char* json) {
    return Instantiate(LoadTemplate("Widget", json))->GetComponent<T>();
  }
};

TEST_F(AnimatedWidgetsTest, TypingKeepsItsPaceAndCutsNeitherTagsNorLetters) {
  const auto text = Load<PrintingText>(R"({ "Label": {}, "PrintingText": {} })");
  text->SetText("a<b>ä</b><");
  std::vector<std::string> shown;
  // At 0.1 s a step the clock reads 0.062, 0.124, 0.086, 0.148 and 0.110 s, so the second, fourth
  // and fifth frames take one step each. The fourth takes "<b>" with both bytes of "ä", the fifth
  // "</b>" and the unclosed "<".
  for (int i = 0; i < 5; ++i) {
    Frames(1, 62ms);
    shown.push_back(text->GetText());
  }
  EXPECT_THAT(shown, ElementsAre("", "a", "a", "a<b>ä", "a<b>ä</b><"));
}

TEST_F(AnimatedWidgetsTest, BarsStayWithinTheirRoom) {
  const auto bar = Load<UILabeledRectBar>(R"({ "RectTransform": { "sizeDelta": [200, 20] },
    "UILabeledRectBar": { "_fillParent": ".", "_shortString": true },
    "children": { "FillRect": {}, "Label": { "Label": {} } } })");
  // 12500 of 20000 fills 125 of the 200 units. The width stops at 200 and at 0, also for a maximum
  // of 0, while the text keeps the value as it was given.
  const struct {
    int value, max;
    float width;
    std::string text;
  } cases[] = {
      {12500, 20000, 125, "12.5K/20.0K"}, {150, 100, 200, "150/100"}, {-5, 100, 0, "-5/100"}, {3, 0, 0, "3/0"}};
  for (const auto& one : cases) {
    bar->Set(one.value, one.max);
    EXPECT_EQ(bar->GetTransform()->Find("FillRect")->As<RectTransform>()->Size().x, one.width) << one.text;
    EXPECT_EQ(bar->GetComponentInChildren<Label>()->GetText(), one.text);
  }
}

TEST_F(AnimatedWidgetsTest, AFlightArrivesByItsWaypointUnlessItIsCancelled) {
  for (const bool isCancelled : {false, true}) {
    const auto coin = Load<DeliverableResource>(R"({ "Image": {}, "DeliverableResource": {} })");
    const auto waypoint = GameObject::Create("Waypoint")->GetTransform();
    waypoint->SetPosition({50, 80, 0});
    int arrivals = 0;
    float highest = 0;
    coin->Init({}, {}, {100, 0, 0}, {waypoint}, 1, [&](auto) { ++arrivals; });
    CancellationTokenSource leaving;
    const auto flight = coin->Launch(100, leaving.Token());
    // Cancelled before the first frame, so the coin must not have moved at all.
    if (isCancelled) leaving.Cancel();
    for (int frame = 0; frame < 150; ++frame) {
      Frames(1, 10ms);
      // The end position alone wouldn't tell whether the coin came by the waypoint at y = 80, so
      // the highest point is kept.
      highest = std::max(highest, coin->GetTransform()->Position().y);
    }
    // Cancelling doesn't make the task fail; only the missing arrival tells the two cases apart.
    EXPECT_EQ(flight.Status(), TaskStatus::Succeeded);
    EXPECT_EQ(arrivals, isCancelled ? 0 : 1);
    // Positions are seen only every 10 ms, so the top may be missed by a little.
    EXPECT_NEAR(highest, isCancelled ? 0 : 80, 2);
    EXPECT_EQ(coin->GetTransform()->Position().x, isCancelled ? 0 : 100);
    EXPECT_EQ(coin->GetComponent<Image>()->Alpha(), isCancelled ? 0 : 1);
  }
}

TEST_F(AnimatedWidgetsTest, AResultIsToldOnceAlsoWithoutStates) {
  const auto result = Load<EquipmentAnimationController>(R"({ "Animator": {}, "EquipmentAnimationController": {} })");
  std::string log;
  const auto onResult =
      result->OnResultShownEvent.Subscribe([&](bool isSuccess) { log += isSuccess ? "yes " : "no "; });
  const auto onEnd = result->OnAnimationEnd.Subscribe([&] { log += "end "; });
  for (const bool isSuccess : {true, false}) {
    // The animator has no states, yet the result must still play after 150 ms and have ended by
    // 300 ms. An end that came later would stand behind the "no" in the log.
    result->ShowResult(isSuccess);
    Frames(3, 50ms);
    EXPECT_TRUE(result->IsPlaying());
    Frames(3, 50ms);
  }
  EXPECT_EQ(log, "yes end no end ");
}

}  // namespace
}  // namespace game
