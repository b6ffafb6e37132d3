/*
 * Derives the client's UTC time from the device's clock plus three corrections: how far the clock
 * was set since the last alignment, the server's offset, and the time added by hand. A controller
 * measures the boot time again at intervals and whenever the application is paused or focused,
 * while a server response aligns everything afresh. One mutex guards the state that these paths
 * share.
 */
#include "framework/services/corrected_time.h"

#include <algorithm>
#include <utility>

#include "platform/core/container.h"
#include "platform/core/main_thread.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// A smaller difference may come from the network alone.
constexpr auto kOffsetNetworkLagThreshold = 180ms;
// An offset this close to the correction already in force is dropped, which spares the listeners
// an event.
constexpr auto kOffsetChangeThreshold = 60ms;
constexpr auto kBootTimeUpdateFrequency = 250ms;

// At 12:00 with an hour of uptime this is 11:00, and it stays so as both advance. Setting the
// clock to 13:00 makes it 12:00.
DateTime BootTime(std::int64_t uptime) { return FromEpochMilli(ToEpochMilli(DeviceClock::UtcNow()) - uptime); }

}  // namespace

TimeService::TimeService(std::shared_ptr<IDeviceInfo> deviceInfo)
    : _deviceInfo(std::move(deviceInfo)),
      _cachedBootTime(BootTime(_deviceInfo->GetSystemUptime())),
      _actualBootTime(_cachedBootTime) {}

DateTime TimeService::GetCurrentUtcTime() {
  const std::lock_guard lock(_mutex);
  // A clock set forward by an hour moves the actual boot time by an hour too, so the difference of
  // -1h cancels the jump once it has been measured.
  return DeviceClock::UtcNow() + (_cachedBootTime - _actualBootTime) + _serverTimeOffset + _forwardTimeOffset;
}

DateTime TimeService::GetLocalTime() {
  // The device's own time, without the corrections that GetCurrentTimeInLocalTimezone includes.
  const auto utc = DeviceClock::UtcNow();
  return utc + DeviceClock::LocalOffset(utc);
}

void TimeService::UpdateActualBootTime(std::int64_t uptime) {
  const std::lock_guard lock(_mutex);
  _actualBootTime = BootTime(uptime);
}

void TimeService::SynchronizeWithServerResponseTime(std::int64_t serverUtcTime) {
  if (serverUtcTime < 1) return;
  {
    const std::lock_guard lock(_mutex);
    const auto difference =
        std::chrono::round<std::chrono::milliseconds>(FromEpochMilli(serverUtcTime) - DeviceClock::UtcNow());
    const auto offset = std::chrono::abs(difference) < kOffsetNetworkLagThreshold ? 0ms : difference;
    // The offset covers every change of the clock so far, also one that wasn't measured yet.
    _actualBootTime = BootTime(_deviceInfo->GetSystemUptime());
    // The correction in force, relative to the clock as it stands now. With an offset of 10 s and
    // a clock since set forward by an hour it is -3590 s, just what a fresh comparison yields.
    const auto correction = _serverTimeOffset + (_cachedBootTime - _actualBootTime);
    // The first response passes even with an offset of 0, since it has to mark the time as
    // synchronized.
    if (_serverTimeOffsetWasSet && std::chrono::abs(offset - correction) <= kOffsetChangeThreshold) return;
    _serverTimeOffset = offset;
    _serverTimeOffsetWasSet = true;
    // The new offset already contains the clock's changes; without this alignment they would count
    // twice.
    _cachedBootTime = _actualBootTime;
  }
  // Raised after the lock is released, because a handler may ask for the time and the mutex isn't
  // recursive.
  SendToMainThread([this] { TimeSynchronizedWithServer.Raise(); });
}

bool TimeService::IsTimeSynchronizedWithServer() const {
  const std::lock_guard lock(_mutex);
  return _serverTimeOffsetWasSet;
}

double TimeService::GetThreadSafeSinceStartSec() const {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - _start).count();
}

DateTime TimeService::GetCurrentTimeInLocalTimezone() {
  return GetCurrentUtcTime() + DeviceClock::LocalOffset(DeviceClock::UtcNow());
}

void TimeService::AddForwardTime(TimeSpan time) {
  const std::lock_guard lock(_mutex);
  // With 60 s in force, adding -90 s gives 0 and not -30 s.
  _forwardTimeOffset = std::max(_forwardTimeOffset + time, TimeSpan::zero());
}

void TimeService::ResetForwardTime() {
  const std::lock_guard lock(_mutex);
  _forwardTimeOffset = {};
}

UpdateBootTimeController::UpdateBootTimeController(
    std::shared_ptr<IApplicationLifecycleNotifier> applicationLifecycleNotifier,
    std::shared_ptr<IDeviceInfo> deviceInfo, std::shared_ptr<ITimeService> timeService)
    : _applicationLifecycleNotifier(std::move(applicationLifecycleNotifier)),
      _deviceInfo(std::move(deviceInfo)),
      _timeService(std::move(timeService)) {
  UpdateDeviceBootTime();
}

Task<> UpdateBootTimeController::OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr, CancellationToken) {
  _applicationLifecycleNotifier->ApplicationPauses().Subscribe(this, &UpdateBootTimeController::OnApplicationChange);
  _applicationLifecycleNotifier->ApplicationFocuses().Subscribe(this, &UpdateBootTimeController::OnApplicationChange);
  return CompletedTask();
}

Task<EmptyPayloadType> UpdateBootTimeController::Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) {
  while (!token.IsCancelled()) {
    UpdateDeviceBootTime();
    co_await Delay(kBootTimeUpdateFrequency);
  }
  co_return {};
}

Task<> UpdateBootTimeController::OnStop(CancellationToken) {
  _applicationLifecycleNotifier->ApplicationPauses().Unsubscribe(this, &UpdateBootTimeController::OnApplicationChange);
  _applicationLifecycleNotifier->ApplicationFocuses().Unsubscribe(this, &UpdateBootTimeController::OnApplicationChange);
  return CompletedTask();
}

void RegisterTimeService(ContainerBuilder& builder) {
  builder.Register<TimeService>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<UpdateBootTimeController>(Lifetime::Transient).AsSelf().AsImplementedInterfaces();
}

}  // namespace game
