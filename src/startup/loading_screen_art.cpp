/*
 * Carries the address of a picture from one start to a later one through a single entry in
 * PlayerPrefs. PreloadAsync writes the entry once the configured picture is available, and
 * GetSpriteAsync reads it. If the feature is off, the address is unknown or the load fails,
 * GetSpriteAsync turns to the fixed fallback, whose own failure does reach the caller.
 */
#include "startup/loading_screen_art.h"

#include <algorithm>

#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "platform/storage/player_prefs.h"

namespace game {
namespace {

const std::string kFallbackAddress = "Init/MainLoadingScreenSpriteLocal.png";
const std::string kCachedAddressPrefsKey = "MainLoadingScreen_SpriteAdress";

const LoggerOf<MainLoadingScreenSpriteProvider> s_log;

}  // namespace

Task<Ref<Sprite>> MainLoadingScreenSpriteProvider::GetSpriteAsync(CancellationToken token) {
  auto address = PlayerPrefs::GetString(kCachedAddressPrefsKey, kFallbackAddress);
  if (address != kFallbackAddress && !IsActive()) address = kFallbackAddress;
  // The entry may come from an earlier start, and the provider's keys may have changed since.
  if (address != kFallbackAddress && !Exists(address)) {
    s_log.Warning("Unable to find address [{0}], going to fallback", address);
    address = kFallbackAddress;
  }
  if (address != kFallbackAddress) {
    const auto load = _assetProvider->LoadAsync<Sprite>(address, token);
    // Ended() waits without throwing, so the error can be looked at here and answered with the
    // fallback.
    co_await load.Ended();
    if (!load.Error()) co_return load.Result();
    // Start-up waits for the picture, and mustn't end with it.
    s_log.Warning("Unable to load [{0}], going to fallback: {1}", address, load.Error());
  }
  co_return co_await _assetProvider->LoadAsync<Sprite>(kFallbackAddress, std::move(token));
}

Task<> MainLoadingScreenSpriteProvider::PreloadAsync(CancellationToken token) {
  // Stays null if the feature is off, there is no getter or the getter has nothing; an entry
  // stored earlier is then kept.
  const auto config = IsActive() && _getConfig ? _getConfig() : nullptr;
  if (!config) co_return;
  const auto address = config->common ? config->common->loadingScreenSpriteAddress : "";
  if (address.empty()) co_return s_log.Error("Address is empty");
  if (!Exists(address)) co_return s_log.Error("Unable to find loading screen sprite address [{0}]", address);
  if (co_await _assetProvider->GetAssetsDownloadSize(token, {address}) > 0)
    co_await _assetProvider->PreloadAssetsAsync(nullptr, token, {address});
  // Stored last: if the download throws, this line isn't reached and the previous address stays in
  // use.
  PlayerPrefs::SetString(kCachedAddressPrefsKey, address);
}

bool MainLoadingScreenSpriteProvider::IsActive() const {
  return _featureFlags->IsActive(FeatureNames::enableLoadingScreenLoading);
}

bool MainLoadingScreenSpriteProvider::Exists(const std::string& address) const {
  const auto& keys = _assetProvider->GetAllKeys();
  return std::ranges::find(keys, address) != keys.end();
}

}  // namespace game
