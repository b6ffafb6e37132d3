// The base of all windows that the window service opens, and the few parts that they share.
#pragma once

#include <functional>
#include <string>

#include "platform/tasks/latest_load.h"
#include "platform/ui/canvas.h"
#include "ui/widgets/button.h"
#include "ui/windows/window_animation.h"

namespace game {

class UIBackButton final : public UIButton {};

// A window never shows, hides or stacks itself: it overrides the hooks, which the service calls while it does so. Hooks
// that fail or take too long don't hold up the interface.
class UIWindow : public Component {
 public:
  using Needs = Components<Canvas>;

  bool kept = false;  // it isn't unloaded, however long ago it was opened

  bool Shown() const { return _shown; }
  const std::string& Source() const { return _source; }  // who asked for it
  bool NeedBlackBackground() const { return _needBlackBackground; }
  int SortingOrder() const { return GetCanvas()->SortingOrder(); }
  bool IsUsedInState() const { return _isUsedInState; }  // a running state shows it; it isn't unloaded meanwhile
  void SetUsedInState(bool isUsed) {
    if (isUsed && !_isUsedInState) ++_visits;
    _isUsedInState = isUsed;
  }

  virtual bool CanCloseByEsc() const { return true; }       // whether the close key closes it
  virtual bool OpenPreviousWindow() const { return true; }  // whether the window below is shown once this one is closed
  // Whether it stays open when the player leaves the screen from which it was opened. What he can't close, such as a
  // battle's HUD, is no part of a screen and stays.
  virtual bool OutlastsOpener() const { return !CanCloseByEsc(); }

  // What a click on the back button and a click beside a popup do.
  void InvokeBackButton() { OnBackClick(); }
  // What the close key does while this window is the uppermost: usually the same.
  virtual void OnCloseKey() {
    if (CanCloseByEsc()) OnBackClick();
  }

  // Called once by the code that has made the window.
  void Init();

  void Visit(Fields& fields) override;

 protected:
  virtual void OnAwake() {}  // once, at the end of Init
  virtual void OnBackClick();
  virtual void OnUpdate() {}  // each frame while it can be seen
  virtual Task<> OnBeforeShow() { return CompletedTask(); }
  virtual Task<> OnShow() { return CompletedTask(); }
  virtual void OnBeforeHide() {}
  virtual void OnHide() {}
  virtual Task<> OnBeforeCloseAsync() { return CompletedTask(); }
  virtual void OnClose() {}
  virtual Task<> OnFocusReturnAsync() { return CompletedTask(); }  // before it is seen again
  virtual void OnUnload() {}

  void OnFrame() final;

  Ref<Canvas> GetCanvas() const { return _canvas; }
  Ref<UIBackButton> BackButton() const { return _back; }
  void SetSortingOrder(int value);

  Task<> Show(bool isAnimated);
  Task<> Hide(bool isAnimated);

 private:
  friend class LoadedWindows;
  friend class RawLightWindow;
  friend class UIService;

  Task<> RunBeforeShow();
  Task<> RunShow();
  Task<> RunBeforeClose();
  Task<> RunFocusReturn();
  void RunClose();
  // Come to their end looks also when a hook fails.
  Task<> ShowAnyway(bool isAnimated);
  Task<> HideAnyway(bool isAnimated);
  // The end looks without the hooks.
  Task<> ShowNow();
  void HideNow();

  Ref<UIBackButton> _back;
  bool _protectedSortingOrder = false;
  bool _needBlackBackground = false;
  bool _fadesOnShow = false;
  bool _fadesOnClose = false;
  bool _shown = false;
  bool _isLeaving = false;  // it is still seen, but no state owns it any more
  LatestLoad _turn;         // of two shows and hides that overlap the later one counts
  bool _isUsedInState = false;
  int _visits = 0;  // how many states have used it
  std::string _source;
  Ref<UIWindowAnimationBase> _animation;
  Ref<Canvas> _canvas;
};

// Dims what lies under a popup. There is one, which stands behind the uppermost popup.
class UIBlackBackground final : public UIWindow {
 public:
  void SetBackButtonClick(std::function<void()> action);
  void SetActiveBackButton(bool enabled);
  void ResetRect();  // fills what it stands in

  using UIWindow::Hide;
  using UIWindow::SetSortingOrder;
  using UIWindow::Show;

 private:
  Subscription _onClick;
};

}  // namespace game
