/*
 * Times the stages of loading by closing one whenever the next begins, and turns the result into a
 * metric. StartStage also tells the shared loading stage where the client is, and
 * SendLoadingOvertime reads it there while loading drags on.
 */
#include "telemetry/metrics/loading_funnel.h"

#include <algorithm>
#include <vector>

#include "framework/logging/log_manager.h"
#include "platform/core/container.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using enum LoadingFunnelStage;

const LoggerOf<LoadingFunnelCollectingData> s_log;

std::int64_t Milliseconds(std::chrono::nanoseconds duration) {
  return std::chrono::duration_cast<std::chrono::milliseconds>(duration).count();
}

struct SentStage {
  std::size_t stage;
  std::string name;
};

// Built at first use and kept to the program's end, so the names given to the fields stay valid.
const std::vector<SentStage>& SentStages() {
  static const auto stages = [] {
    std::vector<SentStage> all;
    const auto add = [&all](LoadingFunnelStage stage) {
      auto name = ToString(stage);
      // Capitals that stand together are one word: "uiServiceInit".
      for (std::size_t i = 0; i < name.size() && std::isupper(name[i]); ++i)
        if (i == 0 || i + 1 == name.size() || std::isupper(name[i + 1]))
          name[i] = static_cast<char>(std::tolower(name[i]));
      all.push_back({static_cast<std::size_t>(stage), std::move(name)});
    };
    // The range follows the numeric order of the enum, so a stage inserted before its end becomes
    // a field of the metric too.
    for (int i = 0; i <= static_cast<int>(StartLoadAllRemoteAssets); ++i)
      if (const auto stage = static_cast<LoadingFunnelStage>(i); stage != PCSocialAuthentication) add(stage);
    add(LoadScene);
    return all;
  }();
  return stages;
}

}  // namespace

void ClientLoadingTimeMetricEvent::Visit(Fields& fields) {
  fields("totalTimeInMilliSec", TotalTimeInMilliSec);
  for (const auto& [stage, name] : SentStages()) fields(name.c_str(), Durations[stage]);
  fields("targetScene", TargetScene);
  fields("name", Name);
}

void ClientLoadingTimeOvertimeMetricEvent::Visit(Fields& fields) {
  fields("timeInSec", TimeInSec);
  fields("currentStage", CurrentStage);
  fields("name", Name);
}

void LoadingFunnelCollectingData::StartStage(LoadingFunnelStage stage) {
  // One reading of the clock ends the old stage and begins the new one, so no time falls between
  // them. A stage that runs twice keeps only its last duration.
  const auto now = Clock::now();
  const auto duration = Milliseconds(now - _stageStart);
  _eachStageDuration[static_cast<std::size_t>(_currentStage)] = duration;
  s_log.Information("{0} took {1} ms", _currentStage, duration);
  _stageStart = now;
  _currentStage = stage;
  if (_loadingStage) _loadingStage->CurrentLoadingStage = stage;
  if (_loadingStage && stage == LoadingFunnelStage::AfterRootControllerRun) _loadingStage->IsStartupOver = true;
}

void LoadingFunnelCollectingData::ManuallyAddTime(LoadingFunnelStage stage, std::int64_t milliseconds) {
  // Replaces the value rather than adding to it, and leaves the running stage alone.
  _eachStageDuration[static_cast<std::size_t>(stage)] = milliseconds;
}

ClientLoadingTimeMetricEvent LoadingFunnelCollectingData::ToEvent(bool loadHangar) const {
  // The total reaches up to now and includes the running stage, whose duration isn't stored yet,
  // so the stages needn't add up to it.
  const auto total = Milliseconds(Clock::now() - _start);
  s_log.Information("All loading funnel took {0} ms", total);
  return {total, _eachStageDuration, loadHangar ? "Hangar" : "Tutorial"};
}

Task<> SendLoadingOvertime(std::shared_ptr<IAnalyticTechStream> techStream, std::shared_ptr<ILoadingStage> loadingStage,
                           CancellationToken loadingFinished) {
  // Called 4 s after the start, it first waits 11 s; called after 20 s, it doesn't wait. The loop
  // has no exit of its own and ends through the cancelled delay.
  auto delay = std::max<GameTime::Duration>(15s - GameTime::SinceStart(), 0s);
  while (true) {
    co_await Delay(delay, loadingFinished);
    techStream->Send(ClientLoadingTimeOvertimeMetricEvent{std::chrono::duration<float>(GameTime::SinceStart()).count(),
                                                          ToString(loadingStage->CurrentLoadingStage)});
    delay = 10s;
  }
}

void RegisterLoadingFunnel(ContainerBuilder& builder) {
  builder.Register<LoadingStage>(Lifetime::Singleton).As<ILoadingStage>();
  // One object serves both types, so the funnel that start-up gives to the setter reaches the
  // features that know only the interface.
  builder.Register<LoadingFunnelStageSetter>(Lifetime::Singleton).AsSelf().As<ILoadingFunnelStageSetter>();
}

}  // namespace game
