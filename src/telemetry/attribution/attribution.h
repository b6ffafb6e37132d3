// Attribution: the campaign from which this installation came. Only phones are attributed.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/core/cancellation.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"

namespace game {

class ContainerBuilder;
class IAttributionSdk;

struct AttributionResponse {
  bool IsSuccess = false;
  std::string Text;  // the service's JSON, or the reason of the failure
};

// Names of the facts below in events, none of which has them yet.
struct AttributionEventFields {
  static constexpr const char* IsFirstLaunch = "attr_is_first_launch";
  static constexpr const char* SourceId = "attr_source_id";
  static constexpr const char* CampaignId = "attr_campaign_id";
  static constexpr const char* ChannelId = "attr_channel_id";
  static constexpr const char* ReferrerCustomerId = "attr_referrer_customer_id";
  static constexpr const char* DeepLink = "attr_deep_link";
  static constexpr const char* ErrorMsg = "error_msg";
};

class AttributionData final : public Object {
 public:
  AttributionData() = default;

  static bool IsPlatformSupported();

  std::string InstallationId;
  bool IsFirstLaunch = false;
  bool IsOrganic = false;  // no campaign has brought the player
  bool IsStatusGetFailed = false;
  std::string SourceId;
  std::string CampaignId;
  std::string ChannelId;
  std::string ReferrerCustomerId;
  std::string ReceivedDeepLinkId;  // the campaign of the last deep link; the code that handles deep links sets it
  std::optional<AttributionResponse> ConversionDataResponse;
  std::optional<AttributionResponse> AttributionDataResponse;

  void SetConversionData(AttributionResponse response);

  const std::optional<std::string>& DeepLink() const { return _deepLink; }
  void SetDeepLink(const std::string& deepLink);
  Event<const std::string&> DeepLinkChanged;

 private:
  std::optional<std::string> _deepLink;
};

// Starts the service, links the installation to the player, and waits a while for the conversion data.
class AttributionInitialize final : public Object {
 public:
  AttributionInitialize(std::shared_ptr<IAttributionSdk> sdk, std::shared_ptr<AttributionData> data)
      : _sdk(std::move(sdk)), _data(std::move(data)) {}

  Task<> Initialize();

 private:
  void LinkPlayer();
  Task<AttributionResponse> GetConversionDataResponse();

  const std::shared_ptr<IAttributionSdk> _sdk;
  const std::shared_ptr<AttributionData> _data;
};

// Stores what the service tells when a link opens the application.
class AttributionListener final : public Object {
 public:
  AttributionListener(std::shared_ptr<IAttributionSdk> sdk, std::shared_ptr<AttributionData> data)
      : _sdk(std::move(sdk)), _data(std::move(data)) {}

  void StartListening();

 private:
  void OnAttribution(const std::string& json);
  void OnError(const std::string& reason);

  const std::shared_ptr<IAttributionSdk> _sdk;
  const std::shared_ptr<AttributionData> _data;
};

void RegisterAttribution(ContainerBuilder& builder);

}  // namespace game
