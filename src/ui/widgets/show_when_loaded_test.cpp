/*
 * Finishes competing loads for one image in a chosen order and checks which picture stays.
 */
#include "ui/widgets/show_when_loaded.h"

#include <gtest/gtest.h>

#include "platform/scene/scenes.h"
#include "platform/tasks/completion_source.h"

namespace game {
namespace {

TEST(ShowWhenLoadedTest, TheLastPictureAskedForIsShownWhicheverComesFirst) {
  Sprite late("late", nullptr, {0, 0, 8, 8}, {});
  Sprite wanted("wanted", nullptr, {0, 0, 8, 8}, {});
  const auto image = GameObject::Create("Icon")->AddComponent<Image>();
  const auto look = [&] { return image->GetSprite() ? image->GetSprite()->Name() : "nothing"; };
  TaskCompletionSource<Ref<Sprite>> former;
  TaskCompletionSource<Ref<Sprite>> latter;
  ShowWhenLoaded(image, former.Task()).Forget();
  ShowWhenLoaded(image, latter.Task()).Forget();
  EXPECT_EQ(look(), "nothing");
  // The newer load finishes first, and the older one mustn't replace its picture.
  latter.TrySetResult(Ref(&wanted));
  former.TrySetResult(Ref(&late));
  EXPECT_EQ(look(), "wanted");

  TaskCompletionSource<Ref<Sprite>> outdated;
  ShowWhenLoaded(image, outdated.Task()).Forget();
  // A finished load has to show its picture without waiting, and still outrank the older one.
  ShowWhenLoaded(image, FromResult(Ref(&late))).Forget();  // is there already
  outdated.TrySetResult(Ref(&wanted));
  EXPECT_EQ(look(), "late");
  // The sprites live on the stack, so the image that refers to them goes first.
  Scenes::Clear();
}

}  // namespace
}  // namespace game
