/*
 * Calls on optional platform services only where the container has them registered, so a platform
 * without them needs no stubs.
 */
#include "services/app/platform_services.h"

#include <map>

namespace game {
namespace {

// A new pack needs an entry here: without one, GetValue throws and Values leaves it out.
const std::map<AssetPacks::Pack, std::string> kPacks = {{AssetPacks::Pack::RemoteBundles, "remote_bundles"}};

}  // namespace

std::vector<std::string> AssetPacks::Values() {
  std::vector<std::string> names;
  for (const auto& [pack, name] : kPacks) names.push_back(name);
  return names;
}

std::string AssetPacks::GetValue(Pack pack) { return kPacks.at(pack); }

Task<> LoadBundles(Resolver& services) {
  return services.IsRegistered(Type::Of<IAssetPack>())
             ? services.Resolve<IAssetPack>()->Download(AssetPacks::GetValue(AssetPacks::Pack::RemoteBundles))
             : CompletedTask();
}

void InitializeEngineServices(Resolver& services) {
  // Forget lets the game start without waiting for the result.
  if (services.IsRegistered(Type::Of<IOnlineServices>()))
    services.Resolve<IOnlineServices>()->Initialize("production").Forget();
}

}  // namespace game
