// Lets the backend reach this device with push messages.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "platform/core/event.h"
#include "platform/tasks/task.h"

namespace game {

class AppSdkService;
class Fields;
class ICollector;
class ServerSettings;

struct PushMessage {
  std::string id;
  std::string type;
  std::string title;
  std::string from;
  std::map<std::string, std::string> data;

  void Visit(Fields& fields);
};

// The port of the push service.
class IPushSdk : public virtual Object {
 public:
  Event<const PushMessage&> MessageReceived;
  Event<const std::string&> TokenReceived;

  virtual Task<> RequestPermission() = 0;
  virtual Task<> RequestToken() = 0;  // it arrives through the event
  virtual Task<> DeleteToken() = 0;
  virtual Task<> Subscribe(std::string topic) = 0;
  virtual Task<> Unsubscribe(std::string topic) = 0;
};

class StandInPushSdk final : public Implements<IPushSdk> {
 public:
  explicit StandInPushSdk(std::shared_ptr<ICollector> collector) : _collector(std::move(collector)) {}

  Task<> RequestPermission() override { return CompletedTask(); }
  Task<> RequestToken() override;
  Task<> DeleteToken() override;
  Task<> Subscribe(std::string topic) override;
  Task<> Unsubscribe(std::string topic) override;

 private:
  const std::shared_ptr<ICollector> _collector;
};

// Keeps the device's token in the profile, and subscribes to the broadcast topic of the backend's environment. No
// failure of the service reaches the caller.
class PushMessagingService final : public Object {
 public:
  PushMessagingService(std::shared_ptr<IPushSdk> sdk, std::shared_ptr<AppSdkService> appSdk,
                       std::shared_ptr<ServerSettings> settings)
      : _sdk(std::move(sdk)), _appSdk(std::move(appSdk)), _settings(std::move(settings)) {}

  Task<> Initialize();

  // Before the service is initialised these only log a warning.
  Task<> RequestToken();
  Task<> DeleteToken();  // the profile keeps it
  Task<> SubscribeOnTopic(std::string topic);
  Task<> UnsubscribeTopic(std::string topic);

 private:
  Task<> Ask(std::function<Task<>()> call, std::string_view timeoutText, std::string_view exceptionText);
  void OnMessageReceived(const PushMessage& message);
  void OnTokenReceived(const std::string& token);

  const std::shared_ptr<IPushSdk> _sdk;
  const std::shared_ptr<AppSdkService> _appSdk;
  const std::shared_ptr<ServerSettings> _settings;
  bool _isInitialized = false;
  std::string _token;
};

}  // namespace game
