/*
 * Counts the holds on a pool's asset provider: the first makes it, the end of the last disposes
 * it, and a later one makes another. LoadTemplate needs a hold that still lasts.
 */
#include "framework/assets/asset_prefabs_pool.h"

namespace game::detail {

Subscription PoolAssets::Hold() {
  if (!_provider) _provider = _makeProvider();
  ++_referenceCount;
  // Shares ownership, so this object outlives its pool while a hold lasts.
  return Subscription([self = SharedOf(this)] { self->PoolReferenceDestroyed(); });
}

Task<Ref<GameObject>> PoolAssets::LoadTemplate(std::string key, CancellationToken token) {
  const auto object = co_await _provider->LoadAsync<GameObject>(key, std::move(token));
  if (!object) throw AssetsPrefabsPoolProviderException("LoadAsync returned null object for " + key);
  co_return object;
}

void PoolAssets::PoolReferenceDestroyed() {
  if (--_referenceCount > 0) return;
  if (const auto provider = std::exchange(_provider, nullptr)) provider->Dispose();
}

}  // namespace game::detail
