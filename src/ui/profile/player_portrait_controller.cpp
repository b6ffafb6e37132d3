#include "ui/profile/player_portrait_controller.h"

#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/player/i_profile.h"
#include "ui/profile/player_views.h"
#include "ui/widgets/button.h"

namespace game {
namespace {

template <class Configs>
std::string IdWithHash(const Configs& configs, int hash) {
  for (const auto& [id, config] : configs)
    if (IdHash(id) == hash) return id;
  return {};
}

}  // namespace

void PlayerNameController::SetUp(const std::string& playerName) {
  for (const auto& label : {_textViewNormal, _textViewSubscription}) {
    if (!label) continue;
    label->SetRich(false);
    label->SetText(ToPlainName(playerName));
  }
}

void PlayerNameController::Visit(Fields& fields) {
  fields("_textViewNormal", _textViewNormal, ".");
  fields("_textViewSubscription", _textViewSubscription, "");
}

void PlayerPortraitController::SetUp(const protomodel::player::IProfile& profile, ClickAction onClick) {
  ApplySprite(profile.Icon(), profile.Frame()).Forget();
  _id = profile.Id();
  _onClick = std::move(onClick);
  if (_flagNew) _flagNew->SetActive(profile.HasNewIcon() || profile.HasNewFrame());
}

Task<> PlayerPortraitController::SetUpUnchangeable(std::string iconId, std::string frameId, std::string id,
                                                   ClickAction onClick) {
  _id = std::move(id);
  co_await ApplySprite(iconId, frameId);
  _onClick = std::move(onClick);
}

Task<> PlayerPortraitController::SetUpUnchangeable(int iconHash, int frameHash, std::string id, ClickAction onClick) {
  const auto config = MetaServer::Config();
  return SetUpUnchangeable(IdWithHash(config->profileAvatars, iconHash), IdWithHash(config->profileFrames, frameHash),
                           std::move(id), std::move(onClick));
}

Task<> PlayerPortraitController::ApplySprite(std::string iconId, std::string frameId) {
  const auto load = _load.Begin(DestroyToken());
  const auto config = MetaServer::Config();
  if (!_assetProvider) _assetProvider = GlobalServices::Get<IAssetProvider>();
  if (const auto& avatar = config->profileAvatars.Get(iconId).OrEmpty(); !avatar.sprite.empty()) {
    const auto sprite = co_await _assetProvider->LoadAsync<Sprite>(avatar.sprite);
    if (load.IsCancelled()) co_return;
    _playerAvatarView->ApplyAvatar(sprite);
  }
  if (const auto& frame = config->profileFrames.Get(frameId).OrEmpty(); !frame.sprite.empty()) {
    const auto sprite = co_await _assetProvider->LoadAsync<Sprite>(frame.sprite);
    if (!load.IsCancelled()) _playerAvatarView->ApplyFrame(sprite);
  }
}

void PlayerPortraitController::SetSubscriptionStatus(bool isActive) {
  _playerAvatarView->SetSubscriptionStatus(isActive);
}

void PlayerPortraitController::OnWake() {
  if (_button) _button->Clicked.Subscribe(this, &PlayerPortraitController::OnButtonClicked);
}

void PlayerPortraitController::OnDestroy() {
  if (_assetProvider) _assetProvider->Dispose();
}

void PlayerPortraitController::OnButtonClicked() {
  if (_onClick) _onClick(_id);
}

void PlayerPortraitController::Visit(Fields& fields) {
  fields("_playerAvatarView", _playerAvatarView, ".");
  fields("_button", _button, "");
  fields("_flagNew", _flagNew, "");
}

}  // namespace game
