// The sinks of product events: one for each outside service.
#pragma once

#include <memory>
#include <string>

#include "platform/logging/logger.h"
#include "platform/tasks/task.h"
#include "telemetry/analytics/analytics_properties.h"

namespace game {

class AppSdkService;
class IAppSdk;
class IAttributionSdk;
class IFeatureFlags;
class IMessageQueuePublisher;
class ITimeService;
class TechMetricEventFactory;

struct TransactionData {
  std::string ProductId;
  std::string Price;  // a decimal number in invariant notation
  std::string CurrencyCode;
  std::string TransactionId;
};

// A sink logs its own failures, so that none keeps an event from the next sink or reaches the sender.
class AnalyticsProvider : public virtual Object {
 public:
  void Init(const std::string& userId);
  void SendData(const std::string& key, const AnalyticsProperties& data);
  virtual bool TakesEngagementEvents() const { return true; }
  virtual void Transaction(const TransactionData& /*data*/, bool /*isTest*/) {}

 protected:
  bool IsInitialized() const { return _isInitialized; }
  Logger Log() const;

 private:
  virtual bool Accepts(const std::string& /*key*/) const { return true; }
  virtual void InitInternal(const std::string& /*userId*/) {}
  virtual void SendDataInternal(const std::string& key, const AnalyticsProperties& data) = 0;

  bool _isInitialized = false;
};

// Takes a fixed list of milestones, and revenue.
class MilestoneAnalyticsProvider : public AnalyticsProvider {
 public:
  void Transaction(const TransactionData& data, bool isTest) final;

 private:
  bool Accepts(const std::string& key) const final;
  virtual void TransactionInternal(const TransactionData& data, bool isTest) = 0;
};

class AttributionAnalyticsProvider final : public MilestoneAnalyticsProvider {
 public:
  explicit AttributionAnalyticsProvider(std::shared_ptr<IAttributionSdk> sdk) : _sdk(std::move(sdk)) {}

 private:
  void SendDataInternal(const std::string& key, const AnalyticsProperties& data) override;
  void TransactionInternal(const TransactionData& data, bool isTest) override;

  const std::shared_ptr<IAttributionSdk> _sdk;
};

// The port of the attribution service in a desktop's store. A build for such a store registers it and its sink.
class IDesktopAttributionSdk : public virtual Object {
 public:
  virtual void Initialize() = 0;
  virtual void SetCustomerUserId(const std::string& userId) = 0;
  virtual void Start(bool skipFirst) = 0;
  virtual void Stop() = 0;
  virtual void LogEvent(const std::string& name, const AnalyticsProperties& parameters,
                        const AnalyticsProperties& customParameters) = 0;
};

class DesktopAttributionAnalyticsProvider final : public MilestoneAnalyticsProvider, public Implements<IDisposable> {
 public:
  explicit DesktopAttributionAnalyticsProvider(std::shared_ptr<IDesktopAttributionSdk> sdk) : _sdk(std::move(sdk)) {}
  void Dispose() override { _sdk->Stop(); }

 private:
  void InitInternal(const std::string& userId) override;
  void SendDataInternal(const std::string& key, const AnalyticsProperties& data) override;
  void TransactionInternal(const TransactionData& data, bool isTest) override;

  const std::shared_ptr<IDesktopAttributionSdk> _sdk;
};

// The service takes only 25 parameters. Those that all events have in common come first, and leave an event's own keys
// no place.
class AppAnalyticsProvider final : public AnalyticsProvider {
 public:
  AppAnalyticsProvider(std::shared_ptr<IAppSdk> sdk, std::shared_ptr<AppSdkService> service)
      : _sdk(std::move(sdk)), _service(std::move(service)) {}

 private:
  void InitInternal(const std::string& userId) override;
  void SendDataInternal(const std::string& key, const AnalyticsProperties& data) override;

  const std::shared_ptr<IAppSdk> _sdk;
  const std::shared_ptr<AppSdkService> _service;
};

// Publishes each event as one flat object of texts.
class PublishingAnalyticsProvider : public AnalyticsProvider {
 public:
  PublishingAnalyticsProvider(std::shared_ptr<TechMetricEventFactory> factory,
                              std::shared_ptr<ITimeService> timeService, std::shared_ptr<IFeatureFlags> featureFlags)
      : _factory(std::move(factory)), _timeService(std::move(timeService)), _featureFlags(std::move(featureFlags)) {}

  bool TakesEngagementEvents() const final { return false; }

 private:
  void InitInternal(const std::string& userId) final { _userId = userId; }
  void SendDataInternal(const std::string& key, const AnalyticsProperties& data) final;
  virtual void Publish(std::string json) = 0;

  const std::shared_ptr<TechMetricEventFactory> _factory;
  const std::shared_ptr<ITimeService> _timeService;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  std::string _userId;
  std::string _enabledFeatureFlagIds;  // as they were at the first event
};

class MessageQueueAnalyticsProvider final : public PublishingAnalyticsProvider {
 public:
  MessageQueueAnalyticsProvider(std::shared_ptr<TechMetricEventFactory> factory,
                                std::shared_ptr<ITimeService> timeService, std::shared_ptr<IFeatureFlags> featureFlags,
                                std::shared_ptr<IMessageQueuePublisher> publisher)
      : PublishingAnalyticsProvider(std::move(factory), std::move(timeService), std::move(featureFlags)),
        _publisher(std::move(publisher)) {}

 private:
  void Publish(std::string json) override;

  const std::shared_ptr<IMessageQueuePublisher> _publisher;
};

// Goes to the queue through a function of the app-analytics service's cloud, for builds without the queue's key.
class CloudFunctionAnalyticsProvider final : public PublishingAnalyticsProvider {
 public:
  CloudFunctionAnalyticsProvider(std::shared_ptr<TechMetricEventFactory> factory,
                                 std::shared_ptr<ITimeService> timeService, std::shared_ptr<IFeatureFlags> featureFlags,
                                 std::shared_ptr<IAppSdk> sdk)
      : PublishingAnalyticsProvider(std::move(factory), std::move(timeService), std::move(featureFlags)),
        _sdk(std::move(sdk)) {}

 private:
  void Publish(std::string json) override { Call(std::move(json)).Forget(); }
  Task<> Call(std::string json);

  const std::shared_ptr<IAppSdk> _sdk;
};

}  // namespace game
