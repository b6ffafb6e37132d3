/*
 * Reports frame times, low memory and downloads of remote assets as events on the technical
 * stream. The controller runner opens a span when its controller starts and closes it on stop or
 * disposal; in between the tracker sorts the length of each frame into buckets, which go out when
 * the span ends. The other two classes keep no counts: they turn each call straight into an event.
 */
#include "telemetry/metrics/performance_metrics.h"

#include <algorithm>
#include <utility>

#include "framework/feature_flags/feature_flags.h"
#include "framework/services/device_info.h"
#include "platform/device/application.h"
#include "platform/tasks/frame_loop.h"
#include "telemetry/metrics/metric_json.h"

namespace game {
namespace {

// Ends are exclusive and have to ascend for the binary search: the second bucket holds 10 to 17
// ms.
constexpr std::array kBucketEndsInMilliseconds = {10, 18, 25, 33, 40, 50, 100, 150};

struct FpsAnalyticsEvent {
  std::string Buckets;
  std::string ControllerPath;
  int TargetFrameRate = 0;
  std::string Name = "fpsDistribution";

  void Visit(Fields& fields) {
    fields("buckets", Buckets);
    fields("controllerPath", ControllerPath);
    fields("targetFrameRate", TargetFrameRate);
    fields("name", Name);
  }
};

struct LowMemoryAnalyticsEvent {
  std::int64_t DeviceMemorySize = 0;
  bool IsPowerSaveMode = false;
  std::string OsVersion;
  std::string DeviceManufacturer;
  std::string DeviceModelName;
  std::string Name = "lowMemory";

  void Visit(Fields& fields) {
    fields("deviceMemorySize", DeviceMemorySize);
    fields("isPowerSaveMode", IsPowerSaveMode);
    fields("osVersion", OsVersion);
    fields("deviceManufacturer", DeviceManufacturer);
    fields("deviceModelName", DeviceModelName);
    fields("name", Name);
  }
};

// The start, the failure and the end of a download differ in which of the optional fields they have.
struct RemoteAssetsDownloadingEvent {
  std::string Name;
  std::string AssetKey;
  std::optional<std::int64_t> SizeInBytes;
  std::optional<std::string> Reason;
  std::optional<double> Duration;

  void Visit(Fields& fields) {
    // ToMetricJson writes an empty optional as null; these checks leave the member out altogether.
    if (SizeInBytes) fields("sizeInBytes", SizeInBytes);
    if (Reason) fields("reason", Reason);
    fields("assetKey", AssetKey);
    if (Duration) fields("duration", Duration);
    fields("name", Name);
  }
};

}  // namespace

// The buckets keep their counts here, so a further span adds to them until Reset. The listener
// holds this, so the tracker must not go away while it is active.
void FpsAnalyticTracker::Initialize(std::string spanContext) {
  _spanContext = std::move(spanContext);
  _atLeastOneFrameWasRecorded = false;
  _frames = FrameLoop::AddListener(FramePhase::Update, [this] {
    // The cast drops fractions: a frame of 17.9 ms counts as 17 and stays below the end at 18.
    FillBuckets(std::chrono::duration_cast<std::chrono::milliseconds>(GameTime::FrameDuration()).count());
  });
}

void FpsAnalyticTracker::FlushMetrics() {
  // Comes before the checks, so counting stops even if nothing is sent.
  _frames.End();
  if (_atLeastOneFrameWasRecorded && _featureFlags->IsActive("feature_fpsMonitoring_enabled"))
    _techStream->Send(FpsAnalyticsEvent{ToMetricJson(_buckets), _spanContext, Application::TargetFrameRate()});
}

// Clears the counts but leaves the listener running, so a span under way goes on from zero.
void FpsAnalyticTracker::Reset() {
  _buckets = {};
  _atLeastOneFrameWasRecorded = false;
}

void FpsAnalyticTracker::FillBuckets(std::int64_t milliseconds) {
  _atLeastOneFrameWasRecorded = true;
  // Finds the first end above the time: 9 gives index 0 and 10 gives index 1. From 150 ms on there
  // is none and no bucket grows, but the frame still counts as recorded.
  const auto end = std::ranges::upper_bound(kBucketEndsInMilliseconds, milliseconds);
  if (end != kBucketEndsInMilliseconds.end()) ++_buckets[end - kBucketEndsInMilliseconds.begin()];
}

Task<> FpsAnalyticsControllerRunner::Start(std::any payload, CancellationToken token) {
  _isRunning = true;
  // Precedes the decorated start, so that the frames this takes belong to the span.
  _tracker->Initialize(PathInTree());
  return ControllerRunnerDecorator::Start(std::move(payload), std::move(token));
}

Task<> FpsAnalyticsControllerRunner::Stop(CancellationToken token) {
  // The span ends after the controller has stopped, so frames during the stop are counted too. If
  // the stop throws, the span stays open until Dispose closes it.
  co_await ControllerRunnerDecorator::Stop(std::move(token));
  EndSpan();
}

Task<> FpsAnalyticsControllerRunner::Dispose(CancellationToken token) {
  EndSpan();
  return ControllerRunnerDecorator::Dispose(std::move(token));
}

// A controller that runs again adds to what it has counted before.
void FpsAnalyticsControllerRunner::EndSpan() {
  // Clearing the flag while reading it makes Stop followed by Dispose flush once, and Dispose
  // without a start not at all.
  if (std::exchange(_isRunning, false)) _tracker->FlushMetrics();
}

void LowMemoryTracker::Initialize() { Application::LowMemory().Subscribe(this, &LowMemoryTracker::OnLowMemory); }

void LowMemoryTracker::OnLowMemory() {
  auto& device = *_deviceInfo;
  _techStream->Send(LowMemoryAnalyticsEvent{device.GetSystemMemory(), device.IsPowerSaveMode(), device.GetOsVersion(),
                                            device.GetManufacturer(), device.GetDeviceModelName()});
}

void AssetProviderAnalytics::OnRemoteAssetsPreloadStarted(std::int64_t totalSizeToDownload,
                                                          const std::string& keysFormatted) {
  _techStream->Send(RemoteAssetsDownloadingEvent{"remoteAssetsDownloadingStarted", keysFormatted, totalSizeToDownload});
}

void AssetProviderAnalytics::OnRemoteAssetsPreloadFailed(const std::exception_ptr& error,
                                                         const std::string& keysFormatted) {
  // The fields are filled by position: the empty braces skip the size, so that the text lands in
  // Reason.
  _techStream->Send(RemoteAssetsDownloadingEvent{"remoteAssetsDownloadingFailed", keysFormatted, {}, Describe(error)});
}

void AssetProviderAnalytics::OnRemoteAssetsPreloadFinished(std::int64_t totalSizeToDownload,
                                                           const std::string& keysFormatted, TimeSpan duration) {
  // Seconds with a fraction, so 1500 ms are sent as 1.5.
  const auto seconds = std::chrono::duration<double>(duration).count();
  _techStream->Send(
      RemoteAssetsDownloadingEvent{"remoteAssetsDownloadingFinished", keysFormatted, totalSizeToDownload, {}, seconds});
}

}  // namespace game
