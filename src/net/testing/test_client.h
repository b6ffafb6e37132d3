// A client with all that lies between a service call and the network, for tests and benchmarks.
#pragma once

#include <chrono>
#include <map>
#include <string>
#include <thread>
#include <vector>

#include "net/grpc/grpc_client.h"
#include "net/server/frame_server.h"
#include "net/service/service_manager.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

class MemoryCredentials final : public Implements<ICredentialStore> {
 public:
  Task<> Unlock() override { return CompletedTask(); }
  std::string Get(const std::string& key) override { return values[key]; }
  void Set(const std::string& key, const std::string& value) override { values[key] = value; }
  std::map<std::string, std::string> values;
};

class NoConfigCache final : public Implements<IConfigCache> {
 public:
  std::vector<std::string> Hashes() override { return {"hash"}; }
  Task<> OnPartialConfig(std::shared_ptr<LoginResponse>) override { return completion ? completion() : CompletedTask(); }
  std::function<Task<>()> completion;
};

struct TestClient {
  explicit TestClient(const ServerSettings& settings_) : settings(std::make_shared<ServerSettings>(settings_)) {}
  TestClient(const TestClient&) = delete;
  ~TestClient() {
    services->Dispose();
    Frames(3);
  }

  static void Frames(int count, std::chrono::nanoseconds duration = std::chrono::milliseconds(1)) {
    while (count-- > 0) FrameLoop::RunFrame(duration);
  }

  // Frames in real time, until it is so or five seconds have passed.
  template <class Predicate>
  static bool RunUntil(Predicate isSo) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    while (!isSo() && std::chrono::steady_clock::now() < end) {
      Frames(1);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return isSo();
  }

  std::shared_ptr<ServerSettings> settings;
  std::shared_ptr<MemoryCredentials> credentials = New<MemoryCredentials>();
  std::shared_ptr<NoConfigCache> configs = New<NoConfigCache>();
  std::shared_ptr<Authenticator> authenticator =
      New<Authenticator>(credentials, configs, New<StandaloneDeviceInfo>(), settings);
  std::shared_ptr<IRpcClient> transport = New<GrpcClient>(authenticator, New<MasterServerCaller>(settings), settings);
  std::shared_ptr<ServiceManager> services = New<ServiceManager>(transport, authenticator, settings);
};

}  // namespace game
