#pragma once

#include "framework/assets/view_loader.h"
#include "framework/controllers_tree/controller_registration.h"
#include "platform/scene/component_classes.h"

namespace game {

// Registers all that one screen needs: its state, the class of its window, and both loaders by which a state gets the
// window. The window's template is the one that is called like its class.
template <class TState, class TWindow, class TView>
void RegisterScreen(ContainerBuilder& builder) {
  ComponentClasses::Register<TWindow>();
  RegisterController<TState>(builder);
  RegisterSharedViewLoader<TWindow, TView>(builder);
}

// The same for a screen that other features open: its route is an interface in ui/routes, which the state implements.
template <class TRoute, class TState, class TWindow, class TView>
void RegisterScreen(ContainerBuilder& builder) {
  ComponentClasses::Register<TWindow>();
  builder.Register<TState>(Lifetime::Transient).template As<TRoute>();
  RegisterSharedViewLoader<TWindow, TView>(builder);
}

}  // namespace game
