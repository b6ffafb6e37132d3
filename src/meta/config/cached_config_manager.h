// The game's configuration at a login: put together from what the device has kept and what the network gives.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <unordered_set>
#include <vector>

#include "meta/config/cache_storage.h"
#include "meta/config/remote_config_loader.h"
#include "net/auth/authenticator.h"
#include "net/settings/server_settings.h"
#include "protomodel/runtime/map.h"
#include "protomodel/runtime/string.h"

namespace protomodel::rpc {
struct GetConfigResponse;
}

namespace game {

// A login lists the configuration's sections by id and hash. Each comes from the device, else from the content delivery
// network, else from the backend itself; one that none of them has stays as the login brought it. Afterwards the device
// keeps the listed sections and no others.
class ICachedConfigManager : public Implements<IConfigCache> {
 public:
  // The sections of the last login that listed any, as metrics report them: {"cards":"HASH",...}
  virtual const std::string& UsedHashesByConfigIdSerialized() const = 0;
};

class CachedConfigManager final : public Implements<ICachedConfigManager> {
 public:
  // Asks the backend for all sections but those with the given hashes. Null without an answer.
  using GetConfigCall = std::function<Task<std::shared_ptr<protomodel::rpc::GetConfigResponse>>(
      std::vector<std::string> configHashes, CancellationToken token)>;

  CachedConfigManager(std::shared_ptr<ICacheStorage> cacheStorage,
                      std::shared_ptr<IRemoteConfigLoader> remoteConfigLoader, std::shared_ptr<ServerSettings> settings,
                      GetConfigCall getConfig);

  std::vector<std::string> Hashes() override { return {_catalog.begin(), _catalog.end()}; }
  const std::string& UsedHashesByConfigIdSerialized() const override { return _usedHashesByConfigIdSerialized; }
  Task<> OnPartialConfig(std::shared_ptr<LoginResponse> response) override;

  Task<> ClearCacheAsync();

 private:
  struct Assembly;
  using AssemblyPtr = std::shared_ptr<Assembly>;

  Task<> InitializeCatalogAsync();
  Task<bool> MergeCachedConfig(AssemblyPtr assembly, std::string configId, std::string hash);
  Task<> LoadMissingConfigsAsync(AssemblyPtr assembly);
  Task<> LoadConfigsViaFallbackAsync(AssemblyPtr assembly);
  Task<> SaveNewConfigs(AssemblyPtr assembly);
  Task<> CleanupUnusedCacheAsync();
  void SetUsedHashes(protomodel::Map<std::string, protomodel::String> usedHashesByConfigId);

  std::shared_ptr<ICacheStorage> _cacheStorage;
  std::shared_ptr<IRemoteConfigLoader> _remoteConfigLoader;
  std::shared_ptr<ServerSettings> _settings;
  GetConfigCall _getConfig;

  std::unordered_set<std::string> _catalog;  // what the device has, entries that are being written included
  protomodel::Map<std::string, protomodel::String> _usedHashesByConfigId;
  std::string _usedHashesByConfigIdSerialized;
  Task<> _initialization;
};

}  // namespace game
