// Brings remote assets to the device before the player asks for them.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "framework/assets/asset_provider.h"
#include "framework/http/analytic_tech_stream.h"
#include "platform/core/cancellation.h"
#include "platform/core/subscription.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/scenes/remote_assets_initialization.h"

namespace game {

class ContainerBuilder;

// Loads the assets that have to be there before play.
class IRemoteAssetsShadowLoader : public virtual Object {
 public:
  virtual Task<> LoadAllRemoteAssets(CancellationToken token) = 0;
  virtual Task<bool> AreAllResourcesLoaded() = 0;
  // Hears of the running download for as long as the subscription lives. There is one listener at a time.
  virtual Subscription SubscribeOnLoadProgress(std::shared_ptr<IDownloadProgress> byteDownloadedProgress) = 0;
};

class IRemoteAssetsShadowLoaderAnalytics : public virtual Object {
 public:
  virtual void RemoteAssetsDownloadingProgressTracking(const std::string& place) = 0;
};

// Loads the assets that may come while the player does something else.
class IRemoteAssetsNotBlockingShadowLoader : public virtual Object {
 public:
  virtual Task<> ShadowPreloadAssets() = 0;
};

// Finds everything present.
class MockRemoteAssetsShadowLoader final
    : public Implements<IRemoteAssetsShadowLoader, IDownloadProgress, IRemoteAssetsShadowLoaderAnalytics> {
 public:
  Task<> LoadAllRemoteAssets(CancellationToken) override { return CompletedTask(); }
  Task<bool> AreAllResourcesLoaded() override { return FromResult(true); }
  Subscription SubscribeOnLoadProgress(std::shared_ptr<IDownloadProgress>) override { return {}; }
  void Report(const DownloadStatus&) override {}
  void RemoteAssetsDownloadingProgressTracking(const std::string&) override {}
};

// The pictures of what is on offer now: offers, events and the battle pass.
class RemoteAssetsNotBlockingShadowLoader final : public Implements<IRemoteAssetsNotBlockingShadowLoader> {
 public:
  RemoteAssetsNotBlockingShadowLoader(std::shared_ptr<IAssetProvider> assetProvider,
                                      protomodel::player::GetProfile getProfile,
                                      protomodel::config::GetConfig getConfig)
      : _assetProvider(std::move(assetProvider)),
        _getProfile(std::move(getProfile)),
        _getConfig(std::move(getConfig)) {}

  // Returns at once while another preload runs, and before the first login.
  Task<> ShadowPreloadAssets() override;

 private:
  std::vector<std::string> GetImageKeys() const;

  const std::shared_ptr<IAssetProvider> _assetProvider;
  const protomodel::player::GetProfile _getProfile;
  const protomodel::config::GetConfig _getConfig;
  OneAtATime _preload;
};

struct RemoteAssetsDownloadingProgressTrackingMetricEvent {
  static constexpr const char* Key = "remoteAssetsDownloadingProgressTracking";
  std::int64_t SizeInBytes = 0;
  std::int64_t DownloadedBytes = 0;
  std::string AssetKey;
  std::string Place;
  double EstimatedSecToFinish = 0;
  std::string Name = Key;
  void Visit(Fields& fields);
};

struct RemoteAssetsLoadingUnpreparedAssetEvent {
  static constexpr const char* Key = "remoteAssetsLoadingUnpreparedAsset";
  std::string AssetKey;
  std::string Name = Key;
  void Visit(Fields& fields);
};

// The assets of the player's nations before play, those of other nations while the player's rating comes near them.
class RemoteAssetsShadowLoader final
    : public Implements<IRemoteAssetsShadowLoader, IDownloadProgress, IRemoteAssetsShadowLoaderAnalytics,
                        IRemoteAssetsNotBlockingShadowLoader> {
 public:
  RemoteAssetsShadowLoader(std::shared_ptr<IAssetProvider> assetProvider, protomodel::player::GetProfile getProfile,
                           protomodel::config::GetConfig getConfig, std::shared_ptr<IAnalyticTechStream> techStream)
      : _assetProvider(std::move(assetProvider)),
        _getProfile(std::move(getProfile)),
        _getConfig(std::move(getConfig)),
        _techStream(std::move(techStream)) {}

  Task<> LoadAllRemoteAssets(CancellationToken token) override;
  Task<bool> AreAllResourcesLoaded() override;
  Subscription SubscribeOnLoadProgress(std::shared_ptr<IDownloadProgress> byteDownloadedProgress) override;
  void Report(const DownloadStatus& status) override;
  void RemoteAssetsDownloadingProgressTracking(const std::string& place) override;
  Task<> ShadowPreloadAssets() override;

  // The labels of what has to be there before play.
  std::vector<std::string> GetAssetKeysRequiredToDownload();

 private:
  Task<> Load(CancellationToken token);
  Task<> StartNotBlockingShadowPreloadAssets(CancellationToken token);
  std::vector<std::string> GetNotBlockingKeys();
  bool IsLoading() const { return _loadAllAssets && !_loadAllAssets.IsDone(); }

  const std::shared_ptr<IAssetProvider> _assetProvider;
  const protomodel::player::GetProfile _getProfile;
  const protomodel::config::GetConfig _getConfig;
  const std::shared_ptr<IAnalyticTechStream> _techStream;

  std::vector<protomodel::cards::Nation> _availableNationsForUser;
  std::shared_ptr<IDownloadProgress> _byteDownloadedProgress;
  Task<> _loadAllAssets;
  DownloadStatus _previousDownloadStatusReport;
  GameTime::Duration _timeLoadStarted{};
  OneAtATime _shadowPreload;
};

// Both loaders and what makes their assets known. Nothing has to be there before play.
void RegisterRemoteAssets(ContainerBuilder& builder, RemoteAssetsSettings settings);

}  // namespace game
