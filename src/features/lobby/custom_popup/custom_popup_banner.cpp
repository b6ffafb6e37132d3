/*
 * Fills the banner of a popup and decides when it can be seen. UpdateView hides it if the popup is
 * another one or gone, sets the texts and starts LoadAndSetImage without waiting for it. That
 * coroutine sets the sprite and is the only place here that activates the banner, so a failed load
 * leaves a new popup's banner hidden.
 */
#include "features/lobby/custom_popup/custom_popup_banner.h"

#include "framework/assets/asset_provider.h"
#include "framework/logging/log_manager.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/custompopup/customPopup.proto.h"

namespace game::lobby {
namespace {

const LoggerOf<CustomPopupBanner> s_log;

}  // namespace

void CustomPopupBanner::UpdateView(const AdvertisedPopup& popup) {
  const auto load = _load.Begin(DestroyToken());
  // A repeated update with the same config leaves a visible banner up while its picture loads
  // again.
  if (!popup.config || popup.config != _popupConfig) GetGameObject()->SetActive(false);
  _popupConfig = popup.config;
  if (!_popupConfig) return s_log.Information("popupConfig is null");  // as for every newcomer
  SetFlagNewState(popup.isNew);
  _title->SetText(Translate(_popupConfig->bannerConfig.OrEmpty().title));
  _subTitle->SetText(Translate(_popupConfig->bannerConfig.OrEmpty().subTitle));
  LoadAndSetImage(_popupConfig, load).Forget();
}

// Takes the config by value, since _popupConfig may already belong to another popup when the load
// ends.
Task<> CustomPopupBanner::LoadAndSetImage(CustomPopupConfigPtr config, CancellationToken token) {
  const std::string address = config->bannerConfig.OrEmpty().image;
  if (address.empty()) co_return s_log.Error("Banner image is not set set up for popup: {0}", config->id);
  Ref<Sprite> sprite;
  try {
    sprite = co_await _assetProvider->LoadAsync<Sprite>(address, token);
  } catch (...) {
    // A cancelled load falls through with a null sprite to the warning below.
    if (!token.IsCancelled())
      co_return s_log.Error("Failed to load banner image for popup: {0}. Error: {1}", config->id,
                            std::current_exception());
  }
  if (token.IsCancelled() || !sprite)
    co_return s_log.Warning("Failed to load banner image for popup: {0}. isCanceled={1} sprite={2}", config->id,
                            token.IsCancelled(), static_cast<bool>(sprite));
  _image->SetSprite(sprite);
  GetGameObject()->SetActive(true);
}

void CustomPopupBanner::Visit(Fields& fields) {
  fields("_flagNew", _flagNew);
  fields("_button", _button, ".");
  fields("_image", _image);
  fields("_title", _title);
  fields("_subTitle", _subTitle);
}

}  // namespace game::lobby
