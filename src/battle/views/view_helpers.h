// Helpers of views.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "framework/locators/battle_services.h"
#include "framework/pools/game_object_pool.h"
#include "platform/graphics/material.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/space_math.h"

namespace game::lockstep {
class Frame;
class Session;
}  // namespace game::lockstep

namespace game::views {

using lockstep::ToFloat;
using lockstep::ToQuaternion;
using lockstep::ToVector3;

// The game of the default runner, or null while no battle runs.
lockstep::Session* RunningGame();
bool IsInBattleState(const lockstep::Frame& frame);

// Divides in fixed point, so that every device shows the same number. It is 0 when the divisor is.
inline float Ratio(lockstep::FP value, lockstep::FP whole) { return whole == 0 ? 0 : ToFloat(value / whole); }
std::string HealthText(lockstep::FP health, lockstep::FP maxHealth);  // "75.00/100.00"

// An instance from the battle's pool, at the parent's origin. Null without a template or a pool.
template <class T>
Ref<T> Spawn(Ref<T> original, Ref<Transform> parent = {}, bool isActive = true) {
  if (!original || !GameObjectPool::Instance) return nullptr;
  const auto instance = GameObjectPool::Instance->Create(original, parent, isActive);
  instance->GetTransform()->SetLocalPosition({});
  instance->GetTransform()->SetLocalRotation({});
  instance->GetTransform()->SetLocalScale(original->GetTransform()->LocalScale());
  instance->GetGameObject()->SetActive(isActive);
  return instance;
}

// The same at a place in the world. It is activated once it stands there, so that its first particles do too.
template <class T>
Ref<T> SpawnAt(Ref<T> original, const Vector3& position, const Quaternion& rotation = {}) {
  const auto instance = Spawn(original, {}, false);
  if (!instance) return nullptr;
  instance->GetTransform()->SetPosition(position);
  instance->GetTransform()->SetRotation(rotation);
  instance->GetGameObject()->SetActive(true);
  instance->Activate();
  return instance;
}

// Gives the instance back to the pool and empties the handle, which might otherwise name an effect of another object.
template <class T>
void Despawn(Ref<T>& instance) {
  GameObjectPool::Release(std::exchange(instance, nullptr), true);
}

enum class Search : std::uint8_t { ActiveOnly, All };

// Appends the components on the object and below it, but not those of pooled effects, which only visit it.
template <class T>
void CollectOwn(const Transform& root, Search search, std::vector<Ref<T>>& found) {
  if (const auto component = root.GetComponent<T>()) found.push_back(component);
  for (const auto* const child : root.ChildList())
    if ((search == Search::All || child->GetGameObject()->IsActive()) && !child->GetComponent<PoolGameObject>())
      CollectOwn(*child, search, found);
}

namespace properties {
inline const PropertyId kColor("_Color");
inline const PropertyId kBaseColor("_BaseColor");
inline const PropertyId kTint("_Tint");
inline const PropertyId kFade("_Fade");
inline const PropertyId kFill("_fill");
inline const PropertyId kDamageFactor("_DamageFactor");
}  // namespace properties

}  // namespace game::views
