// Input actions of menus and windows.
//
//   _closeKey = _inputActions->OnCloseWindow([this] { HideList(); });     // until the subscription ends
#pragma once

#include <functional>
#include <list>
#include <memory>

#include "platform/core/event.h"
#include "platform/scene/math.h"

namespace game {

class ContainerBuilder;
class InputActions;

// The arrow keys, as long as they are held.
class IScrollInputAction : public virtual Object {
 public:
  virtual bool IsActive() const = 0;
  virtual Vector2 Axis() const = 0;  // of length 1; zero while none is held
};

class IUIInputActions : public virtual Object {
 public:
  Event<> OnNextContent;
  Event<> OnPrevContent;
  Event<> OnSwitchTab;
  Event<> OnHideTooltip;  // any key
  Event<> OnExitGame;

  // For what lies above the windows without being one, such as an open list: windows have the key by themselves. Only
  // the handler that came last is called. One that stays above, as for an ad, comes before all others, though windows
  // may still open below it.
  virtual Subscription OnCloseWindow(std::function<void()> handler, bool staysAbove = false) = 0;
  virtual const IScrollInputAction& ScrollAction() const = 0;

  // Off from the beginning. Battles use single keys of them.
  virtual void Enable() = 0;
  virtual void Disable() = 0;
  virtual void EnableExitAction() = 0;
  virtual void DisableExitAction() = 0;
  virtual void EnableCloseExitAction() = 0;
  virtual void DisableCloseExitAction() = 0;
};

class UIInputActions final : public Implements<IUIInputActions, IScrollInputAction> {
 public:
  explicit UIInputActions(std::shared_ptr<InputActions> inputActions);

  Subscription OnCloseWindow(std::function<void()> handler, bool staysAbove) override;
  const IScrollInputAction& ScrollAction() const override { return *this; }
  bool IsActive() const override { return Axis() != Vector2(); }
  Vector2 Axis() const override;

  void Enable() override;
  void Disable() override;
  void EnableExitAction() override;
  void DisableExitAction() override;
  void EnableCloseExitAction() override;
  void DisableCloseExitAction() override;

 private:
  struct CloseHandler {
    std::function<void()> call;
    bool staysAbove = false;
  };
  using Handlers = std::list<CloseHandler>;

  void OnCloseExitMenu();
  void CloseTopWindow();

  const std::shared_ptr<InputActions> _inputActions;
  std::shared_ptr<Handlers> _onCloseWindowActions = std::make_shared<Handlers>();  // the last one first
};

void RegisterInput(ContainerBuilder& builder);

}  // namespace game
