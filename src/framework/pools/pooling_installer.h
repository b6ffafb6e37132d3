// Makes the pools known to the container and to templates.
#pragma once

#include "framework/pools/prefabs_pool.h"
#include "platform/core/container.h"

namespace game {

class PoolingInstaller {
 public:
  // The strategy of all template pools whose template brings none of its own.
  static void RegisterDefaultPoolStrategy(ContainerBuilder& builder);

  template <class T>
  static void RegisterPool(ContainerBuilder& builder) {
    builder.Register<PrefabsPool<T>>(Lifetime::Singleton).template As<IPrefabsPool<T>>();
  }

  // The components of this folder that templates name.
  static void RegisterComponents();
};

}  // namespace game
