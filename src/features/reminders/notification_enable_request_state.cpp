/*
 * Decides when to invite the player to turn notifications on, and carries out the answer.
 * FindAvailableEntry serves the checks here: it picks a configured entry by trigger, pause and
 * rating. At the lobby, the prioritization class turns its first question into a move to the
 * state. There CanShow keeps the chosen entry, Prepare fills the window from it, and Accept or
 * Decline ends the state. OnLeaving then stores the time from which the next pause is counted.
 */
#include "features/reminders/notification_enable_request_state.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/time/time_service.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/notifications/notification_controller.h"
#include "ui/routes/feature_control.h"
#include "ui/windows/register_screen.h"

namespace game::reminders {
namespace {

using Trigger = NotificationEnableRequestTrigger;
using Entry = protomodel::notifications::NotificationEnableRequestConfig;

// Filled by position with three values, so the order of the first three fields matters and Name
// keeps its default.
struct LocalNotificationEnableRequestEvent {
  bool WindowWasAccepted = false;
  bool DontRequestAnymore = false;
  bool NotificationEnabledAfterRequest = false;
  std::string Name = "localNotificationEnableRequest";

  void Visit(Fields& fields) {
    fields("windowWasAccepted", WindowWasAccepted);
    fields("dontRequestAnymore", DontRequestAnymore);
    fields("notificationEnabledAfterRequest", NotificationEnabledAfterRequest);
    fields("name", Name);
  }
};

// The first entry whose rating the player has and whose pause is over. Without a trigger, any trigger will do.
std::shared_ptr<Entry> FindAvailableEntry(std::optional<Trigger> trigger, const LocalNotificationsData& data,
                                          DateTime now) {
  const auto lastAttempt = data.UTCTimeOfLastAttemptToRequestNotification;
  for (const auto& entry : MetaServer::Config()->localNotificationsConfig.OrEmpty().notificationEnableRequest) {
    // A stored time of 0 means that no attempt was recorded, so nothing has to be waited for.
    // Otherwise the stored milliseconds are compared with a pause in hours: with a pause of 24, an
    // attempt 23 hours ago isn't due yet, and one exactly 24 hours ago is.
    const bool isDue =
        lastAttempt == 0 || now - FromEpochMilli(lastAttempt) >= std::chrono::hours(entry->delayBetweenNextAttempt);
    // Without a trigger the entry is compared with its own, which is always equal. The order in
    // the config decides when several entries fit.
    if (isDue && entry->trigger == trigger.value_or(entry->trigger) &&
        MetaServer::Profile()->RatingTotalCurrent() >= entry->minRatingForEnableTrigger)
      return entry.Hold();
  }
  return nullptr;
}

// Only the popup queue's first question of a run can open the window.
class NotificationEnableRequestFeaturePrioritization final : public Implements<IPrioritizingFeature> {
 public:
  NotificationEnableRequestFeaturePrioritization(std::shared_ptr<Resolver> resolver,
                                                 std::shared_ptr<IFeatureFlags> featureFlags,
                                                 std::shared_ptr<INotificationController> notifications,
                                                 std::shared_ptr<ILocalNotificationsRepository> repository,
                                                 std::shared_ptr<ITimeService> time)
      : _resolver(std::move(resolver)),
        _featureFlags(std::move(featureFlags)),
        _notifications(std::move(notifications)),
        _repository(std::move(repository)),
        _time(std::move(time)) {}

  std::string FeatureName() const override { return FeatureNames::dailyReward; }

  InstructionPtr TryGetStateMachineInstruction() override {
    // The flag is set even if nothing comes of this question, so a player who becomes eligible
    // later in the run isn't interrupted by this queue.
    if (std::exchange(_hasBeenAsked, true)) return nullptr;
    // The general invitation goes first; the one for denied notifications is tried only when this
    // check fails.
    if (_resolver->Resolve<NotificationEnableRequestState>()->ShouldControllerRun())
      return GoTo<INotificationEnableRequestState>(_resolver, Trigger::Login);
    return ShouldAskAfterDenial() ? GoTo<INotificationEnableRequestState>(_resolver, Trigger::OnLoginIfDenied)
                                  : nullptr;
  }

 private:
  // The entry must carry the OnLoginIfDenied trigger itself, unlike in ShouldControllerRun, where
  // an entry with any trigger is enough.
  bool ShouldAskAfterDenial() const {
    return _featureFlags->IsActive(FeatureNames::featureLocalNotificationEnabled) &&
           _notifications->IsNotificationDenied() &&
           FindAvailableEntry(Trigger::OnLoginIfDenied, _repository->Get(), _time->GetCurrentUtcTime());
  }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<INotificationController> _notifications;
  const std::shared_ptr<ILocalNotificationsRepository> _repository;
  const std::shared_ptr<ITimeService> _time;
  bool _hasBeenAsked = false;
};

}  // namespace

// The empty braces stand for no trigger. The search through the config comes last, after the flag,
// the player's refusal and the current status have been tested.
bool NotificationEnableRequestState::ShouldControllerRun() {
  const auto data = _repository->Get();
  return _featureFlags->IsActive(FeatureNames::featureLocalNotificationEnabled) && !data.UserChoseNoAttemptAnymore &&
         !_controller->IsNotificationEnabled() && FindAvailableEntry({}, data, DeviceClock::UtcNow());
}

// Not a mere question: it replaces _entry, which Prepare then reads. The entry is searched for
// anew because the trigger is known only now.
bool NotificationEnableRequestState::CanShow(const Trigger& trigger) {
  _entry = FindAvailableEntry(trigger, _repository->Get(), DeviceClock::UtcNow());
  return _entry != nullptr;
}

// At these moments it is the lobby's own popup, and no screen below would follow them.
bool NotificationEnableRequestState::HearsRequests(const Trigger& trigger) {
  return trigger == Trigger::Login || trigger == Trigger::OnLoginIfDenied ||
         trigger == Trigger::AfterDailyRewardsCollected;
}

// Dereferences _entry, so CanShow must have returned true before. The two refusals differ only in
// the flag they pass to Decline.
Task<> NotificationEnableRequestState::Prepare(Trigger trigger) {
  Window->SetText(Translate(_entry->titleLocalization), Translate(_entry->bodyLocalization),
                  Translate(_entry->acceptBtnLocalization), Translate(_entry->cancelBtnLocalization));
  Listen(Window->OnCancelClick, [this] { Decline(false); });
  Listen(Window->OnDontAskAnymoreClick, [this] { Decline(true); });
  Listen(Window->OnAcceptClick, [this, trigger] { Accept(trigger).Forget(); });
  return CompletedTask();
}

// Runs for acceptance and refusal alike, so either one starts the pause. A state that ends before
// its window was shown leaves the stored time as it was.
void NotificationEnableRequestState::OnLeaving() {
  if (!_wasShown) return;
  Update(*_repository,
         [](auto& data) { data.UTCTimeOfLastAttemptToRequestNotification = ToEpochMilli(DeviceClock::UtcNow()); });
}

// Ends the state first, so the window doesn't stay open while the status request is awaited.
Task<> NotificationEnableRequestState::Accept(Trigger trigger) {
  End(StateMachineInstruction::GoBack);
  if (trigger == Trigger::OnLoginIfDenied) co_return;
  co_await _controller->RequestChangeNotificationStatus(true);
  // Sent after the wait, so that the last value tells how the request turned out rather than how
  // things stood before it.
  _techStream->Send(LocalNotificationEnableRequestEvent{true, false, _controller->IsNotificationEnabled()});
}

// A refusal for good is stored and makes ShouldControllerRun return false from then on; a plain
// one only lasts for the entry's pause.
void NotificationEnableRequestState::Decline(bool forGood) {
  if (forGood) Update(*_repository, [](auto& data) { data.UserChoseNoAttemptAnymore = true; });
  _techStream->Send(LocalNotificationEnableRequestEvent{false, forGood, _controller->IsNotificationEnabled()});
  End(StateMachineInstruction::GoBack);
}

void RegisterReminders(ContainerBuilder& builder) {
  RegisterScreen<NotificationEnableRequestState, LocalNotificationEnableRequestView,
                 ILocalNotificationEnableRequestView>(builder);
  // Has to be a singleton, because the memory of having been asked lives in the instance; a second
  // one would ask again.
  builder.Register<NotificationEnableRequestFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::reminders
