// The HUD's corner for notifications. It runs the adapter for as long as there is a game.
#pragma once

#include <string>
#include <vector>

#include "battle/notifications/notification.h"
#include "platform/scene/component.h"
#include "platform/tasks/task.h"

namespace game::lockstep {
class Session;
}

namespace game::notifications {

class NotificationAdapter;
class UIGameplayNotificationsController;

class UIGameplayNotificationsWidget final : public Component {
 public:
  // For code that shows notifications or hints of its own, such as a tutorial.
  UIGameplayNotificationsController& Controller() const { return *_notificationsController; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnGameStarted(lockstep::Session& game);
  void OnGameDestroyed(lockstep::Session& game);

  Ref<UIGameplayNotificationsController> _notificationsController;
  Ref<NotificationAdapter> _notificationAdapter;
};

// For trying notifications out: each of its switches is acted on once, and then reset.
class UIGameplayNotificationsTest final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  Task<> Replay();

  Ref<UIGameplayNotificationsWidget> _notificationsWidget;
  std::vector<NotificationData> _notifications;
  bool _send = false, _missionHint = false, _mute = false;
  float _interval = 1, _muteTime = 5;
  std::string _term;

  bool _isHintShown = false;
};

}  // namespace game::notifications
