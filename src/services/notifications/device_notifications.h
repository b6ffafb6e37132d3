// The ports of the device's service for local notifications.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/date_time.h"
#include "platform/core/object.h"
#include "platform/core/subscription.h"

namespace game {

class IApplicationLifecycleNotifier;

struct DeviceNotification {
  int id = 0;  // posting an id again replaces the notification
  std::string title;
  std::string text;
  DateTime fireTime;  // by the device's clock, in UTC
  std::string data;   // comes back when the notification opens the application
};

class IDeviceNotifications : public virtual Object {
 public:
  virtual void Post(DeviceNotification notification) = 0;
  virtual void Cancel(int id) = 0;
  virtual void CancelAll() = 0;
  virtual const std::vector<DeviceNotification>& Pending() const = 0;
  virtual std::optional<DeviceNotification> Opener() const = 0;  // the notification that has opened the application
};

enum class PermissionStatus : std::uint8_t {
  NotRequested,
  Allowed,
  Denied,
  DeniedDontAskAgain,
  RequestPending,
  NotificationsBlockedForApp,
};

class INotificationPermission : public virtual Object {
 public:
  virtual PermissionStatus Status() const = 0;
  virtual void Request() = 0;  // the status is RequestPending until the player has answered
};

// Keeps the timers in this process, so nothing comes after the game has ended and nothing opens it. A notification
// that falls due while the game has the focus isn't shown.
class DesktopNotifications final : public Implements<IDeviceNotifications, INotificationPermission, IDisposable> {
 public:
  explicit DesktopNotifications(std::shared_ptr<IApplicationLifecycleNotifier> lifecycle);

  void Post(DeviceNotification notification) override;
  void Cancel(int id) override;
  void CancelAll() override { _pending.clear(); }
  const std::vector<DeviceNotification>& Pending() const override { return _pending; }
  std::optional<DeviceNotification> Opener() const override { return std::nullopt; }

  PermissionStatus Status() const override { return PermissionStatus::Allowed; }
  void Request() override {}

  void Dispose() override { _frames.End(); }

 private:
  void ShowDue();

  const std::shared_ptr<IApplicationLifecycleNotifier> _lifecycle;
  std::vector<DeviceNotification> _pending;
  Subscription _frames;
};

}  // namespace game
