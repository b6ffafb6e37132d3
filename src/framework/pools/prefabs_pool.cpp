/*
 * Counts the references to a pool and keeps its idle instances in a queue, first in, first out.
 * The first reference sets the template and the root, Get takes from the queue or makes an
 * instance, Return puts it back, and the end of the last reference clears everything for a fresh
 * start. A PoolShare stands between one user and the shared core: it remembers what it has handed
 * out, so that its Dispose can give back the rest before it drops its reference.
 */
#include "framework/pools/prefabs_pool.h"

#include <algorithm>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/scene/scenes.h"

namespace game::detail {
namespace {

// The template's own strategy where it has one.
template <class Strategy>
Strategy& StrategyOf(Ref<Component> prefab, const std::shared_ptr<Strategy>& byDefault) {
  // Looked up at each call and for each role apart, so a template that brings only get and return
  // strategies is still created by the default one. A null or destroyed template gets the default
  // too.
  const auto own = prefab ? prefab->GetComponent<Strategy>() : nullptr;
  return own ? *own : *byDefault;
}

}  // namespace

PrefabsPoolCore::PrefabsPoolCore(Type itemType, std::shared_ptr<ICreatePoolStrategy> create,
                                 std::shared_ptr<IGetPoolStrategy> get, std::shared_ptr<IReturnPoolStrategy> giveBack,
                                 std::shared_ptr<ILogger> logger)
    : _itemType(itemType),
      _defaultCreate(std::move(create)),
      _defaultGet(std::move(get)),
      _defaultReturn(std::move(giveBack)),
      _logger(std::move(logger)) {}

void PrefabsPoolCore::AddReference(Ref<Component> prefab, int size) {
  ++_referenceCount;
  if (!_isInitialized) Initialize(prefab);
  try {
    for (; _size < size; ++_size) _queue.push_back(Create(_root));
  } catch (...) {
    RemoveReference();  // the caller gets no reference
    throw;
  }
}

void PrefabsPoolCore::Initialize(Ref<Component> prefab) {
  _isInitialized = true;
  _prefab = prefab;
  const auto root = GameObject::Create(Format("Pool_{0}", _itemType.FullName()));
  root->SetActive(false);
  Scenes::Keep(root);
  _root = root->GetTransform();
}

Ref<Component> PrefabsPoolCore::Create(Ref<Transform> parent) {
  return StrategyOf(_prefab, _defaultCreate).CreateInstance(_prefab, parent);
}

Ref<Component> PrefabsPoolCore::Get(Ref<Transform> parent) {
  Ref<Component> instance;
  if (_queue.empty()) {
    instance = Create(parent);
    ++_size;
  } else {
    instance = _queue.front();
    _queue.pop_front();
    if (!instance) {
      _logger.Warning("The instance in the pool was destroyed outside");
      // The destroyed instance was counted when it was made, so its replacement leaves _size as it
      // is.
      instance = Create(parent);
    }
  }
  if (const auto callbacks = instance->As<IPrefabPoolCallbacks>()) callbacks->BeforeSpawn();
  StrategyOf(_prefab, _defaultGet).ProcessBeforeGet(instance->GetGameObject(), parent);
  return instance;
}

void PrefabsPoolCore::Return(Ref<Component> instance) {
  if (!instance) return _logger.Warning("A null or destroyed object cannot be returned to the pool.");
  // A second entry would hand the same instance to two users.
  if (std::ranges::find(_queue, instance) != _queue.end())
    return _logger.Warning("Object {0} with instance id {1} already exist in pool.", instance->Name(), instance.Id());
  if (_queue.size() >= kMaxSize) {
    _logger.Warning("The pool cannot contain more than {0} items. The returned object will be destroyed.", kMaxSize);
    return Destroy(instance);
  }
  // The callback still finds the instance where its user left it: the strategy moves or hides it
  // only afterwards.
  if (const auto callbacks = instance->As<IPrefabPoolCallbacks>()) callbacks->AfterReturnToPool();
  StrategyOf(_prefab, _defaultReturn).ProcessBeforeReturn(instance->GetGameObject(), _root);
  _queue.push_back(instance);
}

void PrefabsPoolCore::RemoveReference() {
  if (--_referenceCount <= 0) Clear();
}

void PrefabsPoolCore::Clear() {
  // Idle instances are destroyed one by one, since a strategy may have left them outside the root.
  for (const auto& instance : std::exchange(_queue, {}))
    if (instance) Destroy(instance->GetGameObject());
  if (_root) Destroy(_root->GetGameObject());
  _root = nullptr;
  _prefab = nullptr;
  _isInitialized = false;
  _referenceCount = 0;
  _size = 0;
}

Ref<Component> PoolShare::Get(Ref<Transform> parent) {
  RequireNotDisposed();
  const auto instance = _pool->Get(parent);
  _instances.insert(instance);
  return instance;
}

void PoolShare::Return(Ref<Component> instance) {
  RequireNotDisposed();
  // An instance that this share didn't hand out is only warned about and still goes to the pool. A
  // null one gets no warning here, as the pool logs it.
  if (_instances.erase(instance) == 0 && instance)
    _pool->Log().Warning("Object {0} doesn't exist in _poolInstantiatedObjects list", instance->Name());
  _pool->Return(instance);
}

void PoolShare::Dispose() {
  if (std::exchange(_isDisposed, true)) return;
  // The pool is called directly, because the share's own Return would throw by now. Everything
  // goes back before the reference is dropped, since Clear destroys only what is in the queue.
  for (const auto& instance : std::exchange(_instances, {}))
    if (instance) _pool->Return(instance);
  _pool->RemoveReference();
}

void PoolShare::RequireNotDisposed() const {
  if (_isDisposed) throw ObjectDisposedException("PrefabPoolReference", "Already disposed");
}

}  // namespace game::detail
