// Invites the player to turn notifications on, at the moments that the configuration names, before the device asks.
#pragma once

#include "features/reminders/notification_enable_request_view.h"
#include "services/notifications/notification_scheduler.h"
#include "ui/routes/notification_request_state.h"
#include "ui/states/overlay_state.h"

namespace game {
class IAnalyticTechStream;
}

namespace game::reminders {

// One showing runs from CanShow, which picks the entry, through Prepare and OnShown to an answer
// and OnLeaving. The members carry what these steps hand on to each other: _entry from the first
// to the second, _wasShown from the third to the last.
class NotificationEnableRequestState final
    : public OverlayState<ILocalNotificationEnableRequestView, INotificationEnableRequestState,
                          IOnDemandController<InstructionPtr>> {
 public:
  NotificationEnableRequestState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IFeatureFlags> featureFlags,
                                 std::shared_ptr<INotificationController> controller,
                                 std::shared_ptr<ILocalNotificationsRepository> repository,
                                 std::shared_ptr<IAnalyticTechStream> techStream)
      : OverlayState(std::move(resolver)),
        _featureFlags(std::move(featureFlags)),
        _controller(std::move(controller)),
        _repository(std::move(repository)),
        _techStream(std::move(techStream)) {}

  bool ShouldControllerRun() override;
  // The same result that Accept and Decline end with, so the way back doesn't depend on how the
  // window closes.
  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }

 private:
  bool CanShow(const NotificationEnableRequestTrigger& trigger) override;
  bool HearsRequests(const NotificationEnableRequestTrigger& trigger) override;
  Task<> Prepare(NotificationEnableRequestTrigger trigger) override;
  // Separates a window that the player saw from one that never appeared; only the former counts as
  // an attempt.
  void OnShown() override { _wasShown = true; }
  void OnLeaving() override;
  // Closing counts as a refusal for now, so the player can be invited again after the pause.
  void OnCloseClick() override { Decline(false); }

  Task<> Accept(NotificationEnableRequestTrigger trigger);
  void Decline(bool forGood);

  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<INotificationController> _controller;
  const std::shared_ptr<ILocalNotificationsRepository> _repository;
  const std::shared_ptr<IAnalyticTechStream> _techStream;
  // Null until CanShow finds an entry. Shared ownership keeps the entry alive here even if the
  // config lets go of it.
  std::shared_ptr<protomodel::notifications::NotificationEnableRequestConfig> _entry;  // which has the texts
  bool _wasShown = false;
};

// The state, its window, and its place among the lobby's popups.
void RegisterReminders(ContainerBuilder& builder);

}  // namespace game::reminders
