// The banners that announce team signals in battles of two against two.
#pragma once

#include <memory>

#include "battle/contracts/team_signals.h"
#include "battle/notifications/notification.h"
#include "framework/pools/local_pool.h"
#include "platform/core/date_time.h"
#include "platform/tasks/task.h"

namespace game {
class Image;
class Label;
class Sprite;
}  // namespace game

namespace game::lockstep {
class Session;
}

namespace game::simulation {
struct EventOnGameStateChanged;
}

namespace game::notifications {

// Tells of the team's signals from when their service is there until the battle is decided.
class TeamSignalListener : public Component {
 protected:
  virtual void ShowSignal(const battle::SignalEventData& signal) = 0;

  void OnWake() override;
  void OnFrame() override;
  void OnDestroy() override { _onSignal.End(); }

 private:
  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);

  std::weak_ptr<battle::ITeamSignalizationService> _service;
  Subscription _onSignal;
};

class NotificationView final : public Component {
 public:
  void SetText(std::string text, const Color& color) const;
  void SetIcon(Task<Ref<Sprite>> sprite, const Color& color);

  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  Ref<Label> _text;
};

class NotificationViewLocalPool final : public BaseLocalPool<NotificationView> {};

class NotificationViewFactory final : public Component {
 public:
  // The view goes back to its pool when its time is over. Null when there is no pool for the kind.
  Ref<NotificationView> TryGet(NotificationType notificationType, Ref<Transform> parent, TimeSpan showTime);

  void Visit(Fields& fields) override;

 private:
  Task<> ReturnAfter(TimeSpan showTime, Ref<NotificationViewLocalPool> pool, Ref<NotificationView> view);

  Ref<NotificationViewLocalPool> _teamSignalNotificationPool;
  Ref<NotificationViewLocalPool> _defaultNotificationPool;
};

class IGameplayNotificationVisualizer : public Implements<IBattleService> {
 public:
  virtual void ShowDefaultNotification(const Notification& notification) = 0;
};

class DefaultNotificationVisualizer final : public TeamSignalListener,
                                            public Implements<IGameplayNotificationVisualizer> {
 public:
  void ShowDefaultNotification(const Notification& notification) override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;
  void ShowSignal(const battle::SignalEventData& signal) override;

 private:
  Ref<NotificationViewFactory> _viewFactory;
  Ref<Transform> _container;
};

}  // namespace game::notifications
