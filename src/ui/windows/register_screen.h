#pragma once

#include "framework/assets/view_loader.h"
#include "framework/controllers_tree/controller_registration.h"
#include "platform/scene/component_classes.h"

namespace game {

// Registers all that an overlay needs: its state, the class of its window, and both loaders by which a state gets the
// window. TView is the window as the state knows it: an interface, or the same class.
template <class TState, class TWindow, class TView>
void RegisterScreen(ContainerBuilder& builder) {
  ComponentClasses::Register<TWindow>();
  RegisterController<TState>(builder);
  RegisterSharedViewLoader<TWindow, TView>(builder);
}

}  // namespace game
