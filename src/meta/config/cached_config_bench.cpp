/*
 * Measures how long CachedConfigManager takes to assemble a login's configuration from files on
 * disk. A generated configuration is split into sections and saved; then one manager handles a
 * fresh copy of the login in each iteration, while frames run at a game's pace.
 */
#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>
#include <vector>

#include "framework/logging/log_manager.h"
#include "meta/config/cached_config_manager.h"
#include "meta/config/config_id.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/config/config.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/testing/stock_messages.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// Sixty frames a second, as players have them.
void RunUntilDone(const Task<>& task) {
  for (auto next = std::chrono::steady_clock::now(); !task.IsDone(); std::this_thread::sleep_until(next)) {
    FrameLoop::RunFrame(16ms);
    // Counted from the last due time, not from now, so a slow frame doesn't shift the rhythm.
    next += 16ms;
  }
}

// What a login waits for when the device has the whole configuration.
void AssembleFromWarmCache(benchmark::State& state) {
  std::mt19937 random(1);
  const auto filled = protomodel::NewStockMessage(Config::kType);
  protomodel::Fill(*filled, random, {.items = 900, .strange = false});
  const auto bytes = filled->SerializeAsString();
  const auto config = protomodel::Parse<Config>(bytes);

  const TemporaryFolder folder;
  const auto storage = New<LocalCacheStorage>(folder.Path());
  LoginResponse login;
  for (const auto id : ConfigId::All()) {
    const auto section = std::make_shared<Config>();
    ConfigId::SetByConfigId(*section, config, id);
    // An empty section would be saved without a tag that says so, and the manager would take it
    // for missing.
    if (!ConfigId::IsSetByConfigId(*section, id)) continue;
    login.usedHashesByConfigId.Set(id, std::string(id));
    RunUntilDone(storage->SaveConfigAsync(std::string(id), section, {}));
  }

  // The null arguments are used only for sections that the cache lacks.
  const auto manager = New<CachedConfigManager>(storage, nullptr, nullptr, nullptr);
  // Keeps the responses alive, so that freeing them isn't measured.
  std::vector<std::shared_ptr<LoginResponse>> responses;
  for (auto _ : state) {
    responses.push_back(std::make_shared<LoginResponse>(login));
    RunUntilDone(manager->OnPartialConfig(responses.back()));
  }
  state.counters["MB"] = static_cast<double>(bytes.size()) / 1e6;
}
// Wall-clock time, because CPU time would miss the sleep between frames.
BENCHMARK(AssembleFromWarmCache)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game
