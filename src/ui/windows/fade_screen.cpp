#include "ui/windows/fade_screen.h"

#include <cmath>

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
  _canvasGroup->SetBlocksPointers(_canvasGroup->Alpha() > 0);
  Scenes::Keep(this);
}

Task<> UIFadeScreen::Show() {
  if (_canvasGroup->Alpha() < 1) co_await Fade(1, _inDuration);
  _canvasGroup->SetBlocksPointers(true);
}

Task<> UIFadeScreen::Hide() {
  if (_canvasGroup->Alpha() > 0) co_await Fade(0, _outDuration);
  _canvasGroup->SetBlocksPointers(false);
}

Task<> UIFadeScreen::Fade(float alpha, float fullDuration) {
  _running.Cancel();
  _running = CancellationTokenSource(DestroyToken());
  const auto token = _running.Token();
  co_await NextFrame(token);
  _canvasGroup->SetBlocksPointers(true);
  const auto way = std::abs(alpha - _canvasGroup->Alpha());
  co_await AsTask(FadeTo(_canvasGroup, alpha, fullDuration * way), token);
  _canvasGroup->SetAlpha(alpha);
}

}  // namespace game
