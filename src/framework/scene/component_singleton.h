// Components that exist once at a time.
#pragma once

#include "platform/scene/game_object.h"

namespace game {

// The first one counts, until it is destroyed. Later ones destroy their object. Others may know it by an interface
// only:
//
//   class Tooltip final : public ComponentSingleton<Tooltip, ITooltip>, public Implements<ITooltip> { ... };
template <class T, class I = T>
class ComponentSingleton : public Component {
 public:
  static Ref<I> Instance() { return s_instance; }

 protected:
  void OnWake() override {
    if (s_instance)
      Destroy(GetGameObject());
    else
      s_instance = static_cast<T*>(this);
  }

 private:
  friend T;
  ComponentSingleton() = default;

  static inline Ref<T> s_instance;
};

}  // namespace game
