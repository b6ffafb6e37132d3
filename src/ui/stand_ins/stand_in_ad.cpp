/*
 * Plays a countdown of five seconds as an ad. The whole life of the picture lies in one coroutine,
 * whose locals hold the clean-up, the close key and the click, and let go of them when it ends.
 */
#include "ui/stand_ins/stand_in_ad.h"

#include <cmath>

#include "framework/locators/global_services.h"
#include "platform/assets/assets.h"
#include "platform/core/format.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/selectable.h"
#include "ui/input/ui_input_actions.h"

namespace game {

Task<bool> StandInAd::Play(std::string placement) {
  constexpr float kSeconds = 5;
  const auto ad = co_await Assets::Instantiate<StandInAd>("StandIns/Ad");
  // Destroys the picture on each way out, also when an exception ends the wait.
  const Subscription remove([object = ad->GetGameObject()] { Destroy(object); });
  Scenes::Keep(ad);
  ad->_placement->SetText(placement);
  const auto closeKey = GlobalServices::Get<IUIInputActions>()->OnCloseWindow([] {}, true);  // It isn't the game's now.
  bool isClosed = false;
  const auto clicks = ad->_closeButton->Clicked.Subscribe([&] { isClosed = true; });
  // The picture may be destroyed during a wait, so it is tested before each use. With 3.2 seconds
  // left the label says 4 and the bar stands at 0.36.
  for (float left = kSeconds; left > 0 && !isClosed && ad; left -= GameTime::Delta()) {
    ad->_countdown->SetText(Format("{0}", std::ceil(left)));
    ad->_progress->SetFillAmount(1 - left / kSeconds);
    co_await NextFrame();
  }
  co_return ad && !isClosed;
}

void StandInAd::Visit(Fields& fields) {
  fields("_placement", _placement);
  fields("_countdown", _countdown);
  fields("_progress", _progress);
  fields("_closeButton", _closeButton);
}

}  // namespace game
