// The window that invites the player to turn notifications on. It skips itself when it has no reason to ask.
#pragma once

#include "framework/state_machine/state_machine.h"
#include "protomodel/notifications/notifications.proto.h"

namespace game {

class IStateRunner;

using protomodel::notifications::NotificationEnableRequestTrigger;

class INotificationEnableRequestState : public Implements<IStateController<NotificationEnableRequestTrigger>> {};

// For code that isn't a state itself.
Task<> RunNotificationEnableRequestState(IStateRunner& runner, std::shared_ptr<Resolver> resolver,
                                         NotificationEnableRequestTrigger trigger);

}  // namespace game
