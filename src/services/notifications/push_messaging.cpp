#include "services/notifications/push_messaging.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "net/settings/server_settings.h"
#include "platform/core/json.h"
#include "platform/device/device.h"
#include "platform/tasks/combine.h"
#include "protomodel/player/profile.h"
#include "telemetry/analytics/app_sdk.h"
#include "telemetry/collector/collector.h"
#include "telemetry/metrics/metric_json.h"

namespace game {
namespace {

constexpr std::chrono::seconds kRequestTimeout{30};
constexpr std::string_view kName = "PushMessaging";

const LoggerOf<PushMessagingService> s_log;

// Any server other than the two named here gets "all-dev".
std::string GetTopicNameBasedOnStage(ServerType server) {
  return server == ServerType::Production ? "all" : server == ServerType::PreProduction ? "all-preprod" : "all-dev";
}

}  // namespace

void PushMessage::Visit(Fields& fields) {
  fields("id", id);
  fields("type", type);
  fields("title", title);
  fields("from", from);
  fields("data", data);
}

Task<> StandInPushSdk::RequestToken() {
  const auto answer = co_await _collector->Ask("push", JsonObjectText().Add("device", Device::Name()).Text());
  // An answer without a token makes at() throw, so no event is raised and the failure goes to
  // whoever awaits this, such as Ask.
  TokenReceived.Raise(FromJson<std::map<std::string, std::string>>(answer).at("token"));
}

Task<> StandInPushSdk::DeleteToken() {
  co_await _collector->Ask("push", JsonObjectText().Add("deletedToken", Device::Name()).Text());
}

Task<> StandInPushSdk::Unsubscribe(std::string topic) {
  co_await _collector->Ask("push", JsonObjectText().Add("device", Device::Name()).Add("leftTopic", topic).Text());
}

Task<> StandInPushSdk::Subscribe(std::string topic) {
  const auto answer =
      co_await _collector->Ask("push", JsonObjectText().Add("device", Device::Name()).Add("topic", topic).Text());
  // The answer to a subscription is itself a message, delivered at once.
  MessageReceived.Raise(FromJson<PushMessage>(answer));
}

Task<> PushMessagingService::Initialize() {
  if (!_appSdk->IsAvailable())
    co_return s_log.Warning("Push messaging is disabled by dependancy status:{0}", _appSdk->Status());
  try {
    co_await _sdk->RequestPermission();
  } catch (...) {
    if (const auto error = std::current_exception(); !IsCancellation(error))
      s_log.Error(error, "{0} initialization exception", kName);
    // No handlers are added and the service stays uninitialised, so later requests are turned
    // away.
    co_return;
  }
  // The handlers come before the requests, or a token that arrives quickly would be missed.
  _sdk->MessageReceived.Subscribe(this, &PushMessagingService::OnMessageReceived);
  _sdk->TokenReceived.Subscribe(this, &PushMessagingService::OnTokenReceived);
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const AuthenticatedEvent&) {
    if (!_token.empty()) OnTokenReceived(_token);  // another player's profile doesn't have it
  });
  // Ask turns requests away until this is set, so it precedes the two below. They aren't awaited,
  // which spares Initialize a wait of up to 30 s for each, and Ask deals with their failures.
  _isInitialized = true;
  RequestToken().Forget();
  SubscribeOnTopic(GetTopicNameBasedOnStage(_settings->Server())).Forget();
  s_log.Information("Push messaging service initialized");
}

Task<> PushMessagingService::RequestToken() {
  return Ask([this] { return _sdk->RequestToken(); }, "{0} request token timout {1}", "{0} request token exception");
}

Task<> PushMessagingService::DeleteToken() {
  // Forgotten before the request, so that a later login doesn't put it into a profile even if the
  // deletion fails.
  _token.clear();
  return Ask([this] { return _sdk->DeleteToken(); }, "{0} delete token timeout {1}", "{0} delete token exception");
}

Task<> PushMessagingService::SubscribeOnTopic(std::string topic) {
  // The topic is captured by value because the request may outlive this function's parameter.
  return Ask([this, topic] { return _sdk->Subscribe(topic); }, "{0} subscribe on topic timeout {1}",
             "{0} subscribe on topic exception");
}

Task<> PushMessagingService::UnsubscribeTopic(std::string topic) {
  return Ask([this, topic] { return _sdk->Unsubscribe(topic); }, "{0} unsubscribe from topic timeout {1}",
             "{0} unsubscribe from topic exception");
}

// The texts are views and must outlast the request, as the literals passed here do. In them {0} is
// the service's name and {1} the limit in seconds, 30.
Task<> PushMessagingService::Ask(std::function<Task<>()> call, std::string_view timeoutText,
                                 std::string_view exceptionText) {
  if (!_isInitialized) co_return s_log.Warning("{0} is not initialized", kName);
  try {
    // What the call throws ends here: a timeout is a warning, a cancellation is silent, and
    // anything else is an error.
    co_await WithTimeout(call(), kRequestTimeout);
  } catch (const TimeoutException&) {
    s_log.Warning(timeoutText, kName, kRequestTimeout.count());
  } catch (const OperationCancelledException&) {
  } catch (...) {
    s_log.Error(std::current_exception(), exceptionText, kName);
  }
}

void PushMessagingService::OnMessageReceived(const PushMessage& message) {
  s_log.Information("Push message reseived id:{0} type:{1} title:{2} from:{3} data:{4}", message.id, message.type,
                    message.title, message.from, ToJson(message.data));
}

void PushMessagingService::OnTokenReceived(const std::string& token) {
  // Kept even when the profile has it already, because the next login may bring a profile that
  // doesn't.
  _token = token;
  // The same token may arrive again, and this keeps it from being listed twice.
  if (std::ranges::count(MetaServer::Profile()->clientInfo.OrEmpty().notificationTokens, token) > 0)
    return s_log.Information("A registration token has arrived, which the profile has already");
  MetaServer::ModifyClientInfo([&](auto& clientInfo) { clientInfo.notificationTokens.push_back(token); });
  s_log.Information("A new registration token has been added to the profile");
}

}  // namespace game
