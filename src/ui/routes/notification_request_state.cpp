/*
 * Hands the runner an instruction for the notification request, kept out of the history so that
 * going back doesn't lead to it again.
 */
#include "ui/routes/notification_request_state.h"

#include "framework/state_machine/state_runner.h"

namespace game {

Task<> RunNotificationEnableRequestState(IStateRunner& runner, std::shared_ptr<Resolver> resolver,
                                         NotificationEnableRequestTrigger trigger) {
  return runner.RunControllerToDispose(
      GoTo<INotificationEnableRequestState>(std::move(resolver), trigger)->IgnoreInHistory());
}

}  // namespace game
