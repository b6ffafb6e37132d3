/*
 * Sends real pointer input to a button on a canvas and logs which handlers run. One slow task is
 * held open to see that clicks are refused meanwhile, and then made to fail to see that the button
 * recovers.
 */
#include "ui/widgets/button.h"

#include <gmock/gmock.h>

#include "platform/scene/scenes.h"
#include "platform/tasks/completion_source.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/screen.h"

namespace game {
namespace {

using ::testing::ElementsAre;

TEST(UIButtonTest, ClicksWaitForTheirTasks) {
  Screen::SetSize({1920, 1080});
  const auto canvas = GameObject::Create<RectTransform>("Canvas")->AddComponent<Canvas>();
  const auto button = GameObject::Create("Button", canvas->GetTransform())->AddComponent<UIButton>();
  button->GetGameObject()->AddComponent<Image>();
  std::vector<std::string> log;
  TaskCompletionSource<> slow;
  const auto onClick = button->Clicked.Subscribe([&] { log.push_back("click"); });
  const auto onRightClick = button->RightClicked.Subscribe([&] { log.push_back("right"); });
  const auto onEnter = button->PointerEntered.Subscribe([&] { log.push_back("enter"); });
  // Nobody completes this task, yet the button is expected to be free as soon as the slow one
  // ends.
  const auto onFirst = button->ClickedAsync.Subscribe([&]() -> Task<> { return TaskCompletionSource<>().Task(); });
  const auto onSlow = button->ClickedAsync.Subscribe([&] {
    log.push_back("work");
    return slow.Task();
  });
  const auto click = [&](PointerButton with = PointerButton::Primary) {
    PointerInput::Move({960, 540});
    PointerInput::Press(with);
    PointerInput::Release(with);
    // Hands the log over and empties it, so each check sees its own click only. "enter" comes just
    // once because the pointer stays on the button.
    return std::exchange(log, {});
  };

  EXPECT_THAT(click(), ElementsAre("enter", "click", "work"));
  EXPECT_THAT(click(), ElementsAre());
  EXPECT_THAT(click(PointerButton::Secondary), ElementsAre());
  slow.TrySetException(std::make_exception_ptr(InvalidOperationException("The work failed.")));
  EXPECT_THAT(click(PointerButton::Secondary), ElementsAre("right"));
  // The slow task has failed already, so this click's work ends at once and leaves no block
  // behind. The next refusal is thus due to SetInteractable.
  EXPECT_THAT(click(PointerButton::Middle), ElementsAre("click", "work"));
  button->SetInteractable(false);
  EXPECT_THAT(click(), ElementsAre());
  button->SetInteractable(true);
  button->RemoveOnClickActions();
  EXPECT_THAT(click(), ElementsAre());
  PointerInput::Leave();
  Scenes::Clear();
}

}  // namespace
}  // namespace game
