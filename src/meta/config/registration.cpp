/*
 * Registers the storage, the loader and the manager of the cached configuration, each as a
 * singleton. The manager gets the other two through their interfaces, and GetConfig as the
 * function with which it asks the backend. Registration itself sends nothing; requests start only
 * when these objects are used.
 */
#include "meta/config/registration.h"

#include "framework/locators/global_services.h"
#include "meta/config/cached_config_manager.h"
#include "net/service/service_manager.h"
#include "net/transport/master_server_caller.h"
#include "platform/core/container.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {
namespace {

using protomodel::rpc::GetConfigRequest;
using protomodel::rpc::GetConfigResponse;

// The service manager itself needs the configuration: it is looked up when it is called.
Task<std::shared_ptr<GetConfigResponse>> GetConfig(std::vector<std::string> configHashes, CancellationToken token) {
  GetConfigRequest request;
  request.clientConfigHashes = {configHashes.begin(), configHashes.end()};
  constexpr int kRetries = 5;
  return GlobalServices::Get<ServiceManager>()->SendWithRetry<GetConfigResponse>(
      RpcMethod::GetConfig, request, kRetries, {.token = std::move(token), .isRefusalFinal = true});
}

}  // namespace

void RegisterCachedConfig(ContainerBuilder& builder) {
  builder.Register<LocalCacheStorage>(Lifetime::Singleton).AsImplementedInterfaces();
  // A factory is needed because the loader takes a function, not a service, for the status. The
  // inner lambda holds master by value, so that it is still there when the loader calls it.
  builder
      .RegisterFactory<RemoteConfigLoader>(Lifetime::Singleton,
                                           [](Resolver& resolver) {
                                             const auto master = resolver.Resolve<MasterServerCaller>();
                                             return New<RemoteConfigLoader>(resolver.Resolve<ServerSettings>(),
                                                                            [master] { return master->GetStatus(); });
                                           })
      .AsImplementedInterfaces();
  builder
      .RegisterFactory<CachedConfigManager>(
          Lifetime::Singleton,
          [](Resolver& resolver) {
            // The function is only passed on here, so building the manager doesn't look up the
            // service manager yet.
            return New<CachedConfigManager>(resolver.Resolve<ICacheStorage>(), resolver.Resolve<IRemoteConfigLoader>(),
                                            resolver.Resolve<ServerSettings>(), &GetConfig);
          })
      .AsImplementedInterfaces();
}

}  // namespace game
