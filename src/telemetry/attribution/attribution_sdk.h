// The port of the service that tells which campaign an installation came from.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/core/event.h"
#include "platform/tasks/task.h"

namespace game {

class ICollector;

// The events are raised on the main thread, with JSON text or with the reason of a failure.
class IAttributionSdk : public virtual Object {
 public:
  using Values = std::vector<std::pair<std::string, std::string>>;

  Event<const std::string&> ConversionData;
  Event<const std::string&> ConversionDataError;
  Event<const std::string&> AppOpenAttribution;
  Event<const std::string&> AppOpenAttributionError;
  Event<const std::string&> DeepLinkReceived;

  virtual bool IsReachable() const = 0;  // whether the device is online, unless the service is on this very device
  virtual void Start(const std::string& appId) = 0;
  virtual std::string InstallationId() = 0;  // empty where the platform isn't supported
  virtual void SetCustomerUserId(const std::string& userId) = 0;
  virtual void SendEvent(const std::string& name, const Values& values) = 0;  // does nothing before Start
};

class StandInAttributionSdk final : public Implements<IAttributionSdk> {
 public:
  explicit StandInAttributionSdk(std::shared_ptr<ICollector> collector) : _collector(std::move(collector)) {}

  bool IsReachable() const override;
  void Start(const std::string& appId) override;
  std::string InstallationId() override;
  void SetCustomerUserId(const std::string& userId) override { _customerUserId = userId; }
  void SendEvent(const std::string& name, const Values& values) override;

 private:
  Task<> ReportInstallation(std::string appId);
  void Tell(const std::string& conversionData);

  const std::shared_ptr<ICollector> _collector;
  std::string _customerUserId;
  bool _isStarted = false;
};

}  // namespace game
