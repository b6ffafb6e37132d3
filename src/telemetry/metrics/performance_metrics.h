// Metrics of frame times, memory and downloads.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "framework/assets/asset_provider.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/runners/controller_runner_decorators.h"
#include "platform/core/subscription.h"

namespace game {

class IDeviceInfo;
class IFeatureFlags;

// Counts the frames of a span by how long they took. Each user has a tracker of its own.
class FpsAnalyticTracker final : public Object {
 public:
  FpsAnalyticTracker(std::shared_ptr<IAnalyticTechStream> techStream, std::shared_ptr<IFeatureFlags> featureFlags)
      : _techStream(std::move(techStream)), _featureFlags(std::move(featureFlags)) {}

  void Initialize(std::string spanContext);  // begins a span, and keeps the counts
  void FlushMetrics();                       // ends the span and sends its counts
  void Reset();

 private:
  void FillBuckets(std::int64_t milliseconds);

  const std::shared_ptr<IAnalyticTechStream> _techStream;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  std::array<int, 8> _buckets{};
  bool _atLeastOneFrameWasRecorded = false;
  std::string _spanContext;
  Subscription _frames;
};

// Makes a span of a controller's life from its start to its stop, or to its disposal if it is never stopped.
class FpsAnalyticsControllerRunner final : public ControllerRunnerDecorator {
 public:
  FpsAnalyticsControllerRunner(std::shared_ptr<FpsAnalyticTracker> tracker, RunnerPtr decorator)
      : ControllerRunnerDecorator(std::move(decorator)), _tracker(std::move(tracker)) {}

  Task<> Start(std::any payload, CancellationToken token) override;
  Task<> Stop(CancellationToken token) override;
  Task<> Dispose(CancellationToken token) override;

 private:
  void EndSpan();

  const std::shared_ptr<FpsAnalyticTracker> _tracker;
  bool _isRunning = false;
};

class LowMemoryTracker final : public Object {
 public:
  LowMemoryTracker(std::shared_ptr<IAnalyticTechStream> techStream, std::shared_ptr<IDeviceInfo> deviceInfo)
      : _techStream(std::move(techStream)), _deviceInfo(std::move(deviceInfo)) {}

  void Initialize();

 private:
  void OnLowMemory();

  const std::shared_ptr<IAnalyticTechStream> _techStream;
  const std::shared_ptr<IDeviceInfo> _deviceInfo;
};

class AssetProviderAnalytics final : public Implements<IAssetProviderAnalyticsCallbacks> {
 public:
  explicit AssetProviderAnalytics(std::shared_ptr<IAnalyticTechStream> techStream)
      : _techStream(std::move(techStream)) {}

  void OnRemoteAssetsPreloadStarted(std::int64_t totalSizeToDownload, const std::string& keysFormatted) override;
  void OnRemoteAssetsPreloadFailed(const std::exception_ptr& error, const std::string& keysFormatted) override;
  void OnRemoteAssetsPreloadFinished(std::int64_t totalSizeToDownload, const std::string& keysFormatted,
                                     TimeSpan duration) override;

 private:
  const std::shared_ptr<IAnalyticTechStream> _techStream;
};

}  // namespace game
