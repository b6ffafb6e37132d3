// The time that the whole client goes by.
#pragma once

#include <chrono>
#include <memory>
#include <mutex>

#include "framework/controllers_tree/controller.h"
#include "framework/services/application_lifecycle_notifier.h"
#include "framework/services/device_info.h"
#include "framework/time/time_service.h"
#include "platform/core/event.h"

namespace game {

// Corrects the device's clock by what the backend's said at login, and by how far it was set since: the moment at which
// the device started, now minus its uptime, moves exactly when the clock is set. From any thread.
class TimeService final : public Implements<ITimeService> {
 public:
  explicit TimeService(std::shared_ptr<IDeviceInfo> deviceInfo);

  DateTime GetCurrentUtcTime() override;
  DateTime GetLocalTime() override;
  void UpdateActualBootTime(std::int64_t uptime) override;
  // Called on another thread, it returns once the handlers have run on the main thread.
  void SynchronizeWithServerResponseTime(std::int64_t serverUtcTime) override;

  Event<> TimeSynchronizedWithServer;
  bool IsTimeSynchronizedWithServer() const;

  double GetThreadSafeSinceStartSec() const;
  DateTime GetCurrentTimeInLocalTimezone();

  // Moves the time into the future, never into the past.
  void AddForwardTime(TimeSpan time);
  void ResetForwardTime();

 private:
  std::shared_ptr<IDeviceInfo> _deviceInfo;
  const std::chrono::steady_clock::time_point _start = std::chrono::steady_clock::now();

  mutable std::mutex _mutex;
  DateTime _cachedBootTime;  // when the clocks were last aligned
  DateTime _actualBootTime;
  TimeSpan _serverTimeOffset{};
  TimeSpan _forwardTimeOffset{};
  bool _serverTimeOffsetWasSet = false;
};

// Keeps the time service informed of the uptime while the client runs.
class UpdateBootTimeController final : public Implements<ISimpleController> {
 public:
  UpdateBootTimeController(std::shared_ptr<IApplicationLifecycleNotifier> applicationLifecycleNotifier,
                           std::shared_ptr<IDeviceInfo> deviceInfo, std::shared_ptr<ITimeService> timeService);

  Task<> OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr, CancellationToken) override;
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override;
  Task<> OnStop(CancellationToken) override;

 private:
  void UpdateDeviceBootTime() { _timeService->UpdateActualBootTime(_deviceInfo->GetSystemUptime()); }
  void OnApplicationChange(bool) { UpdateDeviceBootTime(); }

  std::shared_ptr<IApplicationLifecycleNotifier> _applicationLifecycleNotifier;
  std::shared_ptr<IDeviceInfo> _deviceInfo;
  std::shared_ptr<ITimeService> _timeService;
};

void RegisterTimeService(ContainerBuilder& builder);

}  // namespace game
