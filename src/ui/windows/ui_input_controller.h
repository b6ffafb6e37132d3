// What the keys do where no screen or popup has a use of its own for them.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "framework/controllers_tree/controller.h"
#include "ui/input/ui_input_actions.h"

namespace game {

// For windows with tabs.
class IUIWindowInputSwitchTab : public virtual Object {
 public:
  virtual void SwitchTab() = 0;
};

// For windows whose content has pages.
class IUIWindowInputSwitchContent : public virtual Object {
 public:
  virtual void ShowNextContent() = 0;
  virtual void ShowPrevContent() = 0;
};

// Escape closes the window on top, Tab and the arrows are for the current window. A critical window that is shown keeps
// the keys from all others. Runs as long as the application.
class UIInputController final : public Implements<ISimpleController> {
 public:
  explicit UIInputController(std::shared_ptr<IUIInputActions> uiInputActions)
      : _uiInputActions(std::move(uiInputActions)) {}

  Task<> OnStart(EmptyPayloadType payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(EmptyPayloadType());
  }
  Task<> OnStop(CancellationToken token) override;

 private:
  const std::shared_ptr<IUIInputActions> _uiInputActions;
  std::vector<Subscription> _subscriptions;
};

}  // namespace game
