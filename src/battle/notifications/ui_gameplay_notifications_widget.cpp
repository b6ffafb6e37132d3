/*
 * Ties the notifications to the life of a lockstep session. On waking, the widget subscribes to
 * the session events; a start hands the controller to the adapter, and a destruction clears what
 * the controller shows and then closes the adapter. The test component drives the same controller
 * by hand through the widget, polling its switches on each frame.
 */
#include "battle/notifications/ui_gameplay_notifications_widget.h"

#include <utility>

#include "battle/notifications/notification_adapter.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "battle/views/view_helpers.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"

namespace game::notifications {

void UIGameplayNotificationsWidget::Visit(Fields& fields) {
  fields("_notificationsController", _notificationsController, ".");
  fields("_notificationAdapter", _notificationAdapter, ".");
}

void UIGameplayNotificationsWidget::OnWake() {
  lockstep::SessionRunner::Events()->started.Subscribe(this, &UIGameplayNotificationsWidget::OnGameStarted);
  lockstep::SessionRunner::Events()->destroyed.Subscribe(this, &UIGameplayNotificationsWidget::OnGameDestroyed);
  // A game that began before this component woke raises no further start event for it, so the
  // handler is called directly.
  if (auto* const game = views::RunningGame()) OnGameStarted(*game);
}

void UIGameplayNotificationsWidget::OnGameStarted(lockstep::Session& /*game*/) {
  _notificationAdapter->Init(_notificationsController);
}

void UIGameplayNotificationsWidget::OnGameDestroyed(lockstep::Session& /*game*/) {
  Controller().ClearSlots();
  // Hint, countdown and drop info are held apart from the notification slots, so each needs a call
  // of its own.
  Controller().HideMissionHintInstantly();
  Controller().HideFinalCountdown();
  Controller().HideResourcesDropInfo();
  _notificationAdapter->Close();
}

void UIGameplayNotificationsTest::Visit(Fields& fields) {
  fields("_notificationsWidget", _notificationsWidget, ".");
  fields("_notifications", _notifications);
  fields("send", _send);
  fields("interval", _interval);
  fields("missionHint", _missionHint);
  fields("term", _term);
  fields("mute", _mute);
  fields("muteTime", _muteTime);
}

void UIGameplayNotificationsTest::OnFrame() {
  auto& controller = _notificationsWidget->Controller();
  if (std::exchange(_send, false)) Replay().Forget();
  if (std::exchange(_mute, false)) controller.MuteNotifications(_muteTime);
  if (!std::exchange(_missionHint, false)) return;
  // One switch serves both ways: the first use shows the hint, the second hides it, the third
  // shows it again.
  _isHintShown = !_isHintShown;
  if (_isHintShown)
    controller.ShowMissionHint(_term, false);
  else
    controller.HideMissionHintInstantly();
}

Task<> UIGameplayNotificationsTest::Replay() {
  for (const auto& data : _notifications) {
    _notificationsWidget->Controller().ShowNotification({.data = data});
    // The wait follows each entry: with an interval of 1, three entries go out at about 0, 1 and 2
    // seconds. The token ends the replay along with the component.
    co_await DelaySeconds(_interval, DestroyToken());
  }
}

}  // namespace game::notifications
