// The meta-game over a fake transport, for tests.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "framework/time/time_service.h"
#include "meta/server/meta_server.h"
#include "net/service/service_manager.h"
#include "net/transport/fake_rpc_client.h"
#include "platform/core/container.h"
#include "platform/logging/console.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {

// Wires MetaServer, Authenticator and ServiceManager in a container and replaces what surrounds
// them: transport, credentials, configuration cache, clock and console. A test sets the login
// answer through the client and then drives the tasks by running frames.
class TestMeta {
 public:
  // The members have their initial values before this body runs, so the client and the settings
  // can be registered here, and the console is already quiet while the services are created.
  TestMeta() {
    ContainerBuilder builder;
    builder.RegisterInstance<IRpcClient>(client);
    builder.RegisterInstance(settings);
    builder.Register<NoStore>(Lifetime::Singleton).As<ICredentialStore>();
    builder.Register<NoCache>(Lifetime::Singleton).As<IConfigCache>();
    builder.Register<Clock>(Lifetime::Singleton).As<ITimeService>();
    builder.Register<StandaloneDeviceInfo>(Lifetime::Singleton).As<IDeviceInfo>();
    builder.Register<Authenticator>(Lifetime::Singleton);
    builder.Register<ServiceManager>(Lifetime::Singleton);
    RegisterMetaServer(builder);
    container = builder.Build();
    meta = container->Resolve<MetaServer>();
    events = container->Resolve<MetaEventBus>();
  }
  // The services end while the console is still quiet. Only then does the former handler come
  // back.
  ~TestMeta() {
    container->Dispose();
    Console::SetHandler(_console);
  }
  // A copy would dispose the same container a second time.
  TestMeta(const TestMeta&) = delete;

  // A frame lasts a whole second unless told otherwise, so Frames(3) lets three seconds pass. A
  // count of 0 or less runs none.
  static void Frames(int count, std::chrono::nanoseconds duration = std::chrono::seconds(1)) {
    while (count-- > 0) FrameLoop::RunFrame(duration);
  }

  // Has the backend answer the next logins with this player.
  void SetLogin(protomodel::player::Profile profile, protomodel::config::Config config) const {
    client->login.response->profile = std::move(profile);
    client->login.response->configPartial = std::move(config);
  }

  std::shared_ptr<FakeRpcClient> client = New<FakeRpcClient>();
  std::shared_ptr<ServerSettings> settings = std::make_shared<ServerSettings>();
  std::shared_ptr<Resolver> container;
  std::shared_ptr<MetaServer> meta;
  std::shared_ptr<MetaEventBus> events;

 private:
  class Quiet final : public Implements<IConsoleHandler> {
   public:
    void LogFormat(ConsoleMessageType, std::string_view, std::span<const FormatArgument>) override {}
    void LogException(const std::exception_ptr&) override {}
  };
  // Forgets what it is given: Get returns an empty text even after a Set of the same key.
  class NoStore final : public Implements<ICredentialStore> {
   public:
    Task<> Unlock() override { return CompletedTask(); }
    std::string Get(const std::string&) override { return {}; }
    void Set(const std::string&, const std::string&) override {}
  };
  // Reports no cached configuration and leaves the login answer as the test has set it.
  class NoCache final : public Implements<IConfigCache> {
   public:
    std::vector<std::string> Hashes() override { return {}; }
    Task<> OnPartialConfig(std::shared_ptr<LoginResponse>) override { return CompletedTask(); }
  };
  // Stands still: the time is a default DateTime, and synchronising doesn't move it.
  class Clock final : public Implements<ITimeService> {
   public:
    DateTime GetCurrentUtcTime() override { return {}; }
    DateTime GetLocalTime() override { return {}; }
    void UpdateActualBootTime(std::int64_t) override {}
    void SynchronizeWithServerResponseTime(std::int64_t) override {}
  };

  // Keeps the handler that was there before, for the destructor to put back.
  std::shared_ptr<IConsoleHandler> _console = Console::SetHandler(New<Quiet>());
};

}  // namespace game
