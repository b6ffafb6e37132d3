/*
 * Posts the configuration's timed notifications straight to the device, outside the scheduler's
 * batches and records. The entry's id travels as the notification's data, by which cancelling
 * finds it later and a click is traced back to its entry.
 */
#include "services/notifications/notifications_tools.h"

#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "services/notifications/device_notifications.h"
#include "services/notifications/notification_controller.h"

namespace game {
namespace {

// Weak, so that these globals keep neither service alive. Once one is gone, the calls that need it
// do nothing.
std::weak_ptr<IDeviceNotifications> s_device;
std::weak_ptr<INotificationController> s_controller;
int s_nextId = 1 << 20;  // The scheduler's batches count from 0.

}  // namespace

void NotificationsTools::Initialize(const std::shared_ptr<IDeviceNotifications>& device,
                                    const std::shared_ptr<INotificationController>& controller) {
  s_device = device;
  s_controller = controller;
}

void NotificationsTools::CreateNotificationsForType(std::string_view type) {
  const auto device = s_device.lock();
  const auto controller = s_controller.lock();
  if (!device || !controller || !controller->IsNotificationEnabled()) return;
  // The pointer declared in the loop keeps the configuration alive while its entries are read.
  for (const auto config = MetaServer::Config(); const auto& entry : config->pushNotifications)
    if (entry->type == type)
      device->Post({s_nextId++, Translate(entry->title), Translate(entry->body),
                    DeviceClock::UtcNow() + std::chrono::minutes(entry->addedTime), entry->id});
}

// Works while notifications are switched off, too, since it doesn't ask the controller.
void NotificationsTools::CancelAllNotificationsForType(std::string_view type) {
  const auto device = s_device.lock();
  if (!device) return;
  // The pending list is copied because Cancel may change it during the loop.
  for (const auto config = MetaServer::Config(); const auto& entry : config->pushNotifications)
    for (const auto& pending : std::vector(device->Pending()))
      if (entry->type == type && entry->id == pending.data) device->Cancel(pending.id);
}

std::optional<std::string> NotificationsTools::GetClickedNotificationId() {
  const auto device = s_device.lock();
  const auto opener = device ? device->Opener() : std::nullopt;
  return opener ? std::optional(opener->data) : std::nullopt;
}

}  // namespace game
