/*
 * Registers one strategy object under all the interfaces it implements, so the three roles that a
 * PrefabsPool takes as separate constructor arguments resolve to the same singleton, and registers
 * the component classes by which templates choose otherwise.
 */
#include "framework/pools/pooling_installer.h"

#include "framework/pools/game_object_pool.h"
#include "framework/pools/local_pool.h"
#include "platform/scene/component_classes.h"

namespace game {

void PoolingInstaller::RegisterDefaultPoolStrategy(ContainerBuilder& builder) {
  builder.Register<DefaultPoolStrategy>(Lifetime::Singleton).AsImplementedInterfaces();
}

void PoolingInstaller::RegisterComponents() {
  ComponentClasses::Register<BehaviourLocalPool, BehaviourLocalPoolExtended, GameObjectLocalPool, GameObjectPool,
                             PoolGameObject, DisableCanvasOnCreationPoolStrategy, DisableOnStartStrategy,
                             KeepParentStrategy>();
}

}  // namespace game
