#pragma once

#include "platform/tasks/task.h"

namespace game {

class AnalyticsProperties;
class ContainerBuilder;
class Resolver;

// Local notifications and push messages.
void RegisterNotifications(ContainerBuilder& builder);

// The steps of start-up, in their order.
void StartLocalNotifications(Resolver& services);
Task<> StartPushMessaging(Resolver& services);  // with the check of the service's dependencies
void ScheduleLoginNotifications(Resolver& services);

// Adds to the launch event what has opened the game.
void DescribeLaunch(Resolver& services, bool hasCrashedLastSession, AnalyticsProperties& properties);

}  // namespace game
