// One pool for all short-lived objects of a battle: projectiles, explosions, markers, floating texts.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/core/errors.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/task.h"

namespace game {

namespace detail {
class PrewarmBudget;
}

// Base of everything that the pool makes. Remembers its template while it is handed out.
class PoolGameObject : public Component {
 public:
  virtual void Activate() {}
  virtual void Deactivate() {}
  virtual void Init() {}  // once, when it is made

 private:
  friend class GameObjectPool;
  Ref<PoolGameObject> _prefab;
};

enum class PoolGameObjectType : std::uint8_t { Heal, VeterancySoldier, VeterancyTechnic };

struct PoolPrefabCounter {
  Ref<PoolGameObject> prefab;
  int prewarmCount = 0;
  void Visit(Fields& fields);
};

struct PoolTypeCounter {
  PoolGameObjectType type{};
  Ref<PoolGameObject> prefab;
  int prewarmCount = 0;
  void Visit(Fields& fields);
};

class GameObjectPool final : public Component {
 public:
  // The pool of the running scene.
  static inline Ref<GameObjectPool> Instance;

  void Visit(Fields& fields) override;

  // An instance that has been idle, shown or hidden as asked; a new one stays as the template is. Stands under the pool
  // when there is no parent.
  template <class T>
  Ref<T> Create(Ref<T> prefab, Ref<Transform> parent = {}, bool isActive = true) {
    return static_cast<T*>(Take(prefab, parent, isActive).Get());
  }
  // Null for a type that the scene doesn't list.
  template <class T = PoolGameObject>
  Ref<T> CreateByType(PoolGameObjectType type, Ref<Transform> parent = {}) {
    const auto prefab = PrefabOf(type);
    if (!prefab) return {};
    const auto typed = prefab->As<T>();
    if (!typed) throw InvalidCastException("The template of this type holds another class.");
    return Create(typed, parent);
  }

  // Gives an instance back. When the pool is gone it is destroyed or left alone, as asked.
  static void Release(Ref<PoolGameObject> instance, bool destroyOnFail = false);

  bool InPool(Ref<PoolGameObject> prefab) const { return _inactiveObjects.contains(prefab); }
  int AmountObjectsInPool(Ref<PoolGameObject> prefab) const;
  // Destroys the template's idle instances.
  void RemoveFromPool(Ref<PoolGameObject> prefab);

 protected:
  void OnWake() override;

 private:
  Ref<PoolGameObject> Take(Ref<PoolGameObject> prefab, Ref<Transform> parent, bool isActive);
  Ref<PoolGameObject> PrefabOf(PoolGameObjectType type) const;
  void Return(PoolGameObject& instance);
  Task<> Prewarm();
  void AddQueue(Ref<PoolGameObject> prefab, std::unordered_set<Ref<PoolGameObject>>* listed);
  Task<> PrewarmQueue(Ref<PoolGameObject> prefab, int count, detail::PrewarmBudget* budget);
  static Ref<PoolGameObject> Make(Ref<PoolGameObject> prefab, Ref<Transform> parent);

  std::vector<PoolPrefabCounter> _prefabs;
  std::vector<PoolTypeCounter> _typePrefabs;
  std::unordered_map<Ref<PoolGameObject>, std::vector<Ref<PoolGameObject>>> _inactiveObjects;  // by template
  std::unordered_map<PoolGameObjectType, Ref<PoolGameObject>> _typeGameObjectMap;
};

}  // namespace game
