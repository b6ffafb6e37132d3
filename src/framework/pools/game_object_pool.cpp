/*
 * Keeps a queue of idle instances for each template, hands them out again and makes new ones when
 * a queue is empty. On waking, the pool sets itself as Instance and starts to fill the queues,
 * over several frames if need be, while Take already serves callers. An instance carries its
 * template in _prefab from Take until Return: the field names the queue to go back to, and shows
 * whether the instance is handed out at all.
 */
#include "framework/pools/game_object_pool.h"

#include <utility>

#include "framework/logging/log_manager.h"
#include "framework/pools/idle_items.h"
#include "platform/core/format.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

const LoggerOf<GameObjectPool> s_log;

}  // namespace

void PoolPrefabCounter::Visit(Fields& fields) {
  fields("prefab", prefab);
  fields("prewarmCount", prewarmCount);
}

void PoolTypeCounter::Visit(Fields& fields) {
  fields("type", type);
  fields("prefab", prefab);
  fields("prewarmCount", prewarmCount);
}

void GameObjectPool::Visit(Fields& fields) {
  fields("_prefabs", _prefabs);
  fields("_typePrefabs", _typePrefabs);
}

void GameObjectPool::OnWake() {
  Instance = this;
  Prewarm().Forget();
}

Task<> GameObjectPool::Prewarm() {
  detail::PrewarmBudget budget;
  std::unordered_set<Ref<PoolGameObject>> listed;
  for (const auto& [prefab, count] : _prefabs) {
    AddQueue(prefab, &listed);
    co_await PrewarmQueue(prefab, count, &budget);
  }
  for (const auto& [type, prefab, count] : _typePrefabs) {
    AddQueue(prefab, &listed);
    // The type can be asked for only from here on: before its turn PrefabOf logs an error and
    // gives null.
    if (!_typeGameObjectMap.emplace(type, prefab).second)
      throw DuplicateKeyException(Format("{0} lists two templates for {1}.", Name(), type));
    co_await PrewarmQueue(prefab, count, &budget);
  }
}

void GameObjectPool::AddQueue(Ref<PoolGameObject> prefab, std::unordered_set<Ref<PoolGameObject>>* listed) {
  // A queue that exists doesn't prove a second listing, so the templates seen are kept in a set of
  // their own.
  if (!listed->insert(prefab).second)
    throw DuplicateKeyException(Format("{0} lists the template {1} twice.", Name(), prefab->Name()));
  _inactiveObjects.try_emplace(prefab);  // it may have been used before its turn
}

Task<> GameObjectPool::PrewarmQueue(Ref<PoolGameObject> prefab, int count, detail::PrewarmBudget* budget) {
  for (int i = 0; i < count; ++i) {
    const auto instance = Make(prefab, GetTransform());
    // Looks the queue up anew for each instance, since RemoveFromPool may have erased it while
    // this waited for a frame.
    _inactiveObjects[prefab].push_back(instance);
    instance->GetGameObject()->SetActive(false);
    if (budget->IsSpent()) co_await NextFrame(DestroyToken());
  }
}

Ref<PoolGameObject> GameObjectPool::Make(Ref<PoolGameObject> prefab, Ref<Transform> parent) {
  const auto instance = Instantiate(prefab, parent);
  instance->Init();
  return instance;
}

Ref<PoolGameObject> GameObjectPool::Take(Ref<PoolGameObject> prefab, Ref<Transform> parent, bool isActive) {
  // Adds an empty queue for a template that the scene doesn't list, so that Return has a place for
  // its instances.
  auto instance = detail::TakeIdle(_inactiveObjects[prefab]);
  if (!parent && Instance) parent = Instance->GetTransform();
  if (instance) {
    instance->GetGameObject()->SetActive(isActive);
    if (parent) instance->GetTransform()->SetParent(parent);
  } else {
    instance = Make(prefab, parent);
  }
  instance->Activate();
  instance->_prefab = prefab;
  return instance;
}

Ref<PoolGameObject> GameObjectPool::PrefabOf(PoolGameObjectType type) const {
  const auto found = _typeGameObjectMap.find(type);
  if (found != _typeGameObjectMap.end()) return found->second;
  s_log.Error("Prefab for type {0} was not prewarmed", type);
  return {};
}

void GameObjectPool::Release(Ref<PoolGameObject> instance, bool destroyOnFail) {
  if (!instance) return;
  if (Instance)
    Instance->Return(*instance);
  else if (destroyOnFail)
    Destroy(instance->GetGameObject());
}

void GameObjectPool::Return(PoolGameObject& instance) {
  // Emptied before anything else, so a second release of the same instance, even from within
  // Deactivate, ends at the next line.
  const auto prefab = std::exchange(instance._prefab, {});
  if (prefab.Id() == 0) return;  // it isn't handed out
  instance.Deactivate();
  instance.GetGameObject()->SetActive(false);
  instance.GetTransform()->SetParent(GetTransform());
  // Only looks, and adds nothing: a template that RemoveFromPool has dropped doesn't get its queue
  // back through a late release.
  if (const auto queue = _inactiveObjects.find(prefab); queue != _inactiveObjects.end())
    queue->second.emplace_back(&instance);
}

int GameObjectPool::AmountObjectsInPool(Ref<PoolGameObject> prefab) const {
  const auto queue = _inactiveObjects.find(prefab);
  return queue == _inactiveObjects.end() ? 0 : static_cast<int>(queue->second.size());
}

void GameObjectPool::RemoveFromPool(Ref<PoolGameObject> prefab) {
  const auto queue = _inactiveObjects.find(prefab);
  if (queue == _inactiveObjects.end()) return;
  // An instance destroyed elsewhere while idle is still in the queue, as null. Those handed out
  // aren't in it and live on.
  for (const auto& instance : queue->second)
    if (instance) Destroy(instance->GetGameObject());
  _inactiveObjects.erase(queue);
}

}  // namespace game
