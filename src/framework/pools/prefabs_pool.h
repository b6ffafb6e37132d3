// Pools that share the instances of one template among all who hold a reference to the pool.
//
//   const auto cards = pool->GetPoolReference(cardTemplate, 10);
//   const auto card = cards->Get(parent);
//   cards->Return(card);
//   cards->Dispose();              // the last reference takes all instances with it
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <unordered_set>

#include "framework/pools/pool_strategies.h"
#include "platform/core/object.h"
#include "platform/core/type.h"
#include "platform/logging/logger.h"

namespace game {

// A pooled component that is told when it is handed out and when it is back.
class IPrefabPoolCallbacks : public virtual Object {
 public:
  virtual void BeforeSpawn() = 0;
  virtual void AfterReturnToPool() = 0;
};

template <class T>
class IPoolReference : public Implements<IDisposable> {
 public:
  virtual Ref<T> Get(Ref<Transform> parent = {}) = 0;
  virtual void Return(Ref<T> pooledObject) = 0;
};

template <class T>
class IPrefabsPool : public virtual Object {
 public:
  // The pool then has made at least `size` instances. While any reference lives, the first one's template serves all.
  virtual std::shared_ptr<IPoolReference<T>> GetPoolReference(Ref<T> prefab, int size = 0) = 0;

  virtual Ref<Transform> Root() const = 0;  // holds the idle instances, hidden
  virtual int Size() const = 0;             // instances made since the pool was last empty
  virtual int FreeElementsInPool() const = 0;
};

namespace detail {

// The part of these pools that doesn't depend on their items.
class PrefabsPoolCore final : public Object {
 public:
  static constexpr std::size_t kMaxSize = 300'000;

  PrefabsPoolCore(Type itemType, std::shared_ptr<ICreatePoolStrategy> create, std::shared_ptr<IGetPoolStrategy> get,
                  std::shared_ptr<IReturnPoolStrategy> giveBack, std::shared_ptr<ILogger> logger);

  void AddReference(Ref<Component> prefab, int size);
  void RemoveReference();
  Ref<Component> Get(Ref<Transform> parent);
  void Return(Ref<Component> instance);

  Ref<Transform> Root() const { return _root; }
  int Size() const { return _size; }
  int FreeElementsInPool() const { return static_cast<int>(_queue.size()); }
  const Logger& Log() const { return _logger; }

 private:
  void Initialize(Ref<Component> prefab);
  Ref<Component> Create(Ref<Transform> parent);
  void Clear();

  const Type _itemType;
  const std::shared_ptr<ICreatePoolStrategy> _defaultCreate;
  const std::shared_ptr<IGetPoolStrategy> _defaultGet;
  const std::shared_ptr<IReturnPoolStrategy> _defaultReturn;
  const Logger _logger;

  Ref<Component> _prefab;
  Ref<Transform> _root;
  std::deque<Ref<Component>> _queue;
  bool _isInitialized = false;
  int _referenceCount = 0;
  int _size = 0;
};

// One user's share of a pool.
class PoolShare final {
 public:
  explicit PoolShare(std::shared_ptr<PrefabsPoolCore> pool) : _pool(std::move(pool)) {}

  Ref<Component> Get(Ref<Transform> parent);
  void Return(Ref<Component> instance);
  void Dispose();

 private:
  void RequireNotDisposed() const;

  const std::shared_ptr<PrefabsPoolCore> _pool;
  std::unordered_set<Ref<Component>> _instances;
  bool _isDisposed = false;
};

}  // namespace detail

template <class T>
class PrefabsPool final : public Implements<IPrefabsPool<T>> {
 public:
  class PrefabPoolReference final : public Implements<IPoolReference<T>> {
   public:
    explicit PrefabPoolReference(std::shared_ptr<detail::PrefabsPoolCore> pool) : _share(std::move(pool)) {}
    Ref<T> Get(Ref<Transform> parent = {}) override { return static_cast<T*>(_share.Get(parent).Get()); }
    void Return(Ref<T> pooledObject) override { _share.Return(pooledObject); }
    void Dispose() override { _share.Dispose(); }

   private:
    detail::PoolShare _share;
  };

  PrefabsPool(std::shared_ptr<ICreatePoolStrategy> create, std::shared_ptr<IGetPoolStrategy> get,
              std::shared_ptr<IReturnPoolStrategy> giveBack,
              std::function<std::shared_ptr<ILogger>(Type)> loggerFactory)
      : _core(New<detail::PrefabsPoolCore>(Type::Of<T>(), std::move(create), std::move(get), std::move(giveBack),
                                           loggerFactory(Type::Of<PrefabsPool>()))) {}

  std::shared_ptr<IPoolReference<T>> GetPoolReference(Ref<T> prefab, int size = 0) override {
    _core->AddReference(prefab, size);
    return New<PrefabPoolReference>(_core);
  }
  Ref<Transform> Root() const override { return _core->Root(); }
  int Size() const override { return _core->Size(); }
  int FreeElementsInPool() const override { return _core->FreeElementsInPool(); }

 private:
  const std::shared_ptr<detail::PrefabsPoolCore> _core;
};

// By the game object that carries the component.
template <class T>
std::shared_ptr<IPoolReference<T>> GetPoolReference(IPrefabsPool<T>& pool, Ref<GameObject> prefab, int size = 0) {
  return pool.GetPoolReference(prefab->template GetComponent<T>(), size);
}

}  // namespace game
