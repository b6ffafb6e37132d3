// The events of the interface's own bus; see UIService for how they are raised and heard.
#pragma once

#include "framework/events/dispatcher.h"
#include "framework/ui/ui_element_id.h"
#include "platform/core/type.h"
#include "platform/scene/ref.h"

namespace game {

class UIWindow;

// Every class of events is registered with the container as one of these.
class IUIControllerEvent : public IDispatchableEvent {};

// A window has been opened, or closed.
struct OnWindowProcessed : IUIControllerEvent {
  Type windowType;
  void Reset() override { windowType = {}; }
};

struct OnWindowClosed final : OnWindowProcessed {};

struct OnWindowOpened final : OnWindowProcessed {
  Ref<UIWindow> window;
  void Reset() override {
    windowType = {};
    window = {};
  }
};

// Other ids are hidden or locked than before: elements with an id look up their own.
struct UIElementHiddenStateChanged final : IUIControllerEvent {
  void Reset() override {}
};
struct UIElementInteractiveStateChanged final : IUIControllerEvent {
  void Reset() override {}
};

struct UIElementAdded final : IUIControllerEvent {
  UIElementId id{};
  void Reset() override { id = {}; }
};

struct UIElementActivityChanged final : IUIControllerEvent {
  UIElementId id{};
  bool active = false;
  void Reset() override {
    id = {};
    active = false;
  }
};

}  // namespace game
