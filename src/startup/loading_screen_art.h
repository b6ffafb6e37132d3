// The picture of the main loading screen. The configuration chooses it, but comes long after the picture is wanted: so
// each start shows what an earlier one has found out, and looks after the picture of the next.
#pragma once

#include <memory>
#include <utility>

#include "framework/assets/asset_provider.h"
#include "framework/feature_flags/feature_flags.h"
#include "platform/graphics/sprite.h"
#include "protomodel/config/config.h"

namespace game {

class IMainLoadingScreenSpriteProvider : public virtual Object {
 public:
  virtual Task<> PreloadAsync(CancellationToken token) = 0;  // the next start's
  virtual Task<Ref<Sprite>> GetSpriteAsync(CancellationToken token) = 0;
};

class MainLoadingScreenSpriteProvider final : public Implements<IMainLoadingScreenSpriteProvider> {
 public:
  MainLoadingScreenSpriteProvider(std::shared_ptr<IAssetProvider> assetProvider,
                                  protomodel::config::GetConfig getConfig, std::shared_ptr<IFeatureFlags> featureFlags)
      : _assetProvider(std::move(assetProvider)),
        _getConfig(std::move(getConfig)),
        _featureFlags(std::move(featureFlags)) {}

  Task<> PreloadAsync(CancellationToken token) override;
  Task<Ref<Sprite>> GetSpriteAsync(CancellationToken token) override;

 private:
  bool IsActive() const;
  bool Exists(const std::string& address) const;

  const std::shared_ptr<IAssetProvider> _assetProvider;
  const protomodel::config::GetConfig _getConfig;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
};

}  // namespace game
