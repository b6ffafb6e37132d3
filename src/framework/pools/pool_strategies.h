// Strategies of template pools, which make the instances and treat them on their way out and back. The application
// registers one strategy for all pools; a component on the template that implements a role takes its place for that
// pool.
#pragma once

#include "platform/scene/component.h"
#include "platform/scene/game_object.h"

namespace game {

class ICreatePoolStrategy : public virtual Object {
 public:
  virtual Ref<Component> CreateInstance(Ref<Component> prefab, Ref<Transform> root) = 0;
};

class IGetPoolStrategy : public virtual Object {
 public:
  virtual void ProcessBeforeGet(Ref<GameObject> instance, Ref<Transform> parent) = 0;
};

class IReturnPoolStrategy : public virtual Object {
 public:
  virtual void ProcessBeforeReturn(Ref<GameObject> instance, Ref<Transform> root) = 0;
};

class IPoolStrategy : public Implements<ICreatePoolStrategy, IGetPoolStrategy, IReturnPoolStrategy> {};

// Only moves instances: idle ones are hidden by the pool's inactive root.
class DefaultPoolStrategy final : public Implements<IPoolStrategy> {
 public:
  Ref<Component> CreateInstance(Ref<Component> prefab, Ref<Transform> root) override;
  void ProcessBeforeGet(Ref<GameObject> instance, Ref<Transform> parent) override;
  void ProcessBeforeReturn(Ref<GameObject> instance, Ref<Transform> root) override;
};

// On a template with a canvas: instances are made with the canvas switched off; the code that shows one switches it on.
class DisableCanvasOnCreationPoolStrategy final : public Component, public Implements<ICreatePoolStrategy> {
 public:
  Ref<Component> CreateInstance(Ref<Component> prefab, Ref<Transform> root) override;
};

// On a template: instances are handed out inactive.
class DisableOnStartStrategy final : public Component, public Implements<IPoolStrategy> {
 public:
  Ref<Component> CreateInstance(Ref<Component> prefab, Ref<Transform> root) override;
  void ProcessBeforeGet(Ref<GameObject> instance, Ref<Transform> parent) override;
  void ProcessBeforeReturn(Ref<GameObject> instance, Ref<Transform> root) override;
};

// On a template: idle instances stay where they were, inactive.
class KeepParentStrategy final : public Component, public Implements<IGetPoolStrategy, IReturnPoolStrategy> {
 public:
  void ProcessBeforeGet(Ref<GameObject> instance, Ref<Transform> parent) override;
  void ProcessBeforeReturn(Ref<GameObject> instance, Ref<Transform> root) override;
};

}  // namespace game
