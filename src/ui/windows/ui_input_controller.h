// Keys that no screen or popup has a use of its own for.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "framework/controllers_tree/controller.h"
#include "meta/needs/need_event_sender.h"
#include "ui/input/ui_input_actions.h"
#include "ui/windows/ui_events.h"

namespace game {

class ITooltipSystem;

// For windows whose tabs are no UITabController, or not always the one to be switched.
class IUIWindowInputSwitchTab : public virtual Object {
 public:
  virtual void SwitchTab() = 0;
};

// For windows whose content has pages, or for the part that has them.
class IUIWindowInputSwitchContent : public virtual Object {
 public:
  virtual void ShowNextContent() = 0;
  virtual void ShowPrevContent() = 0;
};

// For a critical window that Escape mustn't simply hide, such as the search for a battle.
class IUIWindowInputCancel : public virtual Object {
 public:
  virtual void TryCancel() = 0;
};

// What the close key does where nothing lies above the windows: the uppermost one gets it, whatever its owner, and no
// other. States hear of it by their window's OnCloseClick.
void PressCloseKeyOfTopWindow();

// Gives the keys to the windows. Tab and the arrows are for the uppermost one, and for nobody while something covers
// it. A critical window that is shown keeps the keys from all below it. Any key hides tooltips. The keys are off until
// the first tutorials are completed. Runs as long as the application.
class UIInputController final : public Implements<ISimpleController, INeedEventHandler> {
 public:
  UIInputController(std::shared_ptr<IUIInputActions> uiInputActions, std::shared_ptr<ITooltipSystem> tooltipSystem)
      : _uiInputActions(std::move(uiInputActions)), _tooltipSystem(std::move(tooltipSystem)) {}

  Task<> OnStart(EmptyPayloadType payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(EmptyPayloadType());
  }
  Task<> OnStop(CancellationToken token) override;
  void CheckNeedEvent(simulation::NeedType type, const NeedParam* param) override;

 private:
  struct OpenWindow {
    Type type;
    Ref<UIWindow> window;
    Subscription closeKey;
  };

  void OnOpened(const OnWindowOpened& event);
  void OnClosed(const OnWindowClosed& event);

  const std::shared_ptr<IUIInputActions> _uiInputActions;
  const std::shared_ptr<ITooltipSystem> _tooltipSystem;
  std::vector<Subscription> _subscriptions;
  std::vector<OpenWindow> _openWindows;
};

// Switches the keys of menus on, unless the player is still in the first tutorials.
void TryEnableUIInputActions(IUIInputActions& uiInputActions);

}  // namespace game
