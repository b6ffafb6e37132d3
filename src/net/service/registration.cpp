/*
 * Puts the settings, the credential store, the login and request classes and one of two transports
 * into the container; either transport is registered as IRpcClient, so that the service manager
 * needn't know which one it got.
 */
#include "net/service/registration.h"

#include "net/grpc/grpc_client.h"
#include "net/service/service_manager.h"
#include "net/websocket/web_socket_client.h"
#include "platform/device/application.h"

namespace game {

void RegisterServiceManager(ContainerBuilder& builder, std::shared_ptr<ServerSettings> settings) {
  // Read before the settings are moved into the container, which leaves this pointer null.
  const bool useGrpc = settings->Connection().useGrpc;
  builder.RegisterInstance(std::move(settings));
  builder.RegisterFactory<ICredentialStore>(
      Lifetime::Singleton, [](Resolver&) { return OpenCredentialStore(Application::PersistentDataFolder()); });
  builder.Register<Authenticator>(Lifetime::Singleton);
  builder.Register<MasterServerCaller>(Lifetime::Singleton);
  if (useGrpc)
    builder.Register<GrpcClient>(Lifetime::Singleton).As<IRpcClient>();
  else
    builder.Register<WebSocketClient>(Lifetime::Singleton).As<IRpcClient>();
  builder.Register<ServiceManager>(Lifetime::Singleton);
}

}  // namespace game
