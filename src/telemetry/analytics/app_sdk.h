// The port of the app-analytics service, and the check of whether that service and push messages may be used.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <string>

#include "platform/core/errors.h"
#include "platform/tasks/task.h"

namespace game {

class AnalyticsProperties;
class ICollector;

enum class DependencyStatus : std::int32_t {
  Available,
  UnavailableDisabled,
  UnavailableInvalid,
  UnavailableMissing,
  UnavailablePermission,
  UnavailableUpdateRequired,
  UnavailableUpdating,
  UnavailableOther,
};

// How much the service itself writes.
enum class AppSdkLogLevel : std::int32_t { Verbose, Debug, Info, Warning, Error, Assert };

// A function of the service's cloud has failed, with that code.
class CloudFunctionException final : public Exception {
 public:
  CloudFunctionException(int code, const std::string& message) : Exception(message), Code(code) {}
  const int Code;
};

class IAppSdk : public virtual Object {
 public:
  struct Session {
    std::string userId;
    std::string signUpMethod;
    std::chrono::minutes timeout;
  };

  virtual Task<DependencyStatus> CheckDependencies() = 0;
  virtual void StartCollecting(const Session& session) = 0;
  virtual void LogEvent(const std::string& name, const AnalyticsProperties& parameters) = 0;
  virtual Task<> CallFunction(std::string name, std::string json) = 0;

  AppSdkLogLevel LogLevel = AppSdkLogLevel::Info;
};

class StandInAppSdk final : public Implements<IAppSdk> {
 public:
  explicit StandInAppSdk(std::shared_ptr<ICollector> collector) : _collector(std::move(collector)) {}

  Task<DependencyStatus> CheckDependencies() override;
  void StartCollecting(const Session& session) override { _userId = session.userId; }
  void LogEvent(const std::string& name, const AnalyticsProperties& parameters) override;
  Task<> CallFunction(std::string name, std::string json) override;

 private:
  const std::shared_ptr<ICollector> _collector;
  std::string _userId;
};

// The service counts as available until a check has said otherwise.
class AppSdkService final : public Object {
 public:
  explicit AppSdkService(std::shared_ptr<IAppSdk> sdk) : _sdk(std::move(sdk)) {}

  Task<> Initialize();  // never fails
  DependencyStatus Status() const { return _status; }
  bool IsAvailable() const { return _status == DependencyStatus::Available; }

  // Of the service. One that isn't available has the level Error, and keeps it.
  AppSdkLogLevel LogLevel() const { return IsAvailable() ? _sdk->LogLevel : AppSdkLogLevel::Error; }
  void SetLogLevel(AppSdkLogLevel level) {
    if (IsAvailable()) _sdk->LogLevel = level;
  }

 private:
  const std::shared_ptr<IAppSdk> _sdk;
  DependencyStatus _status = DependencyStatus::Available;
};

}  // namespace game
