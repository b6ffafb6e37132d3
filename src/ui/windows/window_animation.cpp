/*
 * Plays the appearance and disappearance of a window. The base raises the window's hooks and
 * switches the canvas, and leaves the visible change to the two Internal methods, which each kind
 * overrides. Every play begins a new turn in _running, which cancels the token of the one before,
 * so the look may be changed after a wait only if the token still holds.
 */
#include "ui/windows/window_animation.h"

#include <chrono>
#include <utility>

#include "framework/scene/view_extensions.h"
#include "framework/ui/tween_extensions.h"
#include "platform/core/fields.h"
#include "platform/tasks/frame_loop.h"
#include "ui/windows/hooks.h"

namespace game {
namespace {

constexpr AnimationId kIsShowing = "isShowing";
constexpr AnimationId kImmediately = "immediately";

// However it ends.
Task<> Fade(Ref<CanvasGroup> group, float alpha, float seconds, CancellationToken token = {}) {
  // The outcome is dropped, so callers have to look at the token to learn whether the fade was
  // overtaken.
  co_await AsTask(FadeTo(group, alpha, seconds), std::move(token)).Ended();
}

}  // namespace

Task<> UIWindowAnimationBase::PlayShowAnimation(bool isAnimated, CancellationToken token) {
  const auto running = _running.Begin(token);
  co_await OnBeforeShow.Raise();
  if (running.IsCancelled()) co_return;
  // Enabled only after OnBeforeShow, so that the hook can prepare the content before it is seen.
  GetCanvas()->SetEnabled(true);
  co_await WaitPatiently(PlayShowAnimationInternal(isAnimated, running));
  if (!running.IsCancelled()) co_await OnShow.Raise();
}

Task<> UIWindowAnimationBase::PlayHideAnimation(bool isAnimated) {
  const auto running = _running.Begin();
  OnBeforeHide.Raise();
  co_await WaitPatiently(PlayHideAnimationInternal(isAnimated, running));
  if (running.IsCancelled()) co_return;
  OnHide.Raise();
  // Comes last, because the animation needs the canvas while it plays.
  GetCanvas()->SetEnabled(false);
}

Task<> UIWindowAnimationBase::ShowNow() {
  // The internal show needs a live token, so this takes a turn of its own, which also cancels the
  // running play. No hook is raised.
  const auto running = _running.Begin();
  GetCanvas()->SetEnabled(true);
  return WaitPatiently(PlayShowAnimationInternal(false, running));
}

void UIWindowAnimationBase::HideNow() {
  _running.Cancel();
  GetCanvas()->SetEnabled(false);
}

void UIWindowAnimator::VisitAnimation(AnimationEvents& events) {
  events("Shown", [this] { Shown(); }, {kIsShowing, true});
  events("Hidden", [this] { Hidden(); }, {kIsShowing, false});
}

void UIWindowAnimator::StartAnimation(bool isShowing, bool isAnimated) {
  const auto animator = GetComponent<Animator>();
  animator->SetBool(kImmediately, !isAnimated);
  animator->SetBool(kIsShowing, isShowing);
}

Task<> UIWindowAnimator::PlayShowAnimationInternal(bool isAnimated, CancellationToken token) {
  GetGameObject()->SetActive(true);
  StartAnimation(true, isAnimated);
  // The flag comes from the clip's end, not from StartAnimation. The token ends the wait when a
  // later hide takes over and that end may never come.
  co_await WaitUntil([this, token] { return _shown || token.IsCancelled(); });
}

Task<> UIWindowAnimator::PlayHideAnimationInternal(bool isAnimated, CancellationToken token) {
  StartAnimation(false, isAnimated);
  // For a window that was never shown the flag is false already, so the condition holds from the
  // start.
  co_await WaitUntil([this, token] { return !_shown || token.IsCancelled(); });
  if (!token.IsCancelled()) GetGameObject()->SetActive(false);
}

Task<> UIWindowCanvasDeactivate::PlayShowAnimationInternal(bool /*isAnimated*/, CancellationToken /*token*/) {
  // The base switches the canvas; this only keeps the raycaster in step with it, so isAnimated
  // makes no difference.
  GetComponent<GraphicRaycaster>()->SetEnabled(true);
  return CompletedTask();
}

Task<> UIWindowCanvasDeactivate::PlayHideAnimationInternal(bool /*isAnimated*/, CancellationToken /*token*/) {
  GetComponent<GraphicRaycaster>()->SetEnabled(false);
  return CompletedTask();
}

void UIWindowFadeSettings::Visit(Fields& fields) {
  fields("_showTime", ShowTime);
  fields("_hideTime", HideTime);
}

void UIWindowFade::Visit(Fields& fields) {
  fields("_fadeSettings", _fadeSettings);
  fields("_dontHideOnAwake", _dontHideOnAwake);
}

void UIWindowFade::OnWake() {
  // With this flag the group keeps the alpha it has. Otherwise it starts at 0, so that the first
  // fade has the whole way to go.
  if (_dontHideOnAwake) return;
  Group()->SetAlpha(0);
  SetReacting(false);
}

void UIWindowFade::SetReacting(bool isReacting) {
  Group()->SetInteractable(isReacting);
  Group()->SetBlocksPointers(isReacting);
}

Task<> UIWindowFade::PlayShowAnimationInternal(bool isAnimated, CancellationToken token) {
  SetVisible(this, true);
  // This frame passes without an animation too, so even ShowNow reaches full alpha only after it.
  co_await NextFrame();
  if (isAnimated && !token.IsCancelled())
    co_await Fade(Group(), 1, _fadeSettings ? _fadeSettings->ShowTime : UIWindowFadeSettings().ShowTime, token);
  // A later play owns the group now, and setting alpha to 1 would make its fade jump.
  if (token.IsCancelled()) co_return;
  Group()->SetAlpha(1);
  SetReacting(true);
}

Task<> UIWindowFade::PlayHideAnimationInternal(bool isAnimated, CancellationToken token) {
  // Goes first, so that the window takes no clicks while it fades out.
  SetReacting(false);
  // What isn't active in the hierarchy can't be seen, so it gets its end look without a fade.
  if (isAnimated && GetGameObject()->IsActiveInHierarchy())
    co_await Fade(Group(), 0, _fadeSettings ? _fadeSettings->HideTime : UIWindowFadeSettings().HideTime, token);
  if (token.IsCancelled()) co_return;
  Group()->SetAlpha(0);
  SetVisible(this, false);
}

void UIWindowSubAnimationDelayer::Visit(Fields& fields) {
  fields("_animation", _animation, "");
  fields("_delayMs", _delayMs);
}

Task<> UIWindowSubAnimationDelayer::PlayShowAnimationInternal(bool isAnimated, CancellationToken token) {
  SetVisible(this, true);
  // Not awaited, so the outer show ends and raises OnShow before the part appears, by default 700
  // ms later.
  ShowLater(isAnimated, _pending.Begin(token)).Forget();
  return CompletedTask();
}

Task<> UIWindowSubAnimationDelayer::ShowLater(bool isAnimated, CancellationToken token) {
  co_await Delay(std::chrono::milliseconds(_delayMs), token);
  // The same token covers the delay and the part's own show, so a hide can stop either.
  co_await _animation->PlayShowAnimation(isAnimated, token);
}

Task<> UIWindowSubAnimationDelayer::PlayHideAnimationInternal(bool isAnimated, CancellationToken token) {
  // Has to come before the part's hide, or a show still in its delay would bring the part back
  // afterwards.
  _pending.Cancel();
  co_await _animation->PlayHideAnimation(isAnimated);
  if (!token.IsCancelled()) SetVisible(this, false);
}

}  // namespace game
