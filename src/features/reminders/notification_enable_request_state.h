// Invites the player to turn notifications on, at the moments that the configuration names, before the device asks.
#pragma once

#include "features/reminders/notification_enable_request_view.h"
#include "framework/assets/view_loader.h"
#include "services/notifications/notification_scheduler.h"
#include "ui/routes/notification_request_state.h"

namespace game {
class IAnalyticTechStream;
class IUIContainer;
}  // namespace game

namespace game::reminders {

class NotificationEnableRequestState final
    : public Implements<INotificationEnableRequestState, IOnDemandController<InstructionPtr>> {
 public:
  NotificationEnableRequestState(std::shared_ptr<IFeatureFlags> featureFlags,
                                 std::shared_ptr<INotificationController> controller,
                                 std::shared_ptr<ILocalNotificationsRepository> repository,
                                 std::shared_ptr<IAnalyticTechStream> techStream,
                                 std::shared_ptr<IViewLoader<ILocalNotificationEnableRequestView>> viewLoader,
                                 std::shared_ptr<IUIContainer> uiContainer)
      : _featureFlags(std::move(featureFlags)),
        _controller(std::move(controller)),
        _repository(std::move(repository)),
        _techStream(std::move(techStream)),
        _viewLoader(std::move(viewLoader)),
        _uiContainer(std::move(uiContainer)) {}

  bool ShouldControllerRun() override;
  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }

  Task<> OnStart(NotificationEnableRequestTrigger trigger, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
  Task<> OnStop(CancellationToken token) override;

 private:
  Task<> Accept();
  void Decline(bool forGood);

  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<INotificationController> _controller;
  const std::shared_ptr<ILocalNotificationsRepository> _repository;
  const std::shared_ptr<IAnalyticTechStream> _techStream;
  const std::shared_ptr<IViewLoader<ILocalNotificationEnableRequestView>> _viewLoader;
  const std::shared_ptr<IUIContainer> _uiContainer;
  NotificationEnableRequestTrigger _trigger{};
  Ref<ILocalNotificationEnableRequestView> _view;  // null when no entry fits the trigger
  std::vector<Subscription> _answers;
  TaskCompletionSource<InstructionPtr> _result;
};

// The state, its window, and its place among the lobby's popups.
void RegisterReminders(ContainerBuilder& builder);

}  // namespace game::reminders
