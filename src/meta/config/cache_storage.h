// Configuration sections on the player's device.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>

#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/device/application.h"
#include "platform/tasks/task.h"

namespace protomodel::config {
struct Config;
}

namespace game {

using protomodel::config::Config;

// Messages by hash. What fails is logged and looks like an absent entry; only a cancellation reaches the caller, and
// doesn't stop what has begun. A text that can't be a hash has no entry. One operation a hash at a time.
class ICacheStorage : public virtual Object {
 public:
  virtual Task<std::unordered_set<std::string>> LoadCatalogAsync(CancellationToken token = {}) = 0;
  virtual Task<std::shared_ptr<Config>> LoadConfigAsync(std::string hash, CancellationToken token = {}) = 0;
  // The message must not change until the task has ended.
  virtual Task<> SaveConfigAsync(std::string hash, std::shared_ptr<const Config> config,
                                 CancellationToken token = {}) = 0;
  virtual Task<> DeleteConfigAsync(std::string hash, CancellationToken token = {}) = 0;
  virtual Task<> ClearAllAsync(CancellationToken token = {}) = 0;
  virtual Task<bool> ExistsAsync(std::string hash, CancellationToken token = {}) = 0;
};

// One file a hash, "HASH.bytes" in the folder "LocalCaches". Files are touched on worker threads only.
class LocalCacheStorage final : public Implements<ICacheStorage> {
 public:
  LocalCacheStorage() : LocalCacheStorage(Application::PersistentDataFolder()) {}
  explicit LocalCacheStorage(const std::filesystem::path& dataFolder);

  Task<std::unordered_set<std::string>> LoadCatalogAsync(CancellationToken token) override;
  Task<std::shared_ptr<Config>> LoadConfigAsync(std::string hash, CancellationToken token) override;
  Task<> SaveConfigAsync(std::string hash, std::shared_ptr<const Config> config, CancellationToken token) override;
  Task<> DeleteConfigAsync(std::string hash, CancellationToken token) override;
  Task<> ClearAllAsync(CancellationToken token) override;
  Task<bool> ExistsAsync(std::string hash, CancellationToken token) override;

 private:
  // Nullopt for a text that isn't a hash.
  std::optional<std::filesystem::path> FileOf(const std::string& hash) const;

  const std::filesystem::path _localCacheDir;
};

// Looks after the cache's files from outside: a client that runs doesn't notice.
class CachedConfigCleaner {
 public:
  static std::filesystem::path GetCacheDirectory();
  static int GetCachedConfigCount();
  static bool HasCachedConfigs() { return GetCachedConfigCount() > 0; }
  static void ClearCache();
};

}  // namespace game
