// A client with all that lies between a service call and the network, for tests and benchmarks.
#pragma once

#include <algorithm>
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
  static constexpr std::chrono::milliseconds kFrame{20};

  explicit TestClient(ServerSettings settings_) : settings(std::make_shared<ServerSettings>(std::move(settings_))) {}
  TestClient(const TestClient&) = delete;
  ~TestClient() {
    services->Dispose();
    for (int i = 0; i < 3; ++i) FrameLoop::RunFrame({});
  }

  // Frames until it is so, or for about two minutes, which aren't taken from the clock: it goes on where the machine
  // stands still. Game time goes faster than real time, but less so the longer the wait lasts: on a busy machine the
  // client's timeouts would otherwise pass before a server has answered.
  template <class Predicate>
  static bool RunUntil(Predicate isSo) {
    for (int frame = 0; !isSo() && frame < 24'000; ++frame) {
      FrameLoop::RunFrame(kFrame);
      std::this_thread::sleep_for(std::chrono::microseconds(std::min(100 + frame * 25, 5000)));
    }
    return isSo();
  }
  // Lets game time pass as fast as it can.
  static void Pass(std::chrono::seconds time) {
    for (auto left = time / kFrame; left > 0; --left) {
      FrameLoop::RunFrame(kFrame);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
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
      Pass(std::chrono::seconds(3));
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
