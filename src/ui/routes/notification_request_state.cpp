#include "ui/routes/notification_request_state.h"

#include "framework/state_machine/legacy_controller_runner.h"

namespace game {

Task<> RunNotificationEnableRequestState(ILegacyControllerRunner& runner, std::shared_ptr<Resolver> resolver,
                                         NotificationEnableRequestTrigger trigger) {
  return runner.RunControllerToDispose(
      GoTo<INotificationEnableRequestState>(std::move(resolver), trigger)->IgnoreInHistory());
}

}  // namespace game
