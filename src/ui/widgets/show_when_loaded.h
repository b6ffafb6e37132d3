#pragma once

#include "platform/graphics/sprite.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"

namespace game {

// Shows a picture that has to be loaded first:
//
//   ShowWhenLoaded(_icon, look->LoadIcon()).Forget();
//
// Until then the image isn't seen, unless the picture was there already; without any picture it stays so. Of several
// pictures the one that was asked for last is shown, whichever comes first. It fades in within so many seconds.
Task<> ShowWhenLoaded(Ref<Image> image, Task<Ref<Sprite>> load, float fadeTime = 0);

}  // namespace game
