/*
 * Fetches sections of the configuration over HTTP, each from its own address, and returns those
 * that arrived. LoadConfigsAsync starts one LoadConfigAsync for each section and then collects the
 * results one by one. LoadConfigAsync repeats Download until it succeeds or the attempts run out,
 * and then gives null. A section that failed is logged and left out, so it doesn't cost the
 * others.
 */
#include "meta/config/remote_config_loader.h"

#include <chrono>
#include <utility>

#include "framework/logging/log_manager.h"
#include "meta/config/config_id.h"
#include "platform/core/errors.h"
#include "platform/core/stopwatch.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"

namespace game {
namespace {

using namespace std::chrono_literals;

const LoggerOf<RemoteConfigLoader> s_log;

constexpr auto kLongestSilence = 15s;

}  // namespace

Task<IRemoteConfigLoader::Configs> RemoteConfigLoader::LoadConfigsAsync(
    protomodel::Map<std::string, protomodel::String> configHashesByConfigId, std::string stage,
    CancellationToken token) {
  Configs configs;
  if (configHashesByConfigId.empty()) co_return configs;
  if ((co_await _getStatus())->cdnConfigsDisabled) {
    s_log.Warning("CDN configs are disabled");
    co_return configs;
  }

  s_log.Information("Loading {0} configs in parallel", configHashesByConfigId.size());
  const Stopwatch stopwatch;
  std::vector<std::pair<std::string, Task<std::shared_ptr<Config>>>> loads;
  // All loads are created before the first is awaited; awaiting inside this loop would fetch them
  // one after the other.
  for (const auto& [configId, hash] : configHashesByConfigId)
    loads.emplace_back(configId, LoadConfigAsync(configId, hash, stage, token));

  for (const auto& [configId, load] : loads) {
    co_await load.Ended();
    // Failed downloads end as null, not as an error. What shows up here was thrown outside the try
    // block of LoadConfigAsync, for instance by the delay between attempts.
    const auto error = load.Error();
    if (error)
      s_log.Error(error, "Failed to load config {0} with hash {1}", configId, configHashesByConfigId.At(configId));
    const auto loaded = error ? nullptr : load.Result();
    if (!loaded) {
      s_log.Error("Failed to load config {0}", configId);
      continue;
    }
    auto section = std::make_shared<Config>();
    // Only the requested section is taken over, whatever else the downloaded message holds.
    ConfigId::SetByConfigId(*section, *loaded, configId);
    configs.Set(configId, std::move(section));
    s_log.Information("Successfully loaded and mapped config {0}", configId);
  }
  s_log.Information("Loaded {0}/{1} configs successfully in {2}ms", configs.size(), configHashesByConfigId.size(),
                    stopwatch.ElapsedMilliseconds());
  co_return configs;
}

Task<std::shared_ptr<Config>> RemoteConfigLoader::LoadConfigAsync(std::string configId, std::string configHash,
                                                                  std::string stage, CancellationToken token) {
  const auto address = _settings->GetConfigUrl(configId, configHash, stage);
  s_log.Information("Loading config {0} with hash {1} from {2}", configId, configHash, address);

  const int attempts = _settings->MaxRetryCount();
  const Stopwatch total;
  // The setting counts attempts, not repeats: 3 means at most three downloads with two delays
  // between them, and 0 gives null without a download.
  for (int attempt = 1; attempt <= attempts; ++attempt) {
    const Stopwatch last;
    // C++ allows no co_await in a catch block, so the error is kept here and the delay comes after
    // the block.
    std::exception_ptr error;
    try {
      const auto config = co_await Download(address, token);
      s_log.Information(
          "Successfully loaded config {0} from {1}. Hash: {2}, attempts: {3}/{4}, total duration: {5}ms, "
          "last attempt duration: {6}ms",
          configId, address, configHash, attempt, attempts, total.ElapsedMilliseconds(), last.ElapsedMilliseconds());
      co_return config;
    } catch (...) {
      error = std::current_exception();
    }
    s_log.Error(error,
                "Exception loading config {0} from {1}. Hash: {2}, attempts: {3}/{4}, total duration: {5}ms, last "
                "attempt duration: {6}ms",
                configId, address, configHash, attempt, attempts, total.ElapsedMilliseconds(),
                last.ElapsedMilliseconds());
    if (attempt < attempts) co_await DelaySeconds(_settings->RetryDelaySeconds(), token);
  }
  s_log.Error("Failed to load config {0} from {1} after {2} attempts. Hash: {3}, total duration: {4}ms", configId,
              address, attempts, configHash, total.ElapsedMilliseconds());
  co_return nullptr;
}

Task<std::shared_ptr<Config>> RemoteConfigLoader::Download(std::string address, CancellationToken token) {
  auto response = co_await _send({.url = std::move(address), .longestSilence = kLongestSilence}, token);
  // Integer division lets 200 to 299 pass; 304 gives 3 and throws, which counts as a failed
  // attempt.
  if (response.status / 100 != 2) throw Exception(Format("The server answered with status {0}.", response.status));
  // A body that can't be parsed throws through this await into the retry loop as well.
  co_return co_await RunInBackground(
      [body = std::move(response.body)] { return std::make_shared<Config>(protomodel::Parse<Config>(body)); });
}

}  // namespace game
