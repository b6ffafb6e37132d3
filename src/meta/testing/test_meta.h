// The meta-game over a fake transport, for tests.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "framework/testing/fake_clock.h"
#include "framework/testing/test_log.h"
#include "meta/server/meta_server.h"
#include "net/service/service_manager.h"
#include "net/testing/fake_login.h"
#include "net/testing/fake_rpc_client.h"
#include "platform/core/container.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {

// Gives a test the meta-game's services in a container, with fakes for the transport, the login
// data and the clock, and a log that the test can read. The public members are the same objects
// that the services use.
class TestMeta {
 public:
  explicit TestMeta(const std::function<void(ContainerBuilder&)>& addServices = {}) {
    // Emptied before the container is built, so that what the services log at their creation stays
    // for the test to see.
    TestLog::Install().Clear();
    ContainerBuilder builder;
    builder.RegisterInstance<IRpcClient>(client);
    builder.RegisterInstance(settings);
    builder.Register<MemoryCredentials>(Lifetime::Singleton).As<ICredentialStore>();
    builder.Register<FakeConfigCache>(Lifetime::Singleton).As<IConfigCache>();
    builder.RegisterInstance<ITimeService>(New<FakeTimeService>());
    builder.Register<StandaloneDeviceInfo>(Lifetime::Singleton).As<IDeviceInfo>();
    builder.Register<Authenticator>(Lifetime::Singleton);
    builder.Register<ServiceManager>(Lifetime::Singleton);
    RegisterMetaServer(builder);
    // Runs after the usual registrations and before Build, so a test's own services are part of
    // the container. An empty function is skipped.
    if (addServices) addServices(builder);
    container = builder.Build();
    meta = container->Resolve<MetaServer>();
    events = container->Resolve<MetaEventBus>();
  }
  ~TestMeta() { container->Dispose(); }
  // The container is held by pointer, so the end of a copy would dispose the services that the
  // other one still uses.
  TestMeta(const TestMeta&) = delete;

  // Has the backend answer the next logins with this player.
  void SetLogin(protomodel::player::Profile profile, protomodel::config::Config config) const {
    client->login.response->profile = std::move(profile);
    client->login.response->configPartial = std::move(config);
  }

  // Exists before the constructor's body registers it, so a later change to its login answer
  // reaches the services.
  std::shared_ptr<FakeRpcClient> client = New<FakeRpcClient>();
  std::shared_ptr<ServerSettings> settings = std::make_shared<ServerSettings>();
  std::shared_ptr<Resolver> container;
  std::shared_ptr<MetaServer> meta;
  std::shared_ptr<MetaEventBus> events;
};

}  // namespace game
