// The loading funnel, which measures how long each stage on the way into the game takes. The log prints it, and the
// developers get it as a metric.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <memory>
#include <string>

#include "framework/http/analytic_tech_stream.h"
#include "platform/core/cancellation.h"
#include "telemetry/metrics/loading_funnel_stage.h"

namespace game {

class ContainerBuilder;

// Where the client is on its way; it stays at the last stage.
class ILoadingStage : public virtual Object {
 public:
  LoadingFunnelStage CurrentLoadingStage = LoadingFunnelStage::Awake;
  bool IsStartupOver = false;  // The stage goes on changing afterwards, with every scene that is loaded.
};
class LoadingStage final : public Implements<ILoadingStage> {};

// In milliseconds, by stage.
using LoadingStageDurations =
    std::array<std::int64_t, static_cast<std::size_t>(LoadingFunnelStage::AfterLocalizationLoad) + 1>;

struct ClientLoadingTimeMetricEvent {
  std::int64_t TotalTimeInMilliSec = 0;
  LoadingStageDurations Durations{};  // those up to the remote assets are sent, and that of loading scenes
  std::string TargetScene;
  std::string Name = "clientAppLoadingTime";
  void Visit(Fields& fields);
};

struct ClientLoadingTimeOvertimeMetricEvent {
  float TimeInSec = 0;  // since the application has started
  std::string CurrentStage;
  std::string Name = "clientAppLoadingTimeOvertime";
  void Visit(Fields& fields);
};

// One stage runs at a time; the next one ends it.
class LoadingFunnelCollectingData final : public Object {
 public:
  explicit LoadingFunnelCollectingData(LoadingFunnelStage startStage) : _currentStage(startStage) {}

  void StartStage(LoadingFunnelStage stage);
  void SetLoadingStage(std::shared_ptr<ILoadingStage> holder) {
    _loadingStage = std::move(holder);
  }  // is kept up to date
  void ManuallyAddTime(LoadingFunnelStage stage, std::int64_t milliseconds);

  ClientLoadingTimeMetricEvent ToEvent(bool loadHangar) const;  // without the stage that still runs

 private:
  using Clock = std::chrono::steady_clock;

  const Clock::time_point _start = Clock::now();
  Clock::time_point _stageStart = _start;
  LoadingFunnelStage _currentStage;
  LoadingStageDurations _eachStageDuration{};
  std::shared_ptr<ILoadingStage> _loadingStage;
};

// Reports the stages of other features once start-up has given it the funnel.
class LoadingFunnelStageSetter final : public Implements<ILoadingFunnelStageSetter> {
 public:
  void Initialize(std::shared_ptr<LoadingFunnelCollectingData> funnel) { _funnelCollection = std::move(funnel); }
  void SetCurrentStage(LoadingFunnelStage stage) override {
    if (_funnelCollection) _funnelCollection->StartStage(stage);
  }
  void AddTime(LoadingFunnelStage stage, std::int64_t milliseconds) override {
    if (_funnelCollection) _funnelCollection->ManuallyAddTime(stage, milliseconds);
  }

 private:
  std::shared_ptr<LoadingFunnelCollectingData> _funnelCollection;
};

// Tells the developers every ten seconds where a client is that has been loading for fifteen, until it is there.
Task<> SendLoadingOvertime(std::shared_ptr<IAnalyticTechStream> techStream, std::shared_ptr<ILoadingStage> loadingStage,
                           CancellationToken loadingFinished);

void RegisterLoadingFunnel(ContainerBuilder& builder);

}  // namespace game
