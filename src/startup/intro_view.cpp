/*
 * Plays the intro film and reports its end through _completionSource, which the skip button, the
 * end of the film and the time limit all complete; the first one counts and the others change
 * nothing. A caller starts it with PrepareAndPlay, awaits WaitUntilEnd and then clears the screen
 * with HideView.
 */
#include "startup/intro_view.h"

#include "framework/logging/log_manager.h"
#include "framework/ui/tween_extensions.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestPreparation = 5s;
constexpr float kLongestUnrest = 2;
constexpr float kFadeSeconds = 0.3f;

const LoggerOf<IntroView> s_log;

}  // namespace

void IntroView::Visit(Fields& fields) {
  fields("_canvasGroup", _canvasGroup);
  fields("_videoPlayer", _videoPlayer);
  fields("_skipButton", _skipButton);
}

void IntroView::PrepareAndPlay() {
  // Subscribed before Prepare, so that a film that is ready at once is noticed too.
  _videoPlayer->Prepared.Subscribe(this, &IntroView::OnPrepared);
  _videoPlayer->Prepare();
  GiveUpLate().Forget();
}

void IntroView::OnPrepared() {
  // From here on GiveUpLate does nothing: its 5 s limit the preparation, not the film.
  _isReady = true;
  _skipButton->Clicked.Subscribe(this, &IntroView::Complete);
  if (!_videoPlayer->HasClip()) return Play();
  _skipButton->GetGameObject()->SetActive(true);
  PlayInCalm().Forget();
}

// The start has much to load at first, which would make the film stutter and its sound come late.
Task<> IntroView::PlayInCalm() {
  // Counts quiet frames in a row, and work in the background sets the count back: quiet, quiet,
  // busy, quiet, quiet, quiet gives 1, 2, 0, 1, 2, 3. Past the deadline the film starts anyway.
  constexpr int kCalmFrames = 3;
  const auto latest = GameTime::Now() + kLongestUnrest;
  for (int calm = 0; calm < kCalmFrames && GameTime::Now() < latest;) {
    co_await NextFrame(DestroyToken());
    calm = IsWorkingInBackground() ? 0 : calm + 1;
  }
  Play();
}

void IntroView::Play() {
  // The skip button already works during PlayInCalm, so the intro may be over before the film has
  // started.
  if (_completionSource.Status() != TaskStatus::Pending) return;  // too late
  _videoPlayer->Play();
  _videoPlayer->Ended.Subscribe(this, &IntroView::OnFinished);
  if (!_videoPlayer->HasClip()) return;
  _soundInstance.emplace("event:/Intro/Main");
  _soundInstance->Play();
}

void IntroView::OnFinished() {
  _videoPlayer->Ended.Unsubscribe(this, &IntroView::OnFinished);
  _videoPlayer->Stop();
  Complete();
}

// A film that never gets ready doesn't hold up the start.
Task<> IntroView::GiveUpLate() {
  co_await Delay(kLongestPreparation, DestroyToken());
  if (_isReady || _completionSource.Status() != TaskStatus::Pending) co_return;
  s_log.Information("The intro isn't ready after {0} s, going on without it", kLongestPreparation.count());
  Complete();
}

Task<> IntroView::HideView() {
  if (_soundInstance) _soundInstance->Stop();
  _skipButton->GetGameObject()->SetActive(false);
  if (_videoPlayer->HasClip()) co_await AsTask(FadeTo(_canvasGroup, 0, kFadeSeconds), DestroyToken());
  // Let go only after the fade, which still needs the picture.
  _videoPlayer->SetClip(nullptr);  // its pictures are large
  GetGameObject()->SetActive(false);
}

}  // namespace game
