/*
 * Downloads remote assets ahead of their use, by image key or by nation label.
 * RemoteAssetsNotBlockingShadowLoader gathers the pictures of current offers, events and the
 * battle pass. RemoteAssetsShadowLoader has two paths: LoadAllRemoteAssets fetches the labels
 * needed before play and reports progress through Report, while ShadowPreloadAssets quietly
 * fetches further nations by the player's rating. Both paths use the same nations buffer and asset
 * provider. RegisterRemoteAssets decides which implementation the rest of the game receives.
 */
#include "services/scenes/remote_assets_shadow_loader.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "platform/core/container.h"
#include "platform/core/text.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"

namespace game {
namespace {

using protomodel::cards::Nation;

const LoggerOf<RemoteAssetsNotBlockingShadowLoader> s_imagesLog;
const LoggerOf<RemoteAssetsShadowLoader> s_log;

constexpr const char* kLabelToPreloadBeforeStart = "RequireDownloadFromStart";
// A nation that can be played needs an entry here, or its label is left out of the preload.
constexpr std::pair<Nation, const char*> kLabelToPreloadMetaPerNation[] = {
    {Nation::USA, "USA_Meta"}, {Nation::Germany, "GER_Meta"}, {Nation::USSR, "USSR_Meta"}};

// Keeps the order of the nations. One without a label is logged and skipped, so the result can be
// shorter than the input.
std::vector<std::string> GetNationsLabelToPreload(const std::vector<Nation>& nations) {
  std::vector<std::string> labels;
  for (const auto nation : nations) {
    const auto* const label =
        std::ranges::find(kLabelToPreloadMetaPerNation, nation, &std::pair<Nation, const char*>::first);
    if (label != std::end(kLabelToPreloadMetaPerNation))
      labels.emplace_back(label->second);
    else
      s_log.Error("labelToPreloadMetaPerNation wasn't configured for nation {0}", nation);
  }
  return labels;
}

}  // namespace

Task<> RemoteAssetsNotBlockingShadowLoader::ShadowPreloadAssets() {
  // The turn is a local of the coroutine and is held until the preload ends or fails; a second
  // call meanwhile gets none and leaves.
  const auto turn = _preload.TryEnter();
  if (!turn || !_getProfile() || !_getConfig()) co_return;
  // There is no await between the null checks above and this call, so GetImageKeys can use profile
  // and configuration without checking them again.
  const auto keys = GetImageKeys();
  s_imagesLog.Information("Start to preload {0}", Join(keys, ", "));
  co_await _assetProvider->PreloadAssetsAsync(nullptr, {}, keys);
  s_imagesLog.Information("Finish to preload");
}

// Entries that the configuration doesn't know add nothing. Two known offers, one known event and a
// known pass give 2 * 2 + 3 + 3 = 10 keys.
std::vector<std::string> RemoteAssetsNotBlockingShadowLoader::GetImageKeys() const {
  const auto profile = _getProfile();
  const auto config = _getConfig();
  std::vector<std::string> keys;
  for (const auto& offer : profile->offersCollection.OrEmpty().activeOffers)
    if (const auto offerConfig = config->GetOfferConfig(offer->id))
      keys.insert(keys.end(), {offerConfig->BannerBack(), offerConfig->Back()});
  for (const auto& event : profile->eventsCollection.OrEmpty().activeEvents)
    if (const auto& eventConfig = config->events.Get(event->id))
      keys.insert(keys.end(), {eventConfig->bannerBack, eventConfig->bannerFront, eventConfig->subScreenImage});
  if (const auto& pass = config->battlePasses.Get(profile->battlePass.OrEmpty().id))
    keys.insert(keys.end(), {pass->buyWindowSprite, pass->mainMenuSprite, pass->superbItemBackSprite});
  return keys;
}

void RemoteAssetsDownloadingProgressTrackingMetricEvent::Visit(Fields& fields) {
  fields("sizeInBytes", SizeInBytes);
  fields("downloadedBytes", DownloadedBytes);
  fields("assetKey", AssetKey);
  fields("place", Place);
  fields("estimatedSecToFinish", EstimatedSecToFinish);
  fields("name", Name);
}

void RemoteAssetsLoadingUnpreparedAssetEvent::Visit(Fields& fields) {
  fields("assetKey", AssetKey);
  fields("name", Name);
}

// The common label comes last and is there even for a player without nations, so the list is never
// empty. The profile and the configuration must exist by now.
std::vector<std::string> RemoteAssetsShadowLoader::GetAssetKeysRequiredToDownload() {
  _getProfile()->inventory.OrEmpty().FillAvailableNationsNonAlloc(*_getConfig(), _availableNationsForUser);
  auto labels = GetNationsLabelToPreload(_availableNationsForUser);
  labels.emplace_back(kLabelToPreloadBeforeStart);
  return labels;
}

Task<> RemoteAssetsShadowLoader::LoadAllRemoteAssets(CancellationToken token) {
  // Callers during a running load share its task, and their own token has no effect. Once that
  // task is done, whether it succeeded or failed, the next call starts a new load; the retry in
  // SceneLoader depends on this.
  return IsLoading() ? _loadAllAssets : _loadAllAssets = Load(std::move(token));
}

Task<> RemoteAssetsShadowLoader::Load(CancellationToken token) {
  _timeLoadStarted = GameTime::SinceStart();
  const auto labels = GetAssetKeysRequiredToDownload();
  s_log.Information("Start PreloadAssetsAsync {0}", Join(labels, ";"));
  // Passes itself as the progress listener, which is how Report gets its statuses.
  co_await _assetProvider->PreloadAssetsAsync(SharedOf(this), std::move(token), labels);
  s_log.Information("Finish PreloadAssetsAsync");
}

Task<bool> RemoteAssetsShadowLoader::AreAllResourcesLoaded() {
  const auto size = co_await _assetProvider->GetAssetsDownloadSize({}, GetAssetKeysRequiredToDownload());
  // Whole decimal megabytes are logged: with 999,999 bytes left the log shows 0 mb although the
  // answer is false.
  s_log.Information("AreAllResourcesLoaded is {0}. Require to load {1} mb", size == 0, size / 1'000'000);
  co_return size == 0;
}

Subscription RemoteAssetsShadowLoader::SubscribeOnLoadProgress(
    std::shared_ptr<IDownloadProgress> byteDownloadedProgress) {
  _byteDownloadedProgress = std::move(byteDownloadedProgress);
  // The subscription holds a shared pointer to the loader, so the loader outlives it. A new
  // listener takes the place of the one before.
  return Subscription([self = SharedOf(this)] { self->_byteDownloadedProgress = nullptr; });
}

void RemoteAssetsShadowLoader::Report(const DownloadStatus& status) {
  // Kept even without a listener, because the tracking event reads the last status.
  _previousDownloadStatusReport = status;
  if (_byteDownloadedProgress) _byteDownloadedProgress->Report(status);
}

void RemoteAssetsShadowLoader::RemoteAssetsDownloadingProgressTracking(const std::string& place) {
  const auto& status = _previousDownloadStatusReport;
  double estimate = 0;
  // Before the first byte the fraction can't serve as a divisor, so the estimate stays 0.
  if (IsLoading() && status.DownloadedBytes > 0) {
    const std::chrono::duration<double> elapsed = GameTime::SinceStart() - _timeLoadStarted;
    // Projects the whole time from the share done so far: 30 seconds for a fraction of 0.25 make
    // 120 in total, which leaves 90.
    estimate = elapsed.count() / static_cast<double>(status.Fraction()) - elapsed.count();
  }
  _techStream->Send(RemoteAssetsDownloadingProgressTrackingMetricEvent{
      status.TotalBytes, status.DownloadedBytes, Join(GetAssetKeysRequiredToDownload(), ";"), place, estimate});
}

Task<> RemoteAssetsShadowLoader::ShadowPreloadAssets() {
  const auto turn = _shadowPreload.TryEnter();
  if (turn) co_await StartNotBlockingShadowPreloadAssets({});
}

Task<> RemoteAssetsShadowLoader::StartNotBlockingShadowPreloadAssets(CancellationToken token) {
  const auto keys = GetNotBlockingKeys();
  // The size is asked first, so nothing is started when the assets are already on the device.
  if (keys.empty() || co_await _assetProvider->GetAssetsDownloadSize(token, keys) < 1) co_return;
  s_log.Information("[StartNotBlockingShadowPreloadAssets] Was started for {0}", Join(keys, ";"));
  // No progress listener is passed, which keeps this download out of the loading screen and the
  // tracked status.
  const auto preload = _assetProvider->PreloadAssetsAsync(nullptr, std::move(token), keys);
  // An error of the preload ends here as a warning, since play doesn't depend on these assets.
  co_await preload.Ended();
  if (const auto error = preload.Error())
    s_log.Warning("Not blocking shadow preload was failed. With {0}", error);
  else
    s_log.Information("[StartNotBlockingShadowPreloadAssets] Was finished successfully");
}

// Selects nations the player doesn't have yet but whose threshold is reached. At a rating of 1200
// an entry with 1000 counts and one with 1500 doesn't. Nations already available are left to
// GetAssetKeysRequiredToDownload.
std::vector<std::string> RemoteAssetsShadowLoader::GetNotBlockingKeys() {
  const auto profile = _getProfile();
  const auto config = _getConfig();
  const auto rating = profile->CurrentRating();
  profile->inventory.OrEmpty().FillAvailableNationsNonAlloc(*config, _availableNationsForUser);
  std::vector<Nation> nations;
  for (const auto& entry : config->remoteAssetsPreload)
    if (entry->ratingToStartShadowPreload <= rating &&
        std::ranges::find(_availableNationsForUser, entry->nation) == _availableNationsForUser.end())
      nations.push_back(entry->nation);
  return GetNationsLabelToPreload(nations);
}

void RegisterRemoteAssets(ContainerBuilder& builder, RemoteAssetsSettings settings) {
  builder.Register<RemoteAssetsInitialization>(Lifetime::Singleton, std::move(settings)).AsImplementedInterfaces();
  // With this implementation AreAllResourcesLoaded answers true, so SceneLoader goes past its
  // download step without showing it. The analytics interface resolves to the same singleton.
  builder.Register<MockRemoteAssetsShadowLoader>(Lifetime::Singleton)
      .As<IRemoteAssetsShadowLoader>()
      .As<IRemoteAssetsShadowLoaderAnalytics>();
  builder.Register<RemoteAssetsNotBlockingShadowLoader>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
