#include "meta/config/cached_config_manager.h"

#include <algorithm>
#include <chrono>
#include <nlohmann/json.hpp>
#include <utility>

#include "framework/logging/log_manager.h"
#include "meta/config/config_id.h"
#include "platform/core/stopwatch.h"
#include "platform/tasks/combine.h"
#include "protomodel/config/config.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using HashesByConfigId = protomodel::Map<std::string, protomodel::String>;

// A few sections that are empty in the network are mostly meant to be. A backend that is silent about them holds up no
// login for longer.
constexpr auto kLongestDoubt = 15s;

const LoggerOf<CachedConfigManager> s_log;

std::string GetStage(ServerType server) {
  switch (server) {
    case ServerType::Local: return "test";
    case ServerType::PreProduction: return "preprod";
    case ServerType::Production: return "prod";
    case ServerType::Development:
    case ServerType::Beta:
    case ServerType::Custom: return "dev";
  }
  throw ArgumentOutOfRangeException(Format("Unknown server type: {0}", server));
}

bool HasHash(const HashesByConfigId& hashes, std::string_view hash) {
  return std::ranges::any_of(hashes, [&](const auto& section) { return section.second == hash; });
}

// What only a newer client can read isn't kept either: that client would find it empty.
HashesByConfigId KnownSections(const HashesByConfigId& hashes) {
  HashesByConfigId known;
  for (const auto& [configId, hash] : hashes)
    if (ConfigId::IsKnown(configId)) known.Set(configId, hash);
  return known;
}

// An entry's tag lists those of its sections that are empty. What it neither holds nor lists isn't known: its file may
// have lost its content, or the section has come to share the hash since.
std::string EmptySection(std::string_view configId) { return Format("/{0}/", configId); }

bool Knows(const Config& entry, std::string_view configId) {
  return ConfigId::IsSetByConfigId(entry, configId) ||
         std::string_view(entry.tag).find(EmptySection(configId)) != std::string_view::npos;
}

}  // namespace

// The configuration of one login on its way.
struct CachedConfigManager::Assembly {
  std::shared_ptr<Config> config;
  HashesByConfigId used;
  HashesByConfigId missing;
  std::vector<std::string> doubtful;  // missing, and empty in the content delivery network
};

CachedConfigManager::CachedConfigManager(std::shared_ptr<ICacheStorage> cacheStorage,
                                         std::shared_ptr<IRemoteConfigLoader> remoteConfigLoader,
                                         std::shared_ptr<ServerSettings> settings, GetConfigCall getConfig)
    : _cacheStorage(std::move(cacheStorage)),
      _remoteConfigLoader(std::move(remoteConfigLoader)),
      _settings(std::move(settings)),
      _getConfig(std::move(getConfig)) {
  SetUsedHashes({});
  _initialization = InitializeCatalogAsync();
}

Task<> CachedConfigManager::InitializeCatalogAsync() {
  _catalog = co_await _cacheStorage->LoadCatalogAsync();
  s_log.Information("Catalog initialization completed with {0} entries", _catalog.size());
}

Task<> CachedConfigManager::OnPartialConfig(std::shared_ptr<LoginResponse> response) {
  if (response->usedHashesByConfigId.empty()) {
    s_log.Information("Client has all actual configs. Server didn't send any config updates");
    co_return;
  }
  co_await _initialization;

  const Stopwatch stopwatch;
  response->configPartial.Set();
  const auto assembly = std::make_shared<Assembly>(
      Assembly{response->configPartial.Hold(), KnownSections(response->usedHashesByConfigId), {}});
  SetUsedHashes(response->usedHashesByConfigId);

  protomodel::Map<std::string, Task<bool>> merges;
  for (const auto& [configId, hash] : assembly->used) merges.Set(configId, MergeCachedConfig(assembly, configId, hash));
  for (const auto& [configId, merge] : merges)
    if (!co_await merge) assembly->missing.Set(configId, assembly->used.At(configId));

  if (!assembly->missing.empty()) co_await LoadMissingConfigsAsync(assembly);
  if (!assembly->missing.empty()) co_await LoadConfigsViaFallbackAsync(assembly);
  co_await CleanupUnusedCacheAsync();
  s_log.Information("ProcessPartialConfig completed in {0} ms", stopwatch.ElapsedMilliseconds());
}

// False when the section has to come from elsewhere.
Task<bool> CachedConfigManager::MergeCachedConfig(AssemblyPtr assembly, std::string configId, std::string hash) {
  if (!_catalog.contains(hash)) co_return false;
  const auto cached = co_await _cacheStorage->LoadConfigAsync(hash);
  if (!cached || !Knows(*cached, configId)) {
    _catalog.erase(hash);
    co_return false;
  }
  ConfigId::SetByConfigId(*assembly->config, *cached, configId);
  co_return true;
}

Task<> CachedConfigManager::LoadMissingConfigsAsync(AssemblyPtr assembly) {
  s_log.Information("Loading {0} missing configs from CDN", assembly->missing.size());
  const auto stage = GetStage(_settings->Server());
  for (const auto& [configId, section] : co_await _remoteConfigLoader->LoadConfigsAsync(assembly->missing, stage)) {
    // A section may be empty, but a proxy on the way may also have answered in the network's place. That matters where
    // the answer would be kept.
    if (!ConfigId::IsSetByConfigId(*section, configId) && IsConfigHash(assembly->used.At(configId))) {
      assembly->doubtful.push_back(configId);
      continue;
    }
    if (!assembly->missing.Remove(configId)) continue;
    ConfigId::SetByConfigId(*assembly->config, *section, configId);
    s_log.Information("Successfully loaded and cached config {0} from CDN", configId);
  }
  co_await SaveNewConfigs(assembly);
}

Task<> CachedConfigManager::LoadConfigsViaFallbackAsync(AssemblyPtr assembly) {
  s_log.Information("Fallback: Loading {0} configs using GetConfig RPC", assembly->missing.size());
  std::vector<std::string> held;
  for (const auto& [configId, hash] : assembly->used)
    if (!HasHash(assembly->missing, hash)) held.push_back(hash);

  const auto doubts = assembly->doubtful.size();
  const bool mayBeComplete = doubts == assembly->missing.size() && doubts < assembly->used.size();
  CancellationTokenSource patience;
  std::shared_ptr<protomodel::rpc::GetConfigResponse> response;
  try {
    auto answer = _getConfig(std::move(held), patience.Token());
    if (mayBeComplete) answer = WithTimeout(std::move(answer), kLongestDoubt);
    response = co_await std::move(answer);
  } catch (const std::exception& error) {
    s_log.Error("GetConfig fallback failed: " + std::string(error.what()));
  }
  patience.Cancel();
  if (!response) co_return;

  for (const auto& [configId, hash] : response->usedHashesByConfigId) {
    const auto* const wanted = assembly->missing.Find(configId);
    if (!wanted) continue;
    ConfigId::SetByConfigId(*assembly->config, response->config.OrEmpty(), configId);
    s_log.Information("Successfully loaded and cached config {0} via GetConfig fallback", configId);
    // A newer version than the login's serves this run only: the next login will list it, or a newer one still.
    if (hash == *wanted) assembly->missing.Remove(configId);
  }
  for (const auto& configId : assembly->doubtful)
    if (!response->usedHashesByConfigId.Find(configId)) assembly->missing.Remove(configId);
  co_await SaveNewConfigs(assembly);
}

// Sections with one hash share an entry, which is written once all of them are there.
Task<> CachedConfigManager::SaveNewConfigs(AssemblyPtr assembly) {
  protomodel::Map<std::string, std::shared_ptr<Config>> entries;
  for (const auto& [configId, hash] : assembly->used) {
    if (_catalog.contains(hash) || HasHash(assembly->missing, hash)) continue;
    auto& entry = entries[hash];
    if (!entry) entry = std::make_shared<Config>();
    ConfigId::SetByConfigId(*entry, *assembly->config, configId);
    if (!ConfigId::IsSetByConfigId(*entry, configId)) entry->tag = entry->tag + EmptySection(configId);
  }
  std::vector<Task<>> saves;
  for (const auto& [hash, entry] : entries) {
    _catalog.insert(hash);
    saves.push_back(_cacheStorage->SaveConfigAsync(hash, entry));
  }
  co_await WhenAll(std::move(saves));
}

Task<> CachedConfigManager::CleanupUnusedCacheAsync() {
  std::vector<std::string> unused;
  std::ranges::copy_if(_catalog, std::back_inserter(unused),
                       [this](const auto& hash) { return !HasHash(_usedHashesByConfigId, hash); });
  if (unused.empty()) co_return;
  s_log.Information("Cleaning up {0} unused cached configs", unused.size());
  co_await WhenAll(StartAll(unused, [this](const auto& hash) { return _cacheStorage->DeleteConfigAsync(hash); }));
  for (const auto& hash : unused) _catalog.erase(hash);
  s_log.Information("Cleaned up {0} unused cached configs", unused.size());
}

Task<> CachedConfigManager::ClearCacheAsync() {
  co_await _initialization;
  co_await _cacheStorage->ClearAllAsync();
  _catalog.clear();
  SetUsedHashes({});
}

void CachedConfigManager::SetUsedHashes(HashesByConfigId usedHashesByConfigId) {
  _usedHashesByConfigId = std::move(usedHashesByConfigId);
  auto json = nlohmann::ordered_json::object();
  for (const auto& [configId, hash] : _usedHashesByConfigId) json[configId] = hash;
  _usedHashesByConfigIdSerialized = json.dump();
}

}  // namespace game
