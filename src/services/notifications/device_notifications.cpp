/*
 * Keeps notifications in a list and looks through it in each frame for those whose time has come.
 */
#include "services/notifications/device_notifications.h"

#include "framework/services/application_lifecycle_notifier.h"
#include "platform/device/application.h"
#include "platform/notices/desktop_notice.h"
#include "platform/tasks/frame_loop.h"

namespace game {

DesktopNotifications::DesktopNotifications(std::shared_ptr<IApplicationLifecycleNotifier> lifecycle)
    : _lifecycle(std::move(lifecycle)), _frames(FrameLoop::AddListener(FramePhase::Update, [this] { ShowDue(); })) {}

void DesktopNotifications::Post(DeviceNotification notification) {
  // Removing the old one first keeps at most one pending notification per id.
  Cancel(notification.id);
  _pending.push_back(std::move(notification));
}

void DesktopNotifications::Cancel(int id) {
  std::erase_if(_pending, [id](const DeviceNotification& notification) { return notification.id == id; });
}

void DesktopNotifications::ShowDue() {
  if (_pending.empty()) return;
  // The time is read once, so all are measured against the same moment. A due notification leaves
  // the list even if the focus keeps it from being shown.
  std::erase_if(_pending, [this, now = DeviceClock::UtcNow()](const DeviceNotification& notification) {
    const bool isDue = notification.fireTime <= now;
    if (isDue && !_lifecycle->HasFocus())
      ShowDesktopNotice(Application::ProductName(), notification.title, notification.text);
    return isDue;
  });
}

}  // namespace game
