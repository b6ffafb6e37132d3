/*
 * Gathers metrics in a list that Drain empties once a frame, turning each into a message for the
 * publisher. Those sent before Initialize wait in a second list without a time.
 */
#include "telemetry/metrics/analytic_tech_stream.h"

#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "platform/tasks/frame_loop.h"
#include "telemetry/metrics/message_queue_publisher.h"
#include "telemetry/metrics/tech_metric_event_factory.h"

namespace game {
namespace {

const LoggerOf<AnalyticTechStream> s_log;

}  // namespace

Task<> AnalyticTechStream::Initialize() {
  if (std::exchange(_isInitialized, true))
    s_log.Error("Attempt to initialize {0} which was already initialized", ClassNameOf(*this));
  else
    _frames = FrameLoop::AddListener(FramePhase::Update, [this] { Drain(); });
  return CompletedTask();
}

void AnalyticTechStream::SendEvent(MetricEvent metric) {
  if (!_isInitialized) {
    s_log.Information("Stream is not initialized. Adding events to queue");
    return _early.push_back(std::move(metric));
  }
  const auto now = _timeService->GetCurrentUtcTime();
  _unsent.push_back({std::move(metric), now});
  if (_early.empty()) return;
  // Early metrics get the time of the first one sent after Initialize, not that of their own
  // sending.
  for (auto& early : std::exchange(_early, {})) _unsent.push_back({std::move(early), now});
  s_log.Information("Unsent events sent");
}

void AnalyticTechStream::Drain() {
  // Metrics sent while this runs land in the fresh list and wait for the next frame. An error
  // costs only the metric that caused it.
  for (const auto& [metric, time] : std::exchange(_unsent, {})) {
    try {
      _publisher->AddMessage(_factory->Create(metric, time));
    } catch (...) {
      s_log.Error("Send log exception: {0}", std::current_exception());
    }
  }
}

}  // namespace game
