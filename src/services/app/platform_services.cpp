#include "services/app/platform_services.h"

namespace game {

Task<> LoadBundles(Resolver& services) {
  return services.IsRegistered(Type::Of<IAssetPack>()) ? services.Resolve<IAssetPack>()->Download() : CompletedTask();
}

void InitializeEngineServices(Resolver& services) {
  if (services.IsRegistered(Type::Of<IOnlineServices>()))
    services.Resolve<IOnlineServices>()->Initialize("production").Forget();
}

}  // namespace game
