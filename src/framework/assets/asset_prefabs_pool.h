// Pools of copies of the templates that stand at an address. The templates are loaded with the first reference and go
// with the last.
//
//   const auto row = co_await Get(_rows, "Shop/Row", resources, token, parent);   // goes back with the resources
#pragma once

#include <memory>
#include <string>
#include <utility>

#include "framework/assets/asset_provider.h"
#include "framework/controllers_tree/controller_runner.h"
#include "framework/pools/pooling_installer.h"
#include "platform/core/format.h"

namespace game {

class AssetsPrefabsPoolException : public Exception {
  using Exception::Exception;
};
class AssetsPrefabsPoolProviderException : public AssetsPrefabsPoolException {
  using AssetsPrefabsPoolException::AssetsPrefabsPoolException;
};

template <class T>
class IAssetPrefabsPool : public virtual Object {
 public:
  // The pool then has made at least `size` instances. Another address whose template has a T is served with the first
  // one's template meanwhile.
  virtual Task<std::shared_ptr<IPoolReference<T>>> GetReference(std::string key, int size, CancellationToken token) = 0;
};

namespace detail {

// The asset provider of a pool, which lives as long as the pool has references.
class PoolAssets final : public Object {
 public:
  explicit PoolAssets(AssetProviderFactory makeProvider) : _makeProvider(std::move(makeProvider)) {}

  Subscription Hold();
  Task<Ref<GameObject>> LoadTemplate(std::string key, CancellationToken token);

 private:
  void PoolReferenceDestroyed();

  const AssetProviderFactory _makeProvider;
  std::shared_ptr<IAssetProvider> _provider;
  int _referenceCount = 0;
};

}  // namespace detail

template <class T>
class AssetPrefabsPool final : public Implements<IAssetPrefabsPool<T>> {
 public:
  class Reference final : public Implements<IPoolReference<T>> {
   public:
    Reference(Subscription poolHandle, std::shared_ptr<IPoolReference<T>> reference)
        : _poolHandle(std::move(poolHandle)), _prefabsPoolReference(std::move(reference)) {}

    Ref<T> Get(Ref<Transform> parent = {}) override { return Pool().Get(parent); }
    void Return(Ref<T> pooledObject) override { Pool().Return(pooledObject); }
    void Dispose() override {
      _poolHandle.End();
      if (const auto reference = std::exchange(_prefabsPoolReference, nullptr)) reference->Dispose();
    }

   private:
    IPoolReference<T>& Pool() const {
      if (!_prefabsPoolReference) throw ObjectDisposedException("Reference", "Already disposed");
      return *_prefabsPoolReference;
    }

    Subscription _poolHandle;
    std::shared_ptr<IPoolReference<T>> _prefabsPoolReference;
  };

  AssetPrefabsPool(std::shared_ptr<IPrefabsPool<T>> prefabsPool, AssetProviderFactory assetProviderFactory)
      : _prefabsPool(std::move(prefabsPool)), _assets(New<detail::PoolAssets>(std::move(assetProviderFactory))) {}

  Task<std::shared_ptr<IPoolReference<T>>> GetReference(std::string key, int size, CancellationToken token) override {
    auto hold = _assets->Hold();
    const auto object = co_await _assets->LoadTemplate(key, token);
    const auto prefab = object->template GetComponent<T>();
    if (!prefab)
      throw AssetsPrefabsPoolProviderException(
          Format("LoadAsync returned prefab without {0} component for ${1}", Type::Of<T>().Name(), key));
    token.ThrowIfCancelled();
    co_return New<Reference>(std::move(hold), _prefabsPool->GetPoolReference(prefab, size));
  }

 private:
  const std::shared_ptr<IPrefabsPool<T>> _prefabsPool;
  const std::shared_ptr<detail::PoolAssets> _assets;
};

// Keeps `size` instances ready for as long as the resources live.
template <class T>
Task<> Prewarm(std::shared_ptr<IAssetPrefabsPool<T>> pool, std::string key, int size, ResourcesPtr disposables,
               CancellationToken token) {
  disposables->Attach(co_await pool->GetReference(std::move(key), size, std::move(token)));
}

// An instance that goes back to the pool with the resources.
template <class T>
Task<Ref<T>> Get(std::shared_ptr<IAssetPrefabsPool<T>> pool, std::string key, ResourcesPtr disposables,
                 CancellationToken token, Ref<Transform> parent) {
  const auto reference = co_await pool->GetReference(std::move(key), 1, std::move(token));
  Ref<T> item;
  try {
    item = reference->Get(parent);
  } catch (...) {
    reference->Dispose();
    throw;
  }
  disposables->Attach([reference, item] {
    reference->Return(item);
    reference->Dispose();
  });
  co_return item;
}

struct AssetPrefabsInstaller {
  template <class T>
  static void RegisterAssetPool(ContainerBuilder& builder) {
    PoolingInstaller::RegisterPool<T>(builder);
    builder.Register<AssetPrefabsPool<T>>(Lifetime::Singleton).template As<IAssetPrefabsPool<T>>();
  }
};

}  // namespace game
