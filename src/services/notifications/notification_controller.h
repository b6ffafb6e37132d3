// Local notifications. They are on when the profile's setting and the device's permission both allow them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/core/date_time.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"

namespace game {

class Fields;
class IDeviceNotifications;
class INotificationPermission;

struct NotificationMetaData {
  int NotificationId = 0;
  std::string NotificationBatchId;
  std::string NotificationConfigId;

  void Visit(Fields& fields);
};

struct GameNotification {
  DateTime DeliveryTime;  // by the device's clock, in UTC
  std::string Title;
  std::string Body;
  std::string SubTitle;
  NotificationMetaData MetaData;
};

class INotificationController : public virtual Object {
 public:
  Event<const GameNotification&> OnNotificationSchedule;  // raised when one has been posted

  virtual void Initialize() = 0;
  virtual void ScheduleNotification(const GameNotification& notification) = 0;  // does nothing while they are off
  virtual void CancelLocalNotifications(const std::vector<int>& ids) = 0;
  virtual void CancelAllLocalNotifications() = 0;

  virtual bool IsNotificationEnabled() const = 0;
  virtual bool IsNotificationDenied() const = 0;  // the device won't ask the player again
  // Switching them on asks for the device's permission, and a refusal changes nothing.
  virtual Task<> RequestChangeNotificationStatus(bool enabled, CancellationToken token = {}) = 0;

  // Both tell of the notification that has opened the application.
  virtual std::optional<NotificationMetaData> GetLastNotificationMetaData() const = 0;
  virtual std::optional<std::string> TitleOfOpenedNotification() const = 0;
};

class NotificationController final : public Implements<INotificationController, IDisposable> {
 public:
  NotificationController(std::shared_ptr<IDeviceNotifications> device,
                         std::shared_ptr<INotificationPermission> permission)
      : _device(std::move(device)), _permission(std::move(permission)) {}

  void Initialize() override;
  void ScheduleNotification(const GameNotification& notification) override;
  void CancelLocalNotifications(const std::vector<int>& ids) override;
  void CancelAllLocalNotifications() override;
  bool IsNotificationEnabled() const override;
  bool IsNotificationDenied() const override;
  Task<> RequestChangeNotificationStatus(bool enabled, CancellationToken token) override;
  std::optional<NotificationMetaData> GetLastNotificationMetaData() const override;
  std::optional<std::string> TitleOfOpenedNotification() const override;
  void Dispose() override { _focuses.End(); }

 private:
  bool HasPermission() const;
  void UpdatePermissionStatus();

  const std::shared_ptr<IDeviceNotifications> _device;
  const std::shared_ptr<INotificationPermission> _permission;
  Subscription _focuses;
};

}  // namespace game
