/*
 * Posts what FindDueNotifications reports when the game goes to the background, and withdraws it
 * when the player returns or the game starts again. The stored record joins the two halves:
 * posting adds an entry for each notification the controller confirms, and cancelling takes its
 * ids from there, not from the device. InitializeNotifications has to come first, since it clears
 * what an earlier run left and only then listens for focus changes.
 */
#include "services/notifications/notification_scheduler.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "framework/services/application_lifecycle_notifier.h"
#include "framework/time/time_service.h"
#include "meta/server/meta_server.h"
#include "platform/core/guid.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "protomodel/notifications/notifications.proto.h"
#include "services/notifications/notification_controller.h"
#include "services/notifications/notification_triggers.h"

namespace game {
namespace {

constexpr auto kDataKey = "local-notifications-data";

const LoggerOf<NotificationScheduler> s_log;

std::string NewBatchId() { return ToUpper(NewGuid()); }

// The stored time counts steps from 1601, so a delivery one second after that epoch would be
// stored as 10,000,000.
LocalNotificationMetaData RecordOf(const GameNotification& notification) {
  constexpr DateTime kFileTimeEpoch = std::chrono::sys_days(std::chrono::year(1601) / 1 / 1);
  const auto& [id, batchId, configId] = notification.MetaData;
  return {configId, id, batchId, (notification.DeliveryTime - kFileTimeEpoch).count()};
}

std::string TranslateIfAny(std::string_view term) { return term.empty() ? "" : Translate(term); }

}  // namespace

void LocalNotificationMetaData::Visit(Fields& fields) {
  fields("ConfigId", ConfigId);
  fields("Id", Id);
  fields("BatchId", BatchId);
  fields("DeliveryTime", DeliveryTime);
}

void LocalNotificationsData::Visit(Fields& fields) {
  fields("MetaData", MetaData);
  fields("UTCTimeOfLastAttemptToRequestNotification", UTCTimeOfLastAttemptToRequestNotification);
  fields("UserChoseNoAttemptAnymore", UserChoseNoAttemptAnymore);
}

// Reads the data provider once and then answers from memory. Callers get a copy, so a change
// counts only after Update.
LocalNotificationsData LocalNotificationDataRepository::Get() {
  if (!_data) _data = _dataProvider->Get<LocalNotificationsData>(kDataKey);
  return *_data;
}

void LocalNotificationDataRepository::Update(LocalNotificationsData data) {
  // Memory changes before the event and the write: a listener that calls Get sees the new data,
  // and this run goes on with it even after a failed write.
  _data = std::move(data);
  OnUpdated.Raise();
  try {
    _dataProvider->Set(kDataKey, *_data);
  } catch (...) {
    LoggerOf<LocalNotificationDataRepository>().Error(std::current_exception(),
                                                      "Exception on write Local Notification Data");
  }
}

void NotificationScheduler::InitializeNotifications() {
  if (!_featureFlags->IsActive(FeatureNames::featureLocalNotificationEnabled))
    return s_log.Information("Local notifications feature flag '{0}' is inactive. Skipping initialization.",
                             FeatureNames::featureLocalNotificationEnabled);
  // This has to precede any scheduling: a new batch numbers its notifications from 0 again, and
  // cancelling afterwards would withdraw that batch too.
  CancelLocalNotifications();
  _focuses = Application::Focuses().Subscribe(
      [this](bool hasFocus) { hasFocus ? CancelLocalNotifications() : ScheduleNotifications(); });
  if (!_lifecycle->HasFocus()) ScheduleNotifications();  // The player has turned away during the start.
  s_log.Information("NotificationScheduler initialized.");
}

void NotificationScheduler::Dispose() {
  if (!_featureFlags->IsActive(FeatureNames::featureLocalNotificationEnabled))
    return s_log.Information("Local notifications feature flag '{0}' is inactive. Skipping disposal.",
                             FeatureNames::featureLocalNotificationEnabled);
  // Posted notifications and their records stay, for the next start to cancel.
  _focuses.End();
  s_log.Information("NotificationScheduler disposed.");
}

// Each notification is recorded as soon as it is posted: the next start has to know those of a client that was killed.
void NotificationScheduler::ScheduleNotifications() {
  // Held until the end because the due notifications point into this configuration.
  const auto config = MetaServer::Config();
  const auto batchId = NewBatchId();
  // Recording hangs on the event because the controller posts nothing while notifications are off,
  // and what wasn't posted must not be recorded. The subscription lasts only for this call.
  const auto posts = _controller->OnNotificationSchedule.Subscribe([this](const GameNotification& posted) {
    auto data = _repository->Get();
    data.MetaData.push_back(RecordOf(posted));
    _repository->Update(std::move(data));
  });
  int index = 0;
  for (const auto& [due, delay] :
       FindDueNotifications(*MetaServer::Profile(), *config, _timeService->GetCurrentUtcTime())) {
    // The delay was measured by the time service but is added to the device's clock, which decides
    // the delivery. If that clock runs 10 minutes fast, a delay of 60 still means an hour from
    // now.
    _controller->ScheduleNotification({DeviceClock::UtcNow() + std::chrono::minutes(delay),
                                       TranslateIfAny(due->titleLocalization),
                                       TranslateIfAny(due->bodyLocalization),
                                       TranslateIfAny(due->subTitleLocalization),
                                       {index++, batchId, due->id}});
    s_log.Information("Scheduled notification: {0} in {1} minutes", due->id, delay);
  }
  s_log.Information("Finished scheduling notifications for batch {0}. Total scheduled: {1}", batchId, index);
}

void NotificationScheduler::CancelLocalNotifications() {
  constexpr int kUsualCountBeforeCleanup = 30;
  auto data = _repository->Get();
  std::vector<int> ids;
  std::vector<std::string> texts;
  // Emptying only the list keeps the other remembered fields for the Update below.
  for (const auto& posted : std::exchange(data.MetaData, {})) {
    ids.push_back(posted.Id);
    texts.push_back(std::to_string(posted.Id));
  }
  const auto summary =
      Format("CancelLocalNotifications called for {0} notifications. IDs: [{1}]", ids.size(), Join(texts, ","));
  s_log.Information("{0}", summary);
  if (ids.empty()) return s_log.Information("No notifications found in repository to cancel.");
  // The records are dropped after the cancelling, so an exception here leaves them for another
  // attempt.
  _controller->CancelLocalNotifications(ids);
  _repository->Update(std::move(data));

  // A setting below 1 means 30. Then 30 recorded notifications are cancelled by id alone, while 31
  // also lead to the cancelling of everything.
  const int most =
      MetaServer::Config()->common.OrEmpty().localNotificationsConfig.OrEmpty().notificationCountBeforeCleanup;
  if (std::ssize(ids) <= (most > 0 ? most : kUsualCountBeforeCleanup)) return;
  _controller->CancelAllLocalNotifications();
  s_log.Information("Bloated notif storage was cleaned. {0}", summary);
}

}  // namespace game
