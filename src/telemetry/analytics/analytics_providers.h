// The sinks of product events: one for each outside service.
#pragma once

#include <memory>
#include <string>

#include "platform/logging/logger.h"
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
class AttributionAnalyticsProvider final : public AnalyticsProvider {
 public:
  explicit AttributionAnalyticsProvider(std::shared_ptr<IAttributionSdk> sdk) : _sdk(std::move(sdk)) {}

  void Transaction(const TransactionData& data, bool isTest) override;

 private:
  bool Accepts(const std::string& key) const override;
  void SendDataInternal(const std::string& key, const AnalyticsProperties& data) override;

  const std::shared_ptr<IAttributionSdk> _sdk;
};

// The service takes only 25 parameters, so an event's own keys go first.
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
class MessageQueueAnalyticsProvider final : public AnalyticsProvider {
 public:
  MessageQueueAnalyticsProvider(std::shared_ptr<TechMetricEventFactory> factory,
                                std::shared_ptr<ITimeService> timeService, std::shared_ptr<IFeatureFlags> featureFlags,
                                std::shared_ptr<IMessageQueuePublisher> publisher)
      : _factory(std::move(factory)),
        _timeService(std::move(timeService)),
        _featureFlags(std::move(featureFlags)),
        _publisher(std::move(publisher)) {}

  bool TakesEngagementEvents() const override { return false; }

 private:
  void InitInternal(const std::string& userId) override { _userId = userId; }
  void SendDataInternal(const std::string& key, const AnalyticsProperties& data) override;

  const std::shared_ptr<TechMetricEventFactory> _factory;
  const std::shared_ptr<ITimeService> _timeService;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<IMessageQueuePublisher> _publisher;
  std::string _userId;
  std::string _enabledFeatureFlagIds;  // as they were at the first event
};

}  // namespace game
