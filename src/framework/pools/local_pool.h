// Pools that stand in a scene beside what they manage: the cards of a list, the plates over squads.
//
//   class CardPool final : public BaseLocalPool<CardView> {};
//
// A pool owns what it made, for good; each item that was taken is given back once.
#pragma once

#include <cstdint>
#include <deque>
#include <span>
#include <vector>

#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/task.h"

namespace game {

// A pooled component that is told when it leaves its pool and when it is back.
class IBaseLocalPoolCallbacks : public virtual Object {
 public:
  virtual void OnSpawn() = 0;  // still inactive
  virtual void OnRelease() = 0;
};

namespace detail {

// The base of these pools, whatever their items are.
class LocalPool : public Component {
 public:
  void Visit(Fields& fields) override;
  // Idle items stand under the pool itself when no container is set.
  void Validate() override;

  // Cancelled once the pool has filled itself, or is destroyed.
  CancellationToken PrewarmToken() const { return _prewarmTokenSource.Token(); }
  int ActiveObjectsCount() const { return static_cast<int>(_activeObjects.size()); }
  void ReleaseAllActive();

 protected:
  void OnWake() override;
  virtual void OnAwaked() {}  // the pool has started

  Ref<Component> Take(Ref<Transform> parent, int siblingNumber);
  void Return(Ref<Component> item);
  bool IsActive(Ref<Component> item) const;
  bool IsIdle(Ref<Component> item) const;

 private:
  virtual Ref<Component> Prefab() const = 0;
  virtual void RaiseReleased(Ref<Component> item) = 0;
  Task<> Prewarm();
  void PutAside(Ref<Component> item);
  Ref<Component> TakeIdle();

  struct Idle {
    Ref<Component> item;
    std::int64_t since;  // the number of a frame
  };

  Ref<Transform> _contentContainer;
  int _prewarmCount = 0;
  bool _shouldDisabledObjectsKeepParent = false;
  std::deque<Idle> _inactiveObjects;
  std::vector<Ref<Component>> _activeObjects;
  CancellationTokenSource _prewarmTokenSource;
  Subscription _destruction;
};

}  // namespace detail

template <class T>
class BaseLocalPool : public detail::LocalPool {
 public:
  Event<Ref<BaseLocalPool>, Ref<T>> Released;

  void Visit(Fields& fields) override {
    fields("_prefab", _prefab);
    LocalPool::Visit(fields);
  }

  // The item that has been idle for longest, or a new one; behind the parent's other children, unless a place is given.
  // Those that came back in this frame go first: a list that is filled anew keeps each in its place, and a press that
  // has begun on one ends on it.
  Ref<T> GetOrCreate(Ref<Transform> parent, int siblingNumber = -1) { return Typed(Take(parent, siblingNumber)); }

  void Release(Ref<T> obj) { Return(obj); }
  void ReleaseMany(std::span<const Ref<T>> objs) {
    for (const auto& obj : std::vector(objs.begin(), objs.end())) Release(obj);
  }
  // Empties the caller's list too.
  void ReleaseMany(std::vector<Ref<T>>& objs) {
    for (const auto& obj : std::exchange(objs, {})) Release(obj);
  }

  bool ContainsActive(Ref<T> instance) const { return IsActive(instance); }
  bool ContainsInactive(Ref<T> instance) const { return IsIdle(instance); }

 private:
  static Ref<T> Typed(Ref<Component> item) { return static_cast<T*>(item.Get()); }
  Ref<Component> Prefab() const final { return _prefab; }
  void RaiseReleased(Ref<Component> item) final { Released.Raise(this, Typed(item)); }

  Ref<T> _prefab;
};

// Has one parent for all it hands out.
template <class T>
class BaseLocalPoolExtended : public BaseLocalPool<T> {
 public:
  void Visit(Fields& fields) override {
    BaseLocalPool<T>::Visit(fields);
    fields("_activeObjectsParent", _activeObjectsParent);
  }

  using BaseLocalPool<T>::GetOrCreate;
  Ref<T> GetOrCreate(int siblingNumber = -1) { return GetOrCreate(_activeObjectsParent, siblingNumber); }

 private:
  Ref<Transform> _activeObjectsParent;
};

// For items of any class, without a pool class of their own.
class BehaviourLocalPool final : public BaseLocalPool<Component> {};
class BehaviourLocalPoolExtended final : public BaseLocalPoolExtended<Component> {};

// For bare game objects.
class GameObjectLocalPool final : public Component {
 public:
  void Visit(Fields& fields) override;

  int ActiveObjectsCount() const { return static_cast<int>(_activeObjects.size()); }
  // Among the parent's children the last; the first where the script runs from right to left.
  Ref<GameObject> GetOrCreate(Ref<Transform> parent, bool isRtl = false);
  void Release(Ref<GameObject> obj);

 protected:
  void Validate() override;
  void OnWake() override;

 private:
  Task<> Prewarm();

  Ref<Transform> _contentContainer;
  Ref<GameObject> _prefab;
  int _prewarmCount = 0;
  std::deque<Ref<GameObject>> _inactiveObjects;
  std::vector<Ref<GameObject>> _activeObjects;
};

}  // namespace game
