// Makes the remote assets known that belong to this build.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <utility>

#include "net/settings/server_settings.h"
#include "platform/device/application.h"
#include "platform/tasks/task.h"

namespace game {

struct RemoteAssetsSettings {
  std::string baseAddress;  // with "/" at the end; empty when there is no network of remote assets
  ServerType server = ServerType::Development;
};

class IRemoteAssetsInitialization : public virtual Object {
 public:
  // Never fails: without the catalogue the client goes on with what it has.
  virtual Task<> Initialize() = 0;
};

class RemoteAssetsInitialization final : public Implements<IRemoteAssetsInitialization> {
 public:
  static constexpr std::chrono::seconds CatalogLoadTimeout{10};
  static inline int MaxRetryCount = 5;  // fewer with each failure in this process, after which each login tries once

  explicit RemoteAssetsInitialization(RemoteAssetsSettings settings) : _settings(std::move(settings)) {}

  Task<> Initialize() override;
  std::string GetCatalogAddress() const;
  static std::string GetBranch(ServerType server);
  static std::string GetPlatformTarget(RuntimePlatform platform);

 private:
  Task<bool> TryLoadCatalog(std::string address) const;

  const RemoteAssetsSettings _settings;
};

}  // namespace game
