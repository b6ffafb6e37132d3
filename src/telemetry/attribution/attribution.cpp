/*
 * Finds out which campaign brought the installation and keeps the answer in AttributionData.
 * Initialize starts the service, ties the installation id to the player's profile and waits for
 * the first conversion answer, which SetConversionData breaks down into fields.
 * AttributionListener works beside it and stores the data of links that open the application. Both
 * write to the same AttributionData, from which other code reads.
 */
#include "telemetry/attribution/attribution.h"

#include "framework/logging/log_manager.h"
#include "framework/services/platform_utils.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/core/json_document.h"
#include "platform/core/text.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "telemetry/attribution/attribution_sdk.h"
#include "telemetry/collector/collector.h"

#include <nlohmann/json.hpp>

namespace game {
namespace {

constexpr std::chrono::seconds kConversionResponseTimeout{10};

const LoggerOf<AttributionInitialize> s_log;

}  // namespace

bool AttributionData::IsPlatformSupported() { return PlatformUtils().IsMobile(); }

void AttributionData::SetConversionData(AttributionResponse response) {
  // A failed response is parsed as empty text. The parser is told not to throw, so bad JSON gives
  // a discarded value in which no key is found, and each lookup below returns an empty string.
  const auto json = nlohmann::json::parse(response.IsSuccess ? response.Text : "", nullptr, false);
  ConversionDataResponse = std::move(response);
  const auto text = [&](const char* key) -> std::string {
    const auto found = json.find(key);
    return found != json.end() && found->is_string() ? found->get<std::string>() : "";
  };
  // The service's text may be in either case, so "True" counts as true. Anything but the two words
  // leaves the flag as it was.
  if (const auto first = ToLower(text("is_first_launch")); first == "true" || first == "false")
    IsFirstLaunch = first == "true";
  if (const auto status = text("af_status"); status == "Organic") {
    IsOrganic = true;
  } else if (status == "Non-organic") {
    IsOrganic = false;
    SourceId = text("media_source");
    CampaignId = text("campaign");
    ChannelId = text("af_channel");
    ReferrerCustomerId = text("af_referrer_customer_id");
  } else {
    // Reached with an unknown status, with none at all, and after a failure: a timeout gives no
    // JSON, hence an empty status, hence this flag.
    IsStatusGetFailed = true;
  }
}

void AttributionData::SetDeepLink(const std::string& deepLink) {
  // The new link is stored before the event is raised, so handlers that read DeepLink see it. The
  // same link twice raises one event; the very first link raises one even if it is empty, as an
  // unset optional differs from any string.
  if (std::exchange(_deepLink, deepLink) != deepLink) DeepLinkChanged.Raise(deepLink);
}

Task<> AttributionInitialize::Initialize() {
  // Set ahead of the platform check, and needed by LinkPlayer, which compares it with the id in
  // the profile.
  _data->InstallationId = _sdk->InstallationId();
  if (!AttributionData::IsPlatformSupported()) co_return s_log.Information("Platform not supported");

  bool hasFailedOnStart = false;
  // Catches an error raised while Start is still running, which the subscriptions made later for
  // the answer would miss.
  auto failures = _sdk->ConversionDataError.Subscribe([&](const std::string&) { hasFailedOnStart = true; });
  _sdk->Start(Application::ProductName());
  failures.End();
  if (hasFailedOnStart) co_return s_log.Error("Conversion receive failed on init.");

  // The player may be logged in already, in which case this call links them. The subscription
  // covers a login that comes later or a change of account.
  LinkPlayer();
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const AuthenticatedEvent&) { LinkPlayer(); });
  const auto response = co_await GetConversionDataResponse();
  _data->SetConversionData(response);
  s_log.Information("{0}", response.IsSuccess ? "conversion success!" : "conversion error " + response.Text);
}

void AttributionInitialize::LinkPlayer() {
  const auto profile = MetaServer::Profile();
  if (!profile) return;
  _sdk->SetCustomerUserId(profile->Id());
  // The profile is modified only when its id differs, so a repeated login on the same installation
  // changes nothing.
  if (profile->clientInfo.OrEmpty().attributionId == _data->InstallationId) return;
  MetaServer::ModifyClientInfo([&](auto& clientInfo) { clientInfo.attributionId = _data->InstallationId; });
}

Task<AttributionResponse> AttributionInitialize::GetConversionDataResponse() {
  s_log.Information("waiting for conversion");
  if (!_sdk->IsReachable()) co_return AttributionResponse{false, "internet not reachable"};
  std::optional<AttributionResponse> first;
  const auto answerWith = [&](bool isSuccess) {
    // Keeps the first answer: once a success is stored, a later error leaves it in place, and the
    // other way round.
    return
        [&first, isSuccess](const std::string& text) { first = first.value_or(AttributionResponse{isSuccess, text}); };
  };
  const auto successes = _sdk->ConversionData.Subscribe(answerWith(true));
  const auto failures = _sdk->ConversionDataError.Subscribe(answerWith(false));
  const auto links = _sdk->AppOpenAttribution.Subscribe([this](const std::string& json) {
    s_log.Information("Attribution data received at start!");
    _data->AttributionDataResponse = {true, json};
  });
  // The wait ends with the first answer or after 10 seconds. In the second case `first` is still
  // empty and the response below becomes a failure with the reason "Request timeout".
  co_await WaitUntil([&] { return first.has_value(); }, kConversionResponseTimeout);
  const auto response = first.value_or(AttributionResponse{false, "Request timeout"});
  if (!response.IsSuccess) s_log.Warning("Conversion data receive fail, reason: {0}", response.Text);
  co_return response;
}

void AttributionListener::StartListening() {
  if (!AttributionData::IsPlatformSupported()) return;
  // This subscription isn't limited to the start, unlike the one made while waiting for the
  // conversion, so links that arrive later are stored too. Each one replaces the last.
  _sdk->AppOpenAttribution.Subscribe(this, &AttributionListener::OnAttribution);
  _sdk->AppOpenAttributionError.Subscribe(this, &AttributionListener::OnError);
}

void AttributionListener::OnAttribution(const std::string& json) {
  LoggerOf<AttributionListener>().Information("attribution success!");
  _data->AttributionDataResponse = {true, json};
}

void AttributionListener::OnError(const std::string& reason) {
  LoggerOf<AttributionListener>().Information("attribution error {0}", reason);
}

void RegisterAttribution(ContainerBuilder& builder) {
  builder.Register<StandInAttributionSdk>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<AttributionData>(Lifetime::Singleton);
  builder.Register<AttributionInitialize>(Lifetime::Singleton);
  builder.Register<AttributionListener>(Lifetime::Singleton);
}

}  // namespace game
