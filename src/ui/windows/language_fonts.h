// Fonts for languages whose letters the interface's own fonts lack.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "framework/assets/asset_provider.h"
#include "platform/tasks/async_lock.h"
#include "protomodel/player/profile.proto.h"

namespace game {

class IUpdateFontsOnLanguageChangeFacade : public virtual Object {
 public:
  virtual void Initialize() = 0;  // for the language that is set
  // Ends when texts in the language can be read.
  virtual Task<> OnLanguageChanged(protomodel::player::Language newLanguage) = 0;
};

// The asset at the address of its name.
struct UpdateFontsOnLanguageChangeConfig {
  struct MapLanguageToFallBackFont {
    protomodel::player::Language Language{};
    std::vector<std::string> FontsAddToFallBack;  // addresses, in the order in which they are searched
    void Visit(Fields& fields);
  };
  std::vector<MapLanguageToFallBackFont> MapLanguageToFallBack;
  void Visit(Fields& fields);
};

class UpdateFontsOnLanguageChangeFacade final : public Implements<IUpdateFontsOnLanguageChangeFacade> {
 public:
  explicit UpdateFontsOnLanguageChangeFacade(AssetProviderFactory assetProviderFactory)
      : _assetProviderFactory(std::move(assetProviderFactory)) {}

  void Initialize() override;
  Task<> OnLanguageChanged(protomodel::player::Language newLanguage) override;

 private:
  const AssetProviderFactory _assetProviderFactory;
  protomodel::player::Language _currentLanguage{};
  std::shared_ptr<IAssetProvider> _configProvider;
  Ref<UpdateFontsOnLanguageChangeConfig> _config;
  std::shared_ptr<IAssetProvider> _assetProviderForCurrentLanguageFont;
  AsyncLock _lock;
};

}  // namespace game
