/*
 * Registers the settings asset and the component classes of the notifications under their types,
 * so that templates which use them can be loaded.
 */
#include "battle/notifications/default_notification_visualizer.h"
#include "battle/notifications/notification_adapter.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "battle/notifications/ui_gameplay_notifications_widget.h"
#include "battle/notifications/ui_minimap_notifications.h"
#include "platform/assets/asset_types.h"
#include "platform/scene/component_classes.h"

namespace game::notifications {

void RegisterNotificationClasses() {
  // Notifications::Instance loads this asset at its first call, so the registration has to come
  // earlier.
  AssetTypes::Register<Notifications>();
  // A new component of this folder has to join one of these lists before a template can use it.
  ComponentClasses::Register<UIGameplayNotificationsWidget, UIGameplayNotificationsTest, NotificationAdapter,
                             UIGameplayNotificationsController, UINotificationPlate, NotificationPlateLocalPool,
                             UINotificationFinalCountdown, UINotificationRecourcesDrop, UIMissionHint>();
  ComponentClasses::Register<UIMinimapNotifications, UIMinimapNotification, UIMinimapNotificationPool,
                             DefaultNotificationVisualizer, NotificationViewFactory, NotificationView,
                             NotificationViewLocalPool>();
}

}  // namespace game::notifications
