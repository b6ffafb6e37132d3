/*
 * Measures the whole life of a controller that does nothing, from its making to its disposal, so
 * that the time is that of the runner chain and the controller tree.
 */
#include <benchmark/benchmark.h>

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/logging/log_manager.h"
#include "framework/runners/controller_runner_decorators.h"

namespace game {
namespace {

class SilentLogs : public Implements<ILogManager, ILogger> {
 public:
  std::shared_ptr<ILogger> GetLogger(const std::string&) override { return SharedOf<ILogger>(this); }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }
  bool IsEnabled(LogLevel) const override { return false; }
  void Log(LogLevel, const std::string&, const std::exception_ptr&) override {}
};

class Idle : public Implements<ISimpleController> {
 public:
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override { co_return {}; }
};

void ControllerRunInTheWholeChain(benchmark::State& state) {
  // Has to come before the settings, whose constructor fetches the logger for all their runners.
  LogManager::SetImplementation(New<SilentLogs>());
  // The container is empty, so no registered links or sub-controllers join in and only the fixed
  // links are measured.
  const auto settings = New<CustomControllerSettings>(ContainerBuilder().Build());
  for (auto _ : state) {
    const auto runner = New<ControllerChildren>(nullptr, settings)->Create<Idle>([] { return New<Idle>(); });
    RunToDispose(runner, {}, {}).Result();
  }
}
BENCHMARK(ControllerRunInTheWholeChain)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
