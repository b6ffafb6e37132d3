// Windows that only show: what they mean is decided by a state or another controller, which fills, shows and hides
// them.
#pragma once

#include <concepts>

#include "platform/core/event.h"
#include "ui/windows/ui_window.h"

namespace game {

// The window, as such a controller knows it.
class IUISystem : public virtual Object {
 public:
  Event<> OnCloseClick;  // the player wants it gone, by whatever means

  virtual bool IsUsedInState() const = 0;  // a state holds it
  virtual void SetUsedInState(bool isUsed) = 0;
  virtual Task<> ShowView(CancellationToken token, bool isAnimated) = 0;
  virtual Task<> HideView(CancellationToken token, bool isAnimated) = 0;
};

class LightWindow : public UIWindow, public Implements<IUISystem> {
 public:
  bool IsUsedInState() const override { return UIWindow::IsUsedInState(); }
  void SetUsedInState(bool isUsed) override { UIWindow::SetUsedInState(isUsed); }
  Task<> ShowView(CancellationToken token, bool isAnimated) override;
  Task<> HideView(CancellationToken token, bool isAnimated) override;

 protected:
  void OnBackClick() override { OnCloseClick.Raise(); }
  virtual Type WindowType() const = 0;
};

// On the stack of the window service, which has to have made it: see UIService::PreloadWindow. T is the window's own
// class.
template <class T>
class LightUIWindow : public LightWindow {
  Type WindowType() const final { return Type::Of<T>(); }

  friend T;
  LightUIWindow() = default;
};

// Made by anyone, and shown above all others but beside the stack. It hides the current window, unless it is a popup
// over one that fills the screen, and brings it back.
class RawLightWindow : public LightWindow {
 public:
  Task<> ShowView(CancellationToken token, bool isAnimated) override;
  Task<> HideView(CancellationToken token, bool isAnimated) override;

  // Leaves the current window alone; then this one brings it back only when the second says so too.
  virtual bool RunOutOfUiServiceHistory() const { return false; }
  virtual bool ShowPrevWindow() const { return false; }
  // Whether it keeps the current window hidden.
  bool Covers(const UIWindow& current) const;

 protected:
  void OnWake() final;

 private:
  void WakeUp();
  Task<> Close(bool isAnimated);

  bool _isAwake = false;
  Ref<UIWindow> _windowBeingHidden;  // by the show of this one
  Task<> _closing;
};

// Base says more about what kind of window T is.
template <class T, std::derived_from<RawLightWindow> Base = RawLightWindow>
class RawLightUIWindow : public Base {
  Type WindowType() const final { return Type::Of<T>(); }

  friend T;
  RawLightUIWindow() = default;
};

}  // namespace game
