// Reminds the player of what becomes available while the game is in the background. Every loss of the focus posts a
// batch of local notifications, and the return of the focus cancels it.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "framework/storage/data_provider.h"
#include "platform/core/event.h"

namespace game {

class IApplicationLifecycleNotifier;
class IFeatureFlags;
class INotificationController;
class ITimeService;
struct GameNotification;

struct LocalNotificationMetaData {
  std::string ConfigId;
  int Id = 0;
  std::string BatchId;
  std::int64_t DeliveryTime = 0;  // steps of 100 ns since 1601

  void Visit(Fields& fields);
};

// Data that this installation remembers between runs.
struct LocalNotificationsData {
  std::vector<LocalNotificationMetaData> MetaData;             // those that are posted
  std::int64_t UTCTimeOfLastAttemptToRequestNotification = 0;  // Unix milliseconds; 0 for never
  bool UserChoseNoAttemptAnymore = false;

  void Visit(Fields& fields);
};

using ILocalNotificationsRepository = IRepository<LocalNotificationsData>;

class LocalNotificationDataRepository final : public Implements<ILocalNotificationsRepository> {
 public:
  Event<> OnUpdated;

  explicit LocalNotificationDataRepository(std::shared_ptr<IDataProvider> dataProvider)
      : _dataProvider(std::move(dataProvider)) {}

  LocalNotificationsData Get() override;
  void Update(LocalNotificationsData data) override;  // a failure to write is logged

 private:
  const std::shared_ptr<IDataProvider> _dataProvider;
  std::optional<LocalNotificationsData> _data;
};

class NotificationScheduler final : public Implements<IDisposable> {
 public:
  NotificationScheduler(std::shared_ptr<INotificationController> controller,
                        std::shared_ptr<ILocalNotificationsRepository> repository,
                        std::shared_ptr<IFeatureFlags> featureFlags, std::shared_ptr<ITimeService> timeService,
                        std::shared_ptr<IApplicationLifecycleNotifier> lifecycle)
      : _controller(std::move(controller)),
        _repository(std::move(repository)),
        _featureFlags(std::move(featureFlags)),
        _timeService(std::move(timeService)),
        _lifecycle(std::move(lifecycle)) {}

  void InitializeNotifications();
  void Dispose() override;

 private:
  void ScheduleNotifications();
  void CancelLocalNotifications();

  const std::shared_ptr<INotificationController> _controller;
  const std::shared_ptr<ILocalNotificationsRepository> _repository;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<ITimeService> _timeService;
  const std::shared_ptr<IApplicationLifecycleNotifier> _lifecycle;
  Subscription _focuses;
};

}  // namespace game
