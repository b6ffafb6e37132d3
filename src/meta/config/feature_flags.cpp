/*
 * Answers whether a flag is on, from the configuration once there is one and otherwise from the
 * list that an earlier run stored. The first IsActive that sees a configuration stores the flags
 * that are on, for the next run; GetActiveFlagIds alone stores nothing. The repository keeps its
 * list in memory after the first read.
 */
#include "meta/config/feature_flags.h"

#include <algorithm>
#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/core/container.h"

namespace game {
namespace {

constexpr const char* kKey = "feature-flags-cache-data";

const LoggerOf<FeatureFlagsFromConfigs> s_log;
const LoggerOf<FeatureFlagsCacheRepository> s_cacheLog;

}  // namespace

FeatureFlagsCacheData FeatureFlagsCacheRepository::Get() {
  if (!_data) _data = _dataProvider->Get<FeatureFlagsCacheData>(kKey);
  return *_data;
}

void FeatureFlagsCacheRepository::Update(FeatureFlagsCacheData data) {
  _data = std::move(data);
  // The new data is already in place, so a listener that calls Get sees it, and it stays in memory
  // if the write below fails.
  OnUpdated.Raise();
  try {
    _dataProvider->Set(kKey, *_data);
  } catch (...) {
    s_cacheLog.Error(std::current_exception(), "Exception on write feature flag Data");
  }
}

bool FeatureFlagsFromConfigs::IsActive(const std::string& featureFlagId) {
  const auto config = _getConfig();
  if (!config) {
    s_log.Warning("Client is unauthorised and will use cached feature flag from last session for {0}", featureFlagId);
    const auto cached = _cacheRepository->Get().EnabledFeatureFlags;
    return std::ranges::find(cached, featureFlagId) != cached.end();
  }
  TryToUpdateCache();
  if (const auto& flag = config->featureFlags.Get(featureFlagId)) return flag->isEnabled;
  s_log.Warning("Config has no feature flag with id: {0}. Return false", featureFlagId);
  return false;
}

std::vector<std::string> FeatureFlagsFromConfigs::GetActiveFlagIds() {
  const auto config = _getConfig();
  if (!config) {
    s_log.Warning("Client is unauthorised and will use cached feature flag from last session for GetActiveFlagIds");
    return _cacheRepository->Get().EnabledFeatureFlags;
  }
  std::vector<std::string> active;
  for (const auto& [id, flag] : config->featureFlags)
    if (flag->isEnabled) active.push_back(id);
  return active;
}

void FeatureFlagsFromConfigs::TryToUpdateCache() {
  // The mark is set before the update, so a listener that asks for a flag during OnUpdated doesn't
  // start a second one.
  if (std::exchange(_cacheWasUpdated, true)) return;
  _cacheRepository->Update({GetActiveFlagIds()});
}

void RegisterFeatureFlags(ContainerBuilder& builder) {
  builder.Register<FeatureFlagsFromConfigs>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<FeatureFlagsCacheRepository>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
