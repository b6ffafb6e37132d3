// Turns what happens in the battle into notifications for the local player.
#pragma once

#include <memory>
#include <vector>

#include "platform/lockstep/math/fp.h"
#include "platform/scene/component.h"

namespace game::plates {
class UniversalVictoryConditionWidget;
}

namespace game::notifications {

class UIGameplayNotificationsController;

class NotificationAdapter final : public Component {
 public:
  NotificationAdapter();
  ~NotificationAdapter() override;

  // Each game begins with a clean slate: no lockdowns, no points announced.
  void Init(Ref<UIGameplayNotificationsController> controller);
  void Close();

  void Visit(Fields& fields) override;

 protected:
  void OnDestroy() override { Close(); }

 private:
  class Listener;

  // The least seconds between two notifications about one squad or building.
  lockstep::FP _attackNotificationLockdown = 10;
  lockstep::FP _detectionNotificationLockdown = 10;
  std::vector<int> _victoryPointsNotificationValues;  // beside those that have a kind of their own
  Ref<plates::UniversalVictoryConditionWidget> _victoryPointsWidget;

  std::unique_ptr<Listener> _listener;
};

}  // namespace game::notifications
