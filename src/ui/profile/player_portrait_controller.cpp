/*
 * Writes a player's name into labels, and puts his avatar and frame into a view. Every way of
 * setting up a portrait ends in ApplySprite, which takes the asset addresses from the
 * configuration and loads the two pictures one after the other. Each run begins a new turn in the
 * shared _load and checks it after each wait, so a cancelled run applies nothing more. The id and
 * the action are stored apart from the pictures, for the button to use.
 */
#include "ui/profile/player_portrait_controller.h"

#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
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

const LoggerOf<PlayerPortraitController> s_log;

// Tries the entries one by one, as they are keyed by id and not by hash. The first match wins, and
// an empty id comes back when there is none.
template <class Configs>
std::string IdWithHash(const Configs& configs, int hash, std::string_view textForNone) {
  for (const auto& [id, config] : configs)
    if (IdHash(id) == hash) return id;
  // Zero without a match passes silently, while any other unknown hash is logged.
  if (hash != 0) s_log.Warning(textForNone, "SetUpUnchangeable", hash);
  return {};
}

// Null when there is no such picture.
Task<Ref<Sprite>> Load(std::shared_ptr<IAssetProvider> assets, std::string address, std::string id,
                       std::string_view textForFailure) {
  // An entry without a picture ends here, before the provider is asked.
  if (address.empty()) co_return nullptr;
  try {
    co_return co_await assets->LoadAsync<Sprite>(address);
  } catch (...) {
    const auto error = std::current_exception();
    // A failed load becomes null like a missing picture, so the caller needs no error handling of
    // its own. Cancellation is an ordinary end here and isn't logged.
    if (!IsCausedByCancellation(error)) s_log.Error(error, textForFailure, "ApplySprite", id);
  }
  co_return nullptr;
}

}  // namespace

void PlayerNameController::SetUp(const std::string& playerName) {
  for (const auto& label : {_textViewNormal, _textViewSubscription}) {
    if (!label) continue;
    // Rich text goes off before the name is set, so that tags in a name aren't read as markup.
    label->SetRich(false);
    label->SetText(ToPlainName(playerName));
  }
}

void PlayerNameController::Visit(Fields& fields) {
  fields("_textViewNormal", _textViewNormal, ".");
  fields("_textViewSubscription", _textViewSubscription, "");
}

void PlayerPortraitController::SetUp(const protomodel::player::IProfile& profile, ClickAction onClick) {
  // The load isn't awaited: the id, the action and the mark below don't depend on the pictures.
  ApplySprite(profile.Icon(), profile.Frame()).Forget();
  _id = profile.Id();
  _onClick = std::move(onClick);
  SetVisible(_flagNew, profile.HasNewIcon() || profile.HasNewFrame());
}

Task<> PlayerPortraitController::SetUpUnchangeable(std::string iconId, std::string frameId, std::string id,
                                                   ClickAction onClick) {
  _id = std::move(id);
  co_await ApplySprite(iconId, frameId);
  _onClick = std::move(onClick);
}

// Isn't a coroutine itself: it turns both hashes into ids and returns the other overload's task.
// That one takes its strings by value, so they outlive this call.
Task<> PlayerPortraitController::SetUpUnchangeable(int iconHash, int frameHash, std::string id, ClickAction onClick) {
  const auto config = MetaServer::Config();
  return SetUpUnchangeable(IdWithHash(config->profileAvatars, iconHash, "{0} failed to find avatar by hash id: {1}"),
                           IdWithHash(config->profileFrames, frameHash, "{0} failed to find frame by hash id: {1}"),
                           std::move(id), std::move(onClick));
}

Task<> PlayerPortraitController::ApplySprite(std::string iconId, std::string frameId) {
  // Begun with the destroy token, so that the end of the component cancels the load too.
  const auto load = _load.Begin(DestroyToken());
  const auto config = MetaServer::Config();
  // Fetched by the first load and kept for later ones, until OnDestroy disposes it. A portrait
  // that never loads has none to dispose.
  if (!_assetProvider) _assetProvider = GlobalServices::Get<IAssetProvider>();
  const auto avatar = co_await Load(_assetProvider, config->profileAvatars.Get(iconId).OrEmpty().sprite, iconId,
                                    "{0}: Exception during avatar loading. Item id: {1}");
  // By now the component may be gone or have begun another load, so its members mustn't be touched
  // and the frame isn't asked for.
  if (load.IsCancelled()) co_return;
  // Null is passed on as well: it makes the view go back to the template's picture.
  _playerAvatarView->ApplyAvatar(avatar);
  const auto frame = co_await Load(_assetProvider, config->profileFrames.Get(frameId).OrEmpty().sprite, frameId,
                                   "{0}: Exception during frame loading. Item id: {1}");
  if (!load.IsCancelled()) _playerAvatarView->ApplyFrame(frame);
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
