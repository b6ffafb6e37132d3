#include "services/app/platform_services.h"

namespace game {

Task<> LoadBundles(Resolver& services) {
  const auto pack = services.TryResolve<IAssetPack>();
  return pack ? pack->Download() : CompletedTask();
}

void InitializeEngineServices(Resolver& services) {
  if (const auto online = services.TryResolve<IOnlineServices>()) online->Initialize("production").Forget();
}

}  // namespace game
