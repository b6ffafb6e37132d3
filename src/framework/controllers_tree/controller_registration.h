// The registration of controllers, by which features offer them to the container.
#pragma once

#include <concepts>

#include "framework/controllers_tree/controller.h"
#include "platform/core/container.h"

namespace game {

// A new controller for each that asks, found by its class and by every contract that it implements.
template <std::derived_from<IBaseController> TController>
void RegisterController(ContainerBuilder& builder) {
  builder.Register<TController>(Lifetime::Transient).AsSelf().AsImplementedInterfaces();
}

// The same for a class that others know only by its abstraction.
template <std::derived_from<IBaseController> TAbstraction, std::derived_from<TAbstraction> TImplementation>
void RegisterController(ContainerBuilder& builder) {
  builder.Register<TImplementation>(Lifetime::Transient).template As<TAbstraction>().AsImplementedInterfaces();
}

}  // namespace game
