/*
 * Measures how long a whole client takes to start against a backend in the same process. Startup
 * prepares the backend and its settings, then launches the client and drives the frame loop by
 * hand until the loading stage says that start-up is over. StageTimes takes the place of the log
 * and turns stage messages into benchmark counters, so it has to be installed before the client
 * runs.
 */
#include <benchmark/benchmark.h>

#include <thread>

#include "backend/backend.h"
#include "features/login/first_answers.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "platform/device/application.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/temporary_folder.h"
#include "startup/init.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr int kBackendPort = 7390;

// Reads the time of each stage from the log.
class StageTimes final : public Implements<ILogManager, ILogger> {
 public:
  explicit StageTimes(benchmark::UserCounters* counters) : _counters(counters) {}

  std::shared_ptr<ILogger> GetLogger(const std::string&) override { return SharedOf<ILogger>(this); }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }
  bool IsEnabled(LogLevel) const override { return true; }
  void Log(LogLevel, const std::string& message, const std::exception_ptr&) override {
    const auto end = message.find(" took ");
    if (end == std::string::npos || message.starts_with("All")) return;
    // The 6 is the length of " took ": "Login took 12.5 ms" gives the counter "Login" the value
    // 12.5. Zero times add no counter.
    if (const auto milliseconds = std::stod(message.substr(end + 6)); milliseconds > 0)
      (*_counters)[message.substr(0, end)] = milliseconds;
  }

 private:
  benchmark::UserCounters* const _counters;
};

// From nothing to the first state, at 60 frames a second. Beside it the milliseconds of each stage that takes one.
void Startup(benchmark::State& state) {
  LogManager::SetImplementation(New<StageTimes>(&state.counters));
  // Declared before the backend, so it is destroyed after the backend that was given its path.
  const TemporaryFolder players;
  const Backend backend({.players = players.Path(), .grpcPort = kBackendPort, .webPort = kBackendPort + 1});
  const auto settings = ServerSettings::Load(Application::ContentFolder() / "NetworkServerSettings.json");
  settings->SelectStandIn("127.0.0.1", kBackendPort);
  CancellationTokenSource end;
  for (auto _ : state) {
    RunClient(settings, end.Token(), &login::RegisterFirstAnswers).Forget();
    std::shared_ptr<ILoadingStage> stage;
    while (!GlobalServices::TryGet(stage) || !stage->IsStartupOver) {
      // Taken before the frame runs, so the frame's own work counts towards its 16.7 ms.
      const auto next = Clock::now() + 1s / 60.0;
      FrameLoop::RunFrame(std::chrono::nanoseconds(1s) / 60);
      std::this_thread::sleep_until(next);
    }
  }
  end.Cancel();
  FrameLoop::Shutdown();
  Scenes::Clear();
  FrameLoop::Shutdown();
}
// Wall time, as CPU time would miss the sleeps between frames.
BENCHMARK(Startup)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace game
