/*
 * Plays the showing animation of a page and loads the picture of an event.
 */
#include "features/events/window/event_page.h"

#include "ui/visual/item_looks.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::events {

// Without animation the clip starts at 1, its end, instead of 0.
void InGameSubScreenBase::Show(bool isAnimated) { _animation->Play("Show", isAnimated ? 0 : 1); }

void EventPicture::Show(std::string address, std::shared_ptr<IAssetProvider> assets) {
  ShowWhenLoaded(_image, VisualConfigUtils::LoadAddressedSprite(std::move(assets), std::move(address), DestroyToken()))
      .Forget();
}

}  // namespace game::events
