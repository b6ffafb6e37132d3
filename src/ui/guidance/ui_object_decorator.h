// Joins the interface's elements to the tutorials.
#pragma once

#include "platform/core/event.h"
#include "ui/windows/ui_object.h"

namespace game {

class ContainerBuilder;

// Passes on what happens to elements with an id, and reports the clicks of switching buttons.
class UIObjectDecorator final : public Implements<IUIObjectDecorator> {
 public:
  UIObjectDecorator();

  Event<UIElementId> ElementEnabled;  // for code that hides elements until their needs are met

  void OnElementEnabled(UIElementId id) override { ElementEnabled.Raise(id); }
  void OnElementDestroyed(bool /*fingerParented*/) override {}  // a finger that sat on it notices by itself

 private:
  const Subscription _switchingButtonClicks;
};

// The decorator, and this folder's components.
void RegisterGuidanceElements(ContainerBuilder& builder);

}  // namespace game
