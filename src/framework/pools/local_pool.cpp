/*
 * Makes copies of one template per pool and moves them between the idle and the active ones.
 * LocalPool does so for components, with callbacks, an event and the frame in which an item came
 * back; GameObjectLocalPool does so for bare objects, without these. Both start to fill themselves
 * on waking and let the frame go on when the budget is spent. LocalPool's container must be set by
 * then, which Validate sees to.
 */
#include "framework/pools/local_pool.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/pools/idle_items.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

// The local pools of components share this one category, whatever their items are; the entry names
// the pool.
const LoggerOf<BaseLocalPool<Component>> s_log;
const LoggerOf<GameObjectLocalPool> s_objectLog;

}  // namespace

namespace detail {

void LocalPool::Visit(Fields& fields) {
  fields("_contentContainer", _contentContainer, "");
  fields("_prewarmCount", _prewarmCount);
  fields("_shouldDisabledObjectsKeepParent", _shouldDisabledObjectsKeepParent);
}

void LocalPool::Validate() {
  if (!_contentContainer) _contentContainer = GetTransform();
}

void LocalPool::OnWake() {
  _destruction = GetGameObject()->DestroyToken().Register([this] { _prewarmTokenSource.Cancel(); });
  // Hides all that stands under the container, so an item that comes back there needn't be
  // switched off itself.
  _contentContainer->GetGameObject()->SetActive(false);
  Prewarm().Forget();
  OnAwaked();
}

Task<> LocalPool::Prewarm() {
  PrewarmBudget budget;
  for (int i = 0; i < _prewarmCount; ++i) {
    PutAside(Instantiate(Prefab(), _contentContainer));
    if (budget.IsSpent()) co_await NextFrame(DestroyToken());
  }
  _prewarmTokenSource.Cancel();
}

void LocalPool::PutAside(Ref<Component> item) { _inactiveObjects.push_back({item, GameTime::FrameCount()}); }

// Drops those that were destroyed elsewhere.
Ref<Component> LocalPool::TakeIdle() {
  while (!_inactiveObjects.empty()) {
    // With X back since frame 3, and A and B since frame 7, calls in frame 7 give A, B, X, but in
    // frame 8 X, A, B.
    auto next = std::ranges::find(_inactiveObjects, GameTime::FrameCount(), &Idle::since);
    if (next == _inactiveObjects.end()) next = _inactiveObjects.begin();
    const auto item = next->item;
    _inactiveObjects.erase(next);
    if (item) return item;
  }
  return nullptr;
}

Ref<Component> LocalPool::Take(Ref<Transform> parent, int siblingNumber) {
  auto item = TakeIdle();
  if (!item) item = Instantiate(Prefab(), _contentContainer);
  // An idle item may still be switched on itself. Off during the move, it can't show under its new
  // parent before OnSpawn has set it up.
  item->GetGameObject()->SetActive(false);
  item->GetTransform()->SetParent(parent);
  if (siblingNumber >= 0) item->GetTransform()->SetSiblingIndex(siblingNumber);
  if (const auto callbacks = item->As<IBaseLocalPoolCallbacks>()) callbacks->OnSpawn();
  item->GetGameObject()->SetActive(true);
  _activeObjects.push_back(item);
  return item;
}

void LocalPool::Return(Ref<Component> item) {
  const auto found = std::ranges::find(_activeObjects, item);
  if (found == _activeObjects.end()) return s_log.Error("Error during release of object in pool {0}", Name());
  _activeObjects.erase(found);
  // Destroyed while in use: it leaves the active list, but there is nothing to keep, and no
  // callback or event follows.
  if (!item) return;
  if (!_shouldDisabledObjectsKeepParent) item->GetTransform()->SetParent(_contentContainer);
  // Idle before anyone is told, so that OnRelease and the handlers of Released already find it in
  // the pool.
  PutAside(item);
  if (const auto callbacks = item->As<IBaseLocalPoolCallbacks>()) callbacks->OnRelease();
  RaiseReleased(item);
}

// Return erases the first item even if it was destroyed, so the loop moves on. Items taken by a
// callback or handler meanwhile are released too.
void LocalPool::ReleaseAllActive() {
  while (!_activeObjects.empty()) Return(_activeObjects.front());
}

bool LocalPool::IsActive(Ref<Component> item) const {
  return std::ranges::find(_activeObjects, item) != _activeObjects.end();
}

bool LocalPool::IsIdle(Ref<Component> item) const {
  return std::ranges::find(_inactiveObjects, item, &Idle::item) != _inactiveObjects.end();
}

}  // namespace detail

void GameObjectLocalPool::Visit(Fields& fields) {
  fields("_contentContainer", _contentContainer, "");
  fields("_prefab", _prefab);
  fields("_prewarmCount", _prewarmCount);
}

void GameObjectLocalPool::Validate() {
  if (!_contentContainer) _contentContainer = GetTransform();
}

void GameObjectLocalPool::OnWake() {
  // Hides the idle objects as long as the container is the pool itself or stands under it.
  GetGameObject()->SetActive(false);
  Prewarm().Forget();
}

Task<> GameObjectLocalPool::Prewarm() {
  detail::PrewarmBudget budget;
  for (int i = 0; i < _prewarmCount; ++i) {
    _inactiveObjects.push_back(Instantiate(_prefab, _contentContainer));
    if (budget.IsSpent()) co_await NextFrame(DestroyToken());
  }
}

Ref<GameObject> GameObjectLocalPool::GetOrCreate(Ref<Transform> parent, bool isRtl) {
  auto object = detail::TakeIdle(_inactiveObjects);
  if (!object) object = Instantiate(_prefab, _contentContainer);
  _activeObjects.push_back(object);
  // The object's own active flag isn't touched: the move out of the hidden container is what shows
  // it.
  object->GetTransform()->SetParent(parent);
  if (isRtl) object->GetTransform()->SetSiblingIndex(0);
  return object;
}

void GameObjectLocalPool::Release(Ref<GameObject> obj) {
  const auto found = std::ranges::find(_activeObjects, obj);
  if (found == _activeObjects.end())
    return s_objectLog.Error("Error during release of object {0} in pool {1}", obj ? obj->Name() : "", Name());
  _activeObjects.erase(found);
  if (!obj) return;
  _inactiveObjects.push_back(obj);
  obj->GetTransform()->SetParent(_contentContainer);
}

}  // namespace game
