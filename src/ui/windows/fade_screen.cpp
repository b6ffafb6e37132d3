/*
 * Fades one canvas group between clear and opaque. Show and Hide both go through Fade, where a new
 * fade cancels the one still running in _running, so the last request wins.
 */
#include "ui/windows/fade_screen.h"

#include <cmath>
#include <utility>

#include "framework/ui/tween_extensions.h"
#include "platform/core/fields.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

Ref<IFadeScreen> s_fadeScreen;

}  // namespace

Ref<IFadeScreen> UIFadeScreen::Instance() { return s_fadeScreen; }

Subscription UIFadeScreen::HideAtEnd() {
  return Subscription([] {
    if (s_fadeScreen) s_fadeScreen->Hide().Forget();
  });
}

void UIFadeScreen::Visit(Fields& fields) {
  fields("_inDuration", _inDuration);
  fields("_outDuration", _outDuration);
}

void UIFadeScreen::OnWake() {
  s_fadeScreen = As<IFadeScreen>();
  _canvasGroup = GetComponent<CanvasGroup>();
  _target = _canvasGroup->Alpha();
  _canvasGroup->SetBlocksPointers(_canvasGroup->Alpha() > 0);
  Scenes::Keep(this);
}

Task<> UIFadeScreen::Show() {
  _canvasGroup->SetBlocksPointers(true);  // also a second click in this frame
  return Fade(1, _inDuration);
}

Task<> UIFadeScreen::Hide() {
  // A show that replaces this fade ends it as cancelled; the next line is then not reached and
  // pointers stay blocked.
  co_await Fade(0, _outDuration);
  _canvasGroup->SetBlocksPointers(false);
}

// The opposite fade may have begun without having changed anything yet. It would go on.
Task<> UIFadeScreen::Fade(float alpha, float fullDuration) {
  if (std::exchange(_target, alpha) == alpha && _canvasGroup->Alpha() == alpha) co_return;
  const auto token = _running.Begin(DestroyToken());
  co_await NextFrame(token);
  _canvasGroup->SetBlocksPointers(true);
  // Fading keeps the same speed over a part of the way: from 0.6 to 1 with 0.25 seconds for the
  // whole, it takes 0.4 * 0.25 = 0.1 seconds.
  const auto way = std::abs(alpha - _canvasGroup->Alpha());
  if (way > 0) co_await AsTask(FadeTo(_canvasGroup, alpha, fullDuration * way), token);
  _canvasGroup->SetAlpha(alpha);
}

}  // namespace game
