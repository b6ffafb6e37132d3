#pragma once

#include <concepts>

#include "platform/core/container.h"

namespace game {

// Registers one object of each class, as one of its family: the events of a bus, for example.
template <class Family, std::derived_from<Family>... T>
void RegisterEach(ContainerBuilder& builder) {
  (builder.Register<T>(Lifetime::Singleton).template As<Family>(), ...);
}

}  // namespace game
