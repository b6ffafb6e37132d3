/*
 * Takes a window from its setup through showing, hiding and closing, with the window service as
 * the driver. If an animation component is found, it switches the canvas and calls back into the
 * hooks through its events; if not, Show and Hide switch the canvas and the object themselves and
 * run the same hooks in the same order. Each show or hide begins a new _turn, so one that has been
 * overtaken during a wait has to check it before it changes the state.
 */
#include "ui/windows/ui_window.h"

#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/core/fields.h"
#include "platform/ui/rect_transform.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/hooks.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

const LoggerOf<UIWindow> s_log;

}  // namespace

void UIWindow::Visit(Fields& fields) {
  fields("_back", _back, "");
  fields("_protectedSortingOrder", _protectedSortingOrder);
  fields("_needBlackBackground", _needBlackBackground);
  fields("kept", kept);
}

void UIWindow::Init() {
  // The canvas doubles as the mark that Init has run. A second pass would subscribe the click and
  // the animation's events again.
  if (_canvas) return;
  _canvas = GetComponent<Canvas>();
  if (_back) _back->Clicked.Subscribe(this, &UIWindow::OnBackClick);
  _fadesOnShow = static_cast<bool>(GetComponent<OnShowFadeCallComponent>());
  _fadesOnClose = static_cast<bool>(GetComponent<OnCloseFadeCallComponent>());
  _animation = GetComponentInChildren<UIWindowAnimationBase>(true);
  if (_animation) {
    _animation->OnBeforeShow.Subscribe(this, &UIWindow::RunBeforeShow);
    _animation->OnShow.Subscribe(this, &UIWindow::RunShow);
    _animation->OnBeforeHide.Subscribe(this, &UIWindow::OnBeforeHide);
    _animation->OnHide.Subscribe(this, &UIWindow::OnHide);
  }
  OnAwake();
}

void UIWindow::OnBackClick() { UIService::CloseCurrentWindow(true).Forget(); }

void UIWindow::OnFrame() {
  if (!_canvas)
    s_log.Error("The window {0} has no canvas", Name());
  else if (_canvas->IsEnabled())
    OnUpdate();
}

void UIWindow::SetSortingOrder(int value) {
  // A window with a protected order keeps the one that its canvas has, and the caller isn't told.
  if (!_protectedSortingOrder) _canvas->SetSortingOrder(value);
}

Task<> UIWindow::RunBeforeShow() {
  return RunHook([this] { return OnBeforeShow(); });
}
Task<> UIWindow::RunShow() {
  return RunHook([this] { return OnShow(); });
}
Task<> UIWindow::RunBeforeClose() {
  return RunHook([this] { return OnBeforeCloseAsync(); });
}
Task<> UIWindow::RunFocusReturn() {
  return RunHook([this] { return OnFocusReturnAsync(); });
}
void UIWindow::RunClose() {
  // Cleared first, so OnClose already finds Source() empty.
  _source.clear();
  OnClose();
}

Task<> UIWindow::Show(bool isAnimated) {
  const auto turn = _turn.Begin();
  if (_animation) {
    co_await _animation->PlayShowAnimation(isAnimated);
  } else {
    co_await RunBeforeShow();
    // A hide that began while the hook ran has already set the end look, and going on would bring
    // the window back.
    if (turn.IsCancelled()) co_return;
    _canvas->SetEnabled(true);
    GetGameObject()->SetActive(true);
    co_await RunShow();
  }
  // After an overtaken show the flag belongs to the later operation.
  if (!turn.IsCancelled()) _shown = true;
}

Task<> UIWindow::Hide(bool isAnimated) {
  const auto turn = _turn.Begin();
  if (_animation) {
    co_await _animation->PlayHideAnimation(isAnimated);
    if (!turn.IsCancelled()) _shown = false;
  } else {
    OnBeforeHide();
    // Cleared before OnHide here, whereas with an animation OnHide still finds Shown() true.
    _shown = false;
    _canvas->SetEnabled(false);
    GetGameObject()->SetActive(false);
    OnHide();
  }
}

Task<> UIWindow::ShowAnyway(bool isAnimated) {
  if (!co_await Succeeds(Show(isAnimated), Name())) co_await ShowNow();
}

Task<> UIWindow::HideAnyway(bool isAnimated) {
  if (!co_await Succeeds(Hide(isAnimated), Name())) HideNow();
}

Task<> UIWindow::ShowNow() {
  // Keeps a Show or Hide that is still waiting from changing _shown afterwards.
  _turn.Cancel();
  _shown = true;
  if (_animation) return _animation->ShowNow();
  _canvas->SetEnabled(true);
  GetGameObject()->SetActive(true);
  return CompletedTask();
}

void UIWindow::HideNow() {
  _turn.Cancel();
  _shown = false;
  if (_animation)
    _animation->HideNow();
  else
    _canvas->SetEnabled(false);
}

void UIBlackBackground::SetBackButtonClick(std::function<void()> action) {
  // The background serves one popup after another, so the action of the last one has to go, or a
  // click would run both.
  BackButton()->RemoveOnClickActions();
  _onClick = BackButton()->Clicked.Subscribe(std::move(action));
}

void UIBlackBackground::SetActiveBackButton(bool enabled) { BackButton()->SetInteractable(enabled); }

void UIBlackBackground::ResetRect() {
  const auto rect = GetTransform()->As<RectTransform>();
  rect->Fill();
  rect->SetLocalScale({1, 1, 1});
}

}  // namespace game
