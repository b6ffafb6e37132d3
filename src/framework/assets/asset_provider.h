// Asset providers, with which features load assets. Each owner has one of its own and disposes it when it is done:
//
//   _sprite = co_await _assets->LoadAsync<Sprite>("Icons/Coin.png", token);
//   _assets->Dispose();            // lets go of all that was loaded through it
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/assets/assets.h"
#include "platform/core/date_time.h"
#include "platform/core/errors.h"
#include "platform/tasks/combine.h"

namespace game {

class ContainerBuilder;

class AssetProviderException : public Exception {
 public:
  AssetProviderException(const std::string& key, const std::exception_ptr& inner);
  AssetProviderException(const std::vector<std::string>& keys, const std::exception_ptr& inner);

  const std::string& Key() const { return _key; }
  std::string ToString() const { return "AssetProviderException: AssetKey: " + _key; }

 private:
  std::string _key;
};

class IAssetProviderAnalyticsCallbacks : public virtual Object {
 public:
  virtual void OnRemoteAssetsPreloadStarted(std::int64_t totalSizeToDownload, const std::string& keysFormatted) = 0;
  virtual void OnRemoteAssetsPreloadFailed(const std::exception_ptr& error, const std::string& keysFormatted) = 0;
  virtual void OnRemoteAssetsPreloadFinished(std::int64_t totalSizeToDownload, const std::string& keysFormatted,
                                             TimeSpan duration) = 0;
};

class IAssetProvider : public Implements<IDisposable> {
 public:
  virtual Task<> Initialize() = 0;

  // T may also be a component of a template; null when the template lacks it.
  template <class T>
  Task<Ref<T>> LoadAsync(std::string key, CancellationToken token = {}) {
    const AssetHandle<T> asset(co_await Load(&AssetType::For<T>(), std::move(key), std::move(token)));
    co_return asset.Result();
  }
  template <class T>
  Task<std::vector<Ref<T>>> LoadAsync(std::vector<std::string> keys, CancellationToken token = {}) {
    return WhenAll(StartAll(keys, [&](const std::string& key) { return LoadAsync<T>(key, token); }));
  }

  // Downloads all that the keys stand for, with its dependencies.
  virtual Task<> PreloadAssetsAsync(std::shared_ptr<IDownloadProgress> progress, CancellationToken token,
                                    std::vector<std::string> keys) = 0;
  virtual Task<std::int64_t> GetAssetsDownloadSize(CancellationToken token, std::vector<std::string> keys) = 0;
  virtual const std::vector<std::string>& GetAllKeys() = 0;

 private:
  virtual Task<AssetOperation> Load(const AssetType* type, std::string key, CancellationToken token) = 0;
};

// Gives a new provider; registered as a function.
using AssetProviderFactory = std::function<std::shared_ptr<IAssetProvider>()>;

class AddressedAssetProvider final : public Implements<IAssetProvider> {
 public:
  explicit AddressedAssetProvider(std::shared_ptr<IAssetProviderAnalyticsCallbacks> analytics)
      : _analytics(std::move(analytics)) {}

  Task<> Initialize() override;
  Task<> PreloadAssetsAsync(std::shared_ptr<IDownloadProgress> progress, CancellationToken token,
                            std::vector<std::string> keys) override;
  Task<std::int64_t> GetAssetsDownloadSize(CancellationToken token, std::vector<std::string> keys) override;
  const std::vector<std::string>& GetAllKeys() override;
  // The assets stay until the end of the next frame.
  void Dispose() override;

 private:
  struct Entry {
    const AssetType* type;
    AssetOperation operation;
  };

  Task<AssetOperation> Load(const AssetType* type, std::string key, CancellationToken token) override;
  std::string GetKeysFormatted(const std::vector<std::string>& keys) const;

  const std::shared_ptr<IAssetProviderAnalyticsCallbacks> _analytics;
  std::unordered_map<std::string, Entry> _handles;
  std::vector<std::string> _allKeys;
};

void RegisterAssetProvider(ContainerBuilder& builder);

// Waits for the operation and reports its download in every `everyNthFrame`. A cancelled wait leaves the operation
// alone.
Task<> ToTask(AssetOperation operation, std::shared_ptr<IDownloadProgress> progress, int everyNthFrame,
              CancellationToken token);

// Where a build's remote assets are published: "local" for a build without a branch.
struct RemoteAssetsStages {
  static std::string RemoteAssetsStage(std::string_view branch);
  static std::string Truncate(std::string_view value, std::size_t maxLength) {
    return std::string(value.substr(0, maxLength));
  }
};

}  // namespace game
