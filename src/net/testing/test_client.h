// A client with all that lies between a service call and the network, for tests and benchmarks.
#pragma once

#include <chrono>
#include <memory>
#include <thread>

#include "framework/testing/test_log.h"
#include "net/grpc/grpc_client.h"
#include "net/server/frame_server.h"
#include "net/service/service_manager.h"
#include "net/testing/fake_login.h"
#include "net/websocket/web_socket_client.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

class TestClient {
 public:
  explicit TestClient(ServerSettings settings_) : settings(std::make_shared<ServerSettings>(std::move(settings_))) {}
  TestClient(const TestClient&) = delete;
  ~TestClient() {
    services->Dispose();
    for (int i = 0; i < 3; ++i) FrameLoop::RunFrame({});
  }

  // Frames until it is so, or for ten seconds. Game time goes faster than the clock: 20 ms a frame.
  template <class Predicate>
  static bool RunUntil(Predicate isSo) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (!isSo() && std::chrono::steady_clock::now() < end) {
      FrameLoop::RunFrame(std::chrono::milliseconds(20));
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return isSo();
  }
  template <class T>
  static T Finish(const Task<T>& task) {
    RunUntil([&] { return task.IsDone(); });
    return task.Result();
  }

  // As start-up does it: again and again.
  bool Connect() const {
    for (int attempt = 0; attempt < 10; ++attempt) {
      const auto connection = services->ConnectImmediate();
      RunUntil([&] { return connection.IsDone(); });
      if (connection.IsDone() && !connection.Error() && connection.Result().isConnected) return true;
      Finish(Start([]() -> Task<> { co_await Delay(std::chrono::seconds(3)); }));
    }
    return false;
  }

  const std::shared_ptr<ServerSettings> settings;
  const std::shared_ptr<MemoryCredentials> credentials = New<MemoryCredentials>();
  const std::shared_ptr<FakeConfigCache> configs = New<FakeConfigCache>();
  const std::shared_ptr<Authenticator> authenticator =
      New<Authenticator>(credentials, configs, New<StandaloneDeviceInfo>(), settings);
  const std::shared_ptr<IRpcClient> transport = MakeTransport();
  const std::shared_ptr<ServiceManager> services = New<ServiceManager>(transport, authenticator, settings);

 private:
  std::shared_ptr<IRpcClient> MakeTransport() const {
    const auto masterServer = New<MasterServerCaller>(settings);
    if (settings->Connection().useGrpc) return New<GrpcClient>(authenticator, masterServer, settings);
    return New<WebSocketClient>(authenticator, masterServer, settings);
  }
};

}  // namespace game
