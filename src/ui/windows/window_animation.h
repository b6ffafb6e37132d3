// Animations of a window that appears or disappears.
#pragma once

#include "platform/animation/animator.h"
#include "platform/core/event.h"
#include "platform/tasks/async_event.h"
#include "platform/tasks/latest_load.h"
#include "platform/ui/canvas.h"

namespace game {

// Shows and hides the canvas beside it: of two that overlap the later one counts. The window's own steps are subscribed
// to the events.
class UIWindowAnimationBase : public UIBehaviour {
 public:
  using Needs = Components<Canvas>;

  AsyncEvent<> OnBeforeShow;
  AsyncEvent<> OnShow;
  Event<> OnBeforeHide;
  Event<> OnHide;

  // Without an animation they come to the same end at once.
  Task<> PlayShowAnimation(bool isAnimated, CancellationToken token = {});
  Task<> PlayHideAnimation(bool isAnimated);
  // The end looks, whatever the window's own steps have done.
  Task<> ShowNow();
  void HideNow();

  Ref<Canvas> GetCanvas() const { return GetComponent<Canvas>(); }

 protected:
  // The token is cancelled when another one begins: then the end look is no longer theirs.
  virtual Task<> PlayShowAnimationInternal(bool /*isAnimated*/, CancellationToken) { return CompletedTask(); }
  virtual Task<> PlayHideAnimationInternal(bool /*isAnimated*/, CancellationToken) { return CompletedTask(); }

 private:
  void OnDestroy() final { _running.Cancel(); }

  LatestLoad _running;
};

// By an animator, whose clips say when they have ended.
class UIWindowAnimator final : public UIWindowAnimationBase, public Implements<IAnimationListener> {
 public:
  using Needs = Components<Canvas, Animator>;

  void Shown() { _shown = true; }
  void Hidden() { _shown = false; }
  void VisitAnimation(AnimationEvents& events) override;

 protected:
  Task<> PlayShowAnimationInternal(bool isAnimated, CancellationToken token) override;
  Task<> PlayHideAnimationInternal(bool isAnimated, CancellationToken token) override;

 private:
  void StartAnimation(bool isShowing, bool isAnimated);

  bool _shown = false;
};

// At once, and keeps pointers from what is hidden.
class UIWindowCanvasDeactivate final : public UIWindowAnimationBase {
 public:
  using Needs = Components<Canvas, GraphicRaycaster>;

 protected:
  Task<> PlayShowAnimationInternal(bool isAnimated, CancellationToken token) override;
  Task<> PlayHideAnimationInternal(bool isAnimated, CancellationToken token) override;
};

struct UIWindowFadeSettings {
  float ShowTime = 0.2f;  // seconds
  float HideTime = 0.15f;
  void Visit(Fields& fields);
};

class UIWindowFade final : public UIWindowAnimationBase {
 public:
  using Needs = Components<Canvas, CanvasGroup>;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  Task<> PlayShowAnimationInternal(bool isAnimated, CancellationToken token) override;
  Task<> PlayHideAnimationInternal(bool isAnimated, CancellationToken token) override;

 private:
  Ref<CanvasGroup> Group() const { return GetComponent<CanvasGroup>(); }
  void SetReacting(bool isReacting);

  Ref<UIWindowFadeSettings> _fadeSettings;  // null for the usual times
  bool _dontHideOnAwake = false;
};

// Plays another animation a little later; the window counts as shown meanwhile.
class UIWindowSubAnimationDelayer final : public UIWindowAnimationBase {
 public:
  void Visit(Fields& fields) override;

 protected:
  Task<> PlayShowAnimationInternal(bool isAnimated, CancellationToken token) override;
  Task<> PlayHideAnimationInternal(bool isAnimated, CancellationToken token) override;

 private:
  Task<> ShowLater(bool isAnimated, CancellationToken token);

  Ref<UIWindowAnimationBase> _animation;
  int _delayMs = 700;
  LatestLoad _pending;
};

}  // namespace game
