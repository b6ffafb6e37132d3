// The fade screen, which covers the whole screen while something below it changes.
#pragma once

#include "platform/core/subscription.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"
#include "platform/ui/canvas.h"

namespace game {

// A fade that another one replaces ends as cancelled.
class IFadeScreen : public virtual Object {
 public:
  virtual Task<> Show() = 0;
  virtual Task<> Hide() = 0;
};

// Stands in the first scene and outlasts it.
class UIFadeScreen final : public UIBehaviour, public Implements<IFadeScreen> {
 public:
  using Needs = Components<Canvas, CanvasGroup>;

  static Ref<IFadeScreen> Instance();
  // Hides it when the subscription ends, however its scope is left.
  static Subscription HideAtEnd();

  Task<> Show() override;
  Task<> Hide() override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> Fade(float alpha, float fullDuration);

  float _inDuration = 0.25f;  // seconds for the whole way
  float _outDuration = 0.25f;
  float _target = 0;  // the opacity that the last fade leads to
  LatestLoad _running;
  Ref<CanvasGroup> _canvasGroup;
};

// On a window's object: it is opened, or closed, behind the fade screen.
class OnShowFadeCallComponent final : public Component {};
class OnCloseFadeCallComponent final : public Component {};

}  // namespace game
