/*
 * Waits for a sprite, puts it on the image and fades it in if asked.
 */
#include "ui/widgets/show_when_loaded.h"

#include "platform/animation/tween.h"

namespace game {

Task<> ShowWhenLoaded(Ref<Image> image, Task<Ref<Sprite>> load, float fadeTime) {
  const int turn = image->AwaitSprite();
  const auto sprite = co_await load;
  // During the wait the image may have been destroyed or given a newer turn.
  if (!image || !image->IsDue(turn)) co_return;
  image->SetSprite(sprite);
  image->SetEnabled(sprite != nullptr);
  if (fadeTime <= 0) co_return;
  image->SetAlpha(0);
  FadeTo(image, 1, fadeTime);
}

}  // namespace game
