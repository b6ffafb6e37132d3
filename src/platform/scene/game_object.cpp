/*
 * Makes, switches and destroys scene objects, leaving the work itself to the one LifeCycle. An
 * object or component is attached first and placed or refreshed afterwards, so its callbacks meet
 * it complete. Destroy only marks what is to go, at once or after a delay.
 */
#include "platform/scene/game_object.h"

#include "platform/core/main_thread.h"
#include "platform/scene/life_cycle.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/task.h"

namespace game {
namespace {

Task<> DestroyLater(AnyRef object, float seconds, CancellationToken token) {
  co_await DelaySeconds(seconds, std::move(token));
  Destroy(object);
}

}  // namespace

Ref<GameObject> GameObject::Create(std::string name, const ComponentClass& transform, Ref<Transform> parent) {
  // A plain Transform leaves the choice to the parent, whose class is taken instead; any other
  // class is kept.
  const bool isLikeParent = parent && &transform == &detail::kComponentClass<Transform>;
  auto& object = detail::LifeCycle::Get().NewObject(std::move(name),
                                                    isLikeParent ? detail::LifeCycle::ClassOf(*parent) : transform);
  object.GetTransform()->SetParent(parent ? parent : Scenes::Active()->GetTransform(), Placement::Local);
  return &object;
}

void GameObject::SetActive(bool isActive) {
  AssertMainThread();
  if (std::exchange(_isActive, isActive) == isActive) return;
  detail::LifeCycle::Get().Refresh(*this);
}

void GameObject::Add(const std::shared_ptr<Component>& component, const ComponentClass& componentClass) {
  auto& lifeCycle = detail::LifeCycle::Get();
  // What the class needs comes first, so on an active object it has woken before the component
  // itself does.
  lifeCycle.AddMissing(*this, componentClass);
  lifeCycle.Attach(*this, component, componentClass);
  lifeCycle.Validate(*component);
  lifeCycle.Refresh(*component);
}

void Destroy(AnyRef object) {
  if (auto* const found = detail::ObjectOf(object)) detail::LifeCycle::Get().Destroy(*found);
}

void Destroy(AnyRef object, float seconds) {
  if (seconds <= 0) return Destroy(object);
  // LifeCycle cancels this token when the object ends, so a wait can stop early.
  if (auto* const found = detail::ObjectOf(object)) DestroyLater(object, seconds, found->DestroyToken()).Forget();
}

}  // namespace game
