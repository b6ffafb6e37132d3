// A client with all that lies between a service call and the network, for tests and benchmarks.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "framework/logging/log_manager.h"
#include "net/grpc/grpc_client.h"
#include "net/server/frame_server.h"
#include "net/service/service_manager.h"
#include "net/websocket/web_socket_client.h"
#include "platform/logging/console.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

// Keeps all that is logged in the program, in place of printing it.
class TestLog final : public Implements<ILogManager, ILogger, IConsoleHandler> {
 public:
  static TestLog& Install() {
    static const auto log = [] {
      auto made = New<TestLog>();
      LogManager::SetImplementation(made);
      Console::SetHandler(made);
      return made;
    }();
    return *log;
  }

  std::string Text() const {
    const std::lock_guard lock(_mutex);
    return _text;
  }
  void Clear() {
    const std::lock_guard lock(_mutex);
    _text.clear();
  }

  std::shared_ptr<ILogger> GetLogger(const std::string&) override { return SharedOf(this); }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }
  bool IsEnabled(LogLevel) const override { return true; }
  void Log(LogLevel, const std::string& message, const std::exception_ptr& exception) override {
    Add(exception ? message + " " + Describe(exception) : message);
  }
  void LogFormat(ConsoleMessageType, std::string_view format, std::span<const FormatArgument> arguments) override {
    Add(FormatSpan(format, arguments));
  }
  void LogException(const std::exception_ptr& exception) override { Add(Describe(exception)); }

 private:
  void Add(const std::string& line) {
    const std::lock_guard lock(_mutex);
    if (_text.size() < 1 << 20) _text += line + "\n";
  }
  mutable std::mutex _mutex;
  std::string _text;
};

class MemoryCredentials final : public Implements<ICredentialStore> {
 public:
  Task<> Unlock() override { return unlock(); }
  std::string Get(const std::string& key) override { return values[key]; }
  void Set(const std::string& key, const std::string& value) override { values[key] = value; }

  std::function<Task<>()> unlock = &CompletedTask;
  std::map<std::string, std::string> values;
};

class FakeConfigCache final : public Implements<IConfigCache> {
 public:
  std::vector<std::string> Hashes() override { return {"hash"}; }
  Task<> OnPartialConfig(std::shared_ptr<LoginResponse>) override { return complete(); }

  std::function<Task<>()> complete = &CompletedTask;
};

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
