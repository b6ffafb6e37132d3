/*
 * Registers the notification services as singletons and runs their start-up steps.
 * StartLocalNotifications has to come before ScheduleLoginNotifications, since it hands the device
 * notifications and the controller to the static NotificationsTools, through which the login
 * notifications are created. Push start-up is a separate task governed by two feature flags.
 * DescribeLaunch combines the controller's state with the attribution data to tell analytics how
 * the game was opened.
 */
#include "services/notifications/registration.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "net/settings/server_settings.h"
#include "platform/core/container.h"
#include "services/notifications/device_notifications.h"
#include "services/notifications/notification_controller.h"
#include "services/notifications/notification_scheduler.h"
#include "services/notifications/notifications_tools.h"
#include "services/notifications/push_messaging.h"
#include "telemetry/analytics/analytics_properties.h"
#include "telemetry/analytics/app_sdk.h"
#include "telemetry/attribution/attribution.h"
#include "telemetry/collector/collector.h"

namespace game {
namespace {

// Takes the resolver as a shared pointer by value, so the coroutine's frame keeps it alive across
// both awaits. The flags are independent: messaging can start with the SDK step off, but with both
// on the SDK's Initialize finishes first.
Task<> StartPush(std::shared_ptr<Resolver> services) {
  const auto flags = services->Resolve<IFeatureFlags>();
  if (flags->IsActive("feature_firebase_app_initialization_enabled"))
    co_await services->Resolve<AppSdkService>()->Initialize();
  if (flags->IsActive("feature_firebase_messaging"))
    co_await services->Resolve<PushMessagingService>()->Initialize();
  else
    LoggerOf<PushMessagingService>().Warning("Push messaging is disabled by FF");
}

}  // namespace

void RegisterNotifications(ContainerBuilder& builder) {
  builder.Register<DesktopNotifications>(Lifetime::Singleton).As<IDeviceNotifications>().As<INotificationPermission>();
  builder.Register<NotificationController>(Lifetime::Singleton).As<INotificationController>();
  builder.Register<LocalNotificationDataRepository>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<NotificationScheduler>(Lifetime::Singleton);
  builder.Register<StandInPushSdk>(Lifetime::Singleton).As<IPushSdk>();
  builder.Register<PushMessagingService>(Lifetime::Singleton);
}

Task<> StartPushMessaging(Resolver& services) { return StartPush(SharedOf(&services)); }

void StartLocalNotifications(Resolver& services) {
  const auto controller = services.Resolve<INotificationController>();
  // The controller is initialized before NotificationsTools gets hold of it.
  controller->Initialize();
  NotificationsTools::Initialize(services.Resolve<IDeviceNotifications>(), controller);
}

void ScheduleLoginNotifications(Resolver&) {
  NotificationsTools::CreateNotificationsForType(NotificationsTools::LoginNotificationType);
}

void DescribeLaunch(Resolver& services, bool hasCrashedLastSession, AnalyticsProperties& properties) {
  const auto controller = services.Resolve<INotificationController>();
  const auto attribution = services.Resolve<AttributionData>();
  const auto record = controller->GetLastNotificationMetaData();
  const auto title = controller->TitleOfOpenedNotification();
  // The first match wins. With no record, an empty title and a deep link, the result is
  // "DeepLink"; a record would hide both of the others.
  const auto type = [&] {
    if (record) return "LocalNotification";
    if (title && !title->empty()) return "PushNotification";
    if (attribution->DeepLink()) return "DeepLink";
    return attribution->IsOrganic ? "Organic" : "Undefined";
  };
  // A record without a configuration id falls back to the title for launchTypeId, while launchType
  // still says "LocalNotification".
  properties.Add("pushId", NotificationsTools::GetClickedNotificationId().value_or(""))
      .Add("launchTypeId", record && !record->NotificationConfigId.empty() ? record->NotificationConfigId : title)
      .Add("launchType", type())
      .Add("crashedLastSession", hasCrashedLastSession)
      .Add("pushAccepted", controller->IsNotificationEnabled());
}

}  // namespace game
