/*
 * Starts animations by setting animator parameters or playing states, and turns events of the
 * animations back into flags and C++ events. Starting calls return at once; the end arrives later
 * through the handlers registered in VisitAnimation. AsyncAnimator has no such handlers: it
 * records the looping states on the first frame and replays them whenever it is enabled.
 */
#include "ui/effects/animator_drivers.h"

#include <utility>

#include "platform/core/random.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

constexpr AnimationId kIsShowing = "isShowing";
constexpr AnimationId kSuccess = "Success";
constexpr AnimationId kStart = "Start";

}  // namespace

void SmallTriggerAnimation::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("TriggerParameter", TriggerParameter);
}

void SmallTriggerAnimation::VisitAnimation(AnimationEvents& events) {
  events("OnStop", [this] { _isPlaying = false; }, AnimationId(TriggerParameter));
}

void SmallTriggerAnimation::Play() {
  // The exchange sets the flag and tests its old value in one step, so a second call leaves here
  // until OnStop or OnDisable clears it.
  if (std::exchange(_isPlaying, true)) return;
  _animator->Rebind();
  _animator->SetTrigger(AnimationId(TriggerParameter));
}

void PopupAnimationEvents::VisitAnimation(AnimationEvents& events) {
  events("Shown", [this] { OnShowEnd.Raise(); }, {kIsShowing, true});
  events("Hidden", [this] { OnHideEnd.Raise(); }, {kIsShowing, false});
}

void PopupAnimationEvents::Show() { _animator->SetBool(kIsShowing, true); }
void PopupAnimationEvents::Hide() { _animator->SetBool(kIsShowing, false); }

// The animators below have no state yet when this component wakes.
void AsyncAnimator::OnFirstFrame() {
  for (const auto& animator : GetComponentsInChildren<Animator>())
    _loops.push_back({animator, animator->State(), Random::Between(0.0f, 1.0f)});
  PlayAll();
}

void AsyncAnimator::PlayAll() const {
  for (const auto& [animator, state, normalizedTime] : _loops) {
    // Skips animators destroyed since the first frame. Before that frame the list is empty, so an
    // early OnEnable plays nothing.
    if (!animator) continue;
    animator->Play(state, normalizedTime);
    animator->SetSpeed(1);
  }
}

void EquipmentAnimationController::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_stopDelay", _stopDelay);
}

void EquipmentAnimationController::VisitAnimation(AnimationEvents& events) {
  if (_animator->GetBool(kSuccess))
    events("OnSuccess", [this] { OnResultShownEvent.Raise(true); }, kStart);
  else
    events("OnFail", [this] { OnResultShownEvent.Raise(false); }, kStart);
  events("OnStop", [this] { OnStop().Forget(); }, kStart);
}

void EquipmentAnimationController::ShowResult(bool value) {
  _isPlaying = true;
  _animator->SetEnabled(true);
  _animator->Rebind();
  _animator->SetBool(kSuccess, value);
  _animator->Play(kStart);
}

void EquipmentAnimationController::Stop() {
  _animator->Rebind();
  _animator->Play("default");
}

Task<> EquipmentAnimationController::OnStop() {
  co_await DelaySeconds(_stopDelay, DestroyToken());
  // Cleared before the event is raised, so listeners that ask IsPlaying() already get false.
  _isPlaying = false;
  OnAnimationEnd.Raise();
}

}  // namespace game
