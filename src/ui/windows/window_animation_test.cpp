/*
 * Plays the animations on windows made from small JSON templates, with time moved by hand in
 * frames of 100 ms. The tests look at the canvas or the group's alpha once a play has ended, and
 * at plays whose window is destroyed under them.
 */
#include "ui/windows/window_animation.h"

#include <gmock/gmock.h>

#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/ui_classes.h"
#include "ui/windows/ui_service_starter.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// Frames of 100 ms until the task has ended, and so many more.
void Finish(const Task<>& task, int more = 0) {
  for (int frame = 0; !task.IsDone(); ++frame) {
    // Ten frames, or one second, is the limit, so a task that never ends fails the test instead of
    // hanging it.
    ASSERT_LT(frame, 10);
    FrameLoop::RunFrame(100ms);
  }
  task.Result();
  while (more-- > 0) FrameLoop::RunFrame(100ms);
}

class WindowAnimationTest : public ::testing::Test {
 protected:
  WindowAnimationTest() {
    // Templates name their components by class, so the classes have to be registered before Make
    // is called.
    RegisterUIClasses();
    RegisterWindowClasses();
  }
  ~WindowAnimationTest() override { Scenes::Clear(); }

  static Ref<UIWindowAnimationBase> Make(std::string_view json) {
    return Instantiate(LoadTemplate("Window", json))->GetComponent<UIWindowAnimationBase>();
  }
};

TEST_F(WindowAnimationTest, EachKindComesToItsEndWithoutClips) {
  for (const auto* const json : {R"({"UIWindowAnimator": {}})", R"({"UIWindowCanvasDeactivate": {}})",
                                 R"({"UIWindowFade": {}})", R"({"UIWindowFade": {}, "active": false})"}) {
    const auto animation = Make(json);
    // Hiding a window that was never shown has to end too.
    Finish(animation->PlayHideAnimation(false));
    for (const bool isAnimated : {true, false}) {
      Finish(animation->PlayShowAnimation(isAnimated));
      EXPECT_TRUE(animation->GetCanvas()->IsActiveAndEnabled()) << json;
      Finish(animation->PlayHideAnimation(isAnimated));
      EXPECT_FALSE(animation->GetCanvas()->IsEnabled()) << json;
    }
  }
}

TEST_F(WindowAnimationTest, ALatePartComesUnlessItsWindowHasGone) {
  const auto window =
      Make(R"({"UIWindowSubAnimationDelayer": {"_animation": "Part"}, "children": {"Part": {"UIWindowFade": {}}}})");
  const auto part = window->GetComponentInChildren<CanvasGroup>();
  // The show doesn't wait for the part. Six more frames make 600 ms, short of the default delay of
  // 700 ms.
  Finish(window->PlayShowAnimation(false), 6);
  EXPECT_EQ(part->Alpha(), 0);
  // Ten frames, 1000 ms, would be enough for the part to appear if the hide hadn't cancelled it.
  Finish(window->PlayHideAnimation(false), 10);
  EXPECT_EQ(part->Alpha(), 0);
  // Nine frames cover the delay of 700 ms and the frame that the fade waits before it sets the
  // alpha.
  Finish(window->PlayShowAnimation(false), 9);
  EXPECT_EQ(part->Alpha(), 1);
}

TEST_F(WindowAnimationTest, EndsQuietlyWithAWindowThatIsDestroyedMeanwhile) {
  const auto window = Make(R"({"UIWindowFade": {}})");
  Finish(window->PlayShowAnimation(false));
  const auto hiding = window->PlayHideAnimation(true);
  const auto other = Make(R"({"UIWindowFade": {}})");
  const auto showing = other->PlayShowAnimation(true);
  // No frame has run since both plays began, so each is caught on its way, one hiding and one
  // showing.
  Destroy(window->GetGameObject());
  Destroy(other->GetGameObject());
  Finish(hiding);
  Finish(showing);
}

}  // namespace
}  // namespace game
