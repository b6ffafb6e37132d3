#pragma once

#include <memory>
#include <vector>

#include "framework/http/analytic_tech_stream.h"
#include "platform/core/date_time.h"
#include "platform/core/subscription.h"

namespace game {

class IMessageQueuePublisher;
class ITimeService;
class TechMetricEventFactory;

// Stamps each metric when it is sent, and once a frame hands those that have gathered to the message queue.
class AnalyticTechStream final : public Implements<IAnalyticTechStream, IDisposable> {
 public:
  AnalyticTechStream(std::shared_ptr<TechMetricEventFactory> factory, std::shared_ptr<IMessageQueuePublisher> publisher,
                     std::shared_ptr<ITimeService> timeService)
      : _factory(std::move(factory)), _publisher(std::move(publisher)), _timeService(std::move(timeService)) {}

  Task<> Initialize() override;
  void Dispose() override { _frames.End(); }

 private:
  struct UnsentEvent {
    MetricEvent metric;
    DateTime time;
  };

  void SendEvent(MetricEvent metric) override;
  void Drain();

  const std::shared_ptr<TechMetricEventFactory> _factory;
  const std::shared_ptr<IMessageQueuePublisher> _publisher;
  const std::shared_ptr<ITimeService> _timeService;
  std::vector<MetricEvent> _early;  // sent before Initialize; they follow the first metric after it
  std::vector<UnsentEvent> _unsent;
  bool _isInitialized = false;
  Subscription _frames;
};

}  // namespace game
