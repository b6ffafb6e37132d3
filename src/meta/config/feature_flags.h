// Feature flags as the game's configuration sets them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "framework/feature_flags/feature_flags.h"
#include "framework/storage/data_provider.h"
#include "platform/core/event.h"
#include "protomodel/config/config.h"

namespace game {

struct FeatureFlagsCacheData {
  std::vector<std::string> EnabledFeatureFlags;
  void Visit(Fields& fields) { fields("EnabledFeatureFlags", EnabledFeatureFlags); }
};

// The flags that were on in the last run that saw a configuration.
class FeatureFlagsCacheRepository final : public Implements<IRepository<FeatureFlagsCacheData>> {
 public:
  explicit FeatureFlagsCacheRepository(std::shared_ptr<IDataProvider> dataProvider)
      : _dataProvider(std::move(dataProvider)) {}

  Event<> OnUpdated;

  FeatureFlagsCacheData Get() override;
  void Update(FeatureFlagsCacheData data) override;  // a failure to write is only logged

 private:
  std::shared_ptr<IDataProvider> _dataProvider;
  std::optional<FeatureFlagsCacheData> _data;
};

// Answers from the configuration, and before the first login from the last run's flags.
class FeatureFlagsFromConfigs final : public Implements<IFeatureFlags> {
 public:
  FeatureFlagsFromConfigs(protomodel::config::GetConfig getConfig,
                          std::shared_ptr<IRepository<FeatureFlagsCacheData>> cacheRepository)
      : _getConfig(std::move(getConfig)), _cacheRepository(std::move(cacheRepository)) {}

  bool IsActive(const std::string& featureFlagId) override;
  std::vector<std::string> GetActiveFlagIds() override;

 private:
  void TryToUpdateCache();

  protomodel::config::GetConfig _getConfig;
  std::shared_ptr<IRepository<FeatureFlagsCacheData>> _cacheRepository;
  bool _cacheWasUpdated = false;
};

void RegisterFeatureFlags(ContainerBuilder& builder);

}  // namespace game
