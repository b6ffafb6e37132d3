/*
 * Moves the plates through their "In" and "Out" animations and times how long they stay.
 * ToggleShown sets the triggers, and the event of "Out" leads to OnHidePlate, where a plate
 * deactivates itself, tells its slot or brings up the next hint. Shown and free are separate
 * flags: a notification plate is free as soon as it starts to leave, a mission hint only when it
 * has gone.
 */
#include "battle/notifications/notification_plates.h"

#include <algorithm>
#include <utility>

#include "platform/core/format.h"
#include "platform/localisation/reading_time.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/label.h"
#include "ui/widgets/button.h"

namespace game::notifications {
namespace {

constexpr AnimationId kIn = "In";
constexpr AnimationId kOut = "Out";

}  // namespace

void UINotificationBase::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_text", _text);
  fields("_button", _button, "");
}

void UINotificationBase::VisitAnimation(AnimationEvents& events) {
  events("OnShowPlate", [this] { OnShowPlate(); }, kIn);
  events("OnHidePlate", [this] { OnHidePlate(); }, kOut);
}

void UINotificationBase::OnWake() {
  if (_button) _button->Clicked.Subscribe(this, &UINotificationBase::OnClick);
}

void UINotificationBase::OnHidePlate() { GetGameObject()->SetActive(false); }

void UINotificationBase::SetText(std::string value) const { _text->SetText(std::move(value)); }

void UINotificationBase::ToggleShown(bool value) {
  // Asking for the present state does nothing, so callers may repeat themselves each frame.
  if (std::exchange(_isShown, value) == value) return;
  const auto token = _pendingIn.Begin(DestroyToken());
  if (value) {
    PlayInAnimation(token).Forget();
  } else {
    // A trigger stays set until a transition uses it, so a leftover "In" could bring the plate
    // back after "Out".
    _animator->ResetTrigger(kIn);
    _animator->SetTrigger(kOut);
  }
  if (_button && _button->TargetGraphic()) _button->TargetGraphic()->SetPointerTarget(value);
}

Task<> UINotificationBase::PlayInAnimation(CancellationToken token) {
  while (!GetGameObject()->IsActiveInHierarchy()) co_await NextFrame(token);
  _animator->ResetTrigger(kOut);
  _animator->SetTrigger(kIn);
  // Applies the trigger at once instead of at the animator's next update.
  _animator->Update(0);
}

// Plays nothing. It lets the next ToggleShown(true) start "In" even if the plate still counted as
// shown.
void UINotificationBase::Reset() {
  _isShown = false;
  _pendingIn.Cancel();
  _animator->ResetTrigger(kIn);
  _animator->ResetTrigger(kOut);
}

// Notifications

void UINotificationPlate::Visit(Fields& fields) {
  UINotificationBase::Visit(fields);
  fields("_mark", _mark, "");
}

void UINotificationPlate::Show(const Notification& notification) {
  _currentNotification = notification;
  _lifeTime = Notifications::Instance().DefaultLifeTime;
  _unread = SecondsToRead(notification.Text());
  SetText(notification.Text());
  if (const auto& color = notification.data.minimapColor; _mark) _mark->SetColor(color.a > 0 ? color : Color());
  Reset();
  ToggleFree(false);
  ToggleShown(true);
  notification.PlaySound();
}

// Never lengthens the stay. With 4 seconds left, 3 unread and a reduced time of 2, the plate keeps
// 3; with 1 left it keeps 1.
void UINotificationPlate::ReduceLifeTime() {
  _lifeTime = std::min(_lifeTime, std::max(Notifications::Instance().ReducedLifeTime, _unread));
}

void UINotificationPlate::OnFrame() {
  if (IsFree()) return;
  _unread -= GameTime::Delta();
  _lifeTime -= GameTime::Delta();
  if (_lifeTime > 0) return;
  ToggleShown(false);
  ToggleFree(true);
}

// Counters

void UINotificationFinalCountdown::ShowInstantly(int finalPoints) {
  _lifeTime = Notifications::Instance().DefaultLifeTime;
  GetGameObject()->SetActive(true);
  // Has to come before ChangePoints, which ignores a plate that isn't shown.
  ToggleShown(true);
  ChangePoints(finalPoints);
}

void UINotificationFinalCountdown::ChangePoints(int finalPoints) const {
  if (IsShown()) SetText(Format("{0}", finalPoints));
}

void UINotificationFinalCountdown::OnFrame() {
  _lifeTime -= GameTime::Delta();
  if (_lifeTime <= 0) ToggleShown(false);
}

void UINotificationRecourcesDrop::Show(int current, int max) {
  GetGameObject()->SetActive(true);
  ToggleShown(true);
  ToggleFree(false);
  _maxCount = max;
  SetCurrentCount(current);
}

void UINotificationRecourcesDrop::SetCurrentCount(int currentCount) {
  _currentCount = currentCount;
  SetText(Format("[{0}/{1}]", _currentCount, _maxCount));
}

void UINotificationRecourcesDrop::SetMaxCount(int maxCount) {
  _maxCount = maxCount;
  SetCurrentCount(_currentCount);
}

// Mission hints

void UIMissionHint::ShowText(std::string message) {
  // The new text waits until "Out" has ended. Another one that arrives meanwhile replaces it.
  if (!IsFree()) {
    _nextMessage = std::move(message);
    return ToggleShown(false);
  }
  _nextMessage.clear();
  GetGameObject()->SetActive(true);
  SetText(std::move(message));
  ToggleShown(true);
  ToggleFree(false);
}

void UIMissionHint::Hide() {
  _nextMessage.clear();
  ToggleShown(false);
}

void UIMissionHint::HideInstantly() {
  // Cleared first, because HidePlate would otherwise bring the waiting text up.
  _nextMessage.clear();
  Reset();
  HidePlate();
}

void UIMissionHint::OnHidePlate() {
  // Must precede ShowText, which would put the message back in the queue if the plate weren't
  // free.
  ToggleFree(true);
  UINotificationBase::OnHidePlate();
  if (!_nextMessage.empty()) ShowText(std::exchange(_nextMessage, {}));
}

}  // namespace game::notifications
