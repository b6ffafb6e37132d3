/*
 * Asks a web service which of the suitable offers a shop slot should show, and turns the answer
 * into an offer id and a test group. TryGetPredictedOfferForSlot builds the request from the
 * profile, the device and the offers in the other slots, posts it, and has Interpret check the
 * answer against the offers that were sent. A failed request, a missing prediction and an unlisted
 * offer all end in a log line and an empty result, so the caller has one case to handle.
 */
#include "meta/triggers/offers_prediction_facade.h"

#include <optional>

#include "framework/feature_flags/feature_flags.h"
#include "framework/http/network_http_client.h"
#include "framework/logging/log_manager.h"
#include "framework/services/device_info.h"
#include "framework/storage/build_settings.h"
#include "framework/time/time_service.h"
#include "meta/rules/lists.h"
#include "platform/core/text.h"
#include "protomodel/clock.h"

namespace game {
namespace {

// For this group the service's offer is ignored, but the group's name still reaches the caller.
constexpr std::string_view kControlGroup = "control";

const LoggerOf<OffersPredictionFacade> s_log;

struct OffersPredictionRequest {
  std::string PredictionType = "standard";
  std::string DeviceMake = "cannot_define";
  std::string DeviceModel;
  std::string UserId;
  std::string Country;
  std::optional<std::string> State;  // always null
  std::string InstallDate;
  std::int64_t RamSizeInMb = 0;
  std::string SlotNum;
  std::map<std::string, std::string> OtherSlots;
  std::vector<std::string> FilteredOffers;

  // The names on the wire are fixed here and differ from the members in places, such as
  // userRamSize for RamSizeInMb.
  void Visit(Fields& fields) {
    fields("predictionType", PredictionType);
    fields("deviceMake", DeviceMake);
    fields("deviceModel", DeviceModel);
    fields("userId", UserId);
    fields("country", Country);
    fields("state", State);
    fields("installDate", InstallDate);
    fields("userRamSize", RamSizeInMb);
    fields("slotNum", SlotNum);
    fields("otherSlotOffers", OtherSlots);
    fields("filtered_offers", FilteredOffers);
  }
};

struct PredictionResponse {
  std::optional<std::string> AbTestGroup;
  std::optional<std::string> PredictedValue;

  void Visit(Fields& fields) {
    fields("abTestGroup", AbTestGroup);
    fields("predictedValue", PredictedValue);
  }
};

struct OffersPredictionResponse {
  std::optional<PredictionResponse> Prediction;
  void Visit(Fields& fields) { fields("prediction", Prediction); }
};

// Writes "2024-02-29T17:05:00.25Z", with a fraction only when there is one.
std::string ToIso8601(std::int64_t time) {
  time = protomodel::InCalendar(time);
  // D3 pads the milliseconds, so that 50 becomes .050 and not .50. The second modulo serves times
  // before the epoch: -250 % 1000 stays -250, and adding 1000 gives 750.
  auto text = Format("{0}.{1:D3}", ToString(FromEpochMilli(time)), (time % 1000 + 1000) % 1000);
  text[text.find(' ')] = 'T';
  // Cuts the zeros at the end, so 17:05:00.250 becomes 17:05:00.25. When the fraction is 000, the
  // dot stops the cut before it reaches the seconds, and the next line drops the dot.
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text + "Z";
}

PredictedOfferData Interpret(const PredictionResponse& prediction, const std::vector<std::string>& available) {
  const auto group = prediction.AbTestGroup.value_or("");
  const auto offerId = prediction.PredictedValue.value_or("");
  const bool hasChosen = group != kControlGroup && !offerId.empty();
  // An unlisted offer takes its group down with it. The control group and an empty offer skip this
  // check and return the group with an empty id.
  if (hasChosen && !IsListed(offerId, available)) {
    s_log.Error("The service answered with the offer {0}, which is none of these: {1}", offerId, Join(available, ", "));
    return {};
  }
  s_log.Information(R"(The service answered with the group "{0}" and the offer "{1}")", group, offerId);
  return {hasChosen ? offerId : "", group};
}

}  // namespace

OffersPredictionSettings OffersPredictionSettings::Load() {
  return {BuildSettings::Get("GAME_PREDICTION_URL"), BuildSettings::Get("GAME_PREDICTION_TOKEN")};
}

OffersPredictionFacade::OffersPredictionFacade(std::shared_ptr<IFeatureFlags> featureFlags,
                                               std::shared_ptr<INetworkHttpClient> httpClient,
                                               std::shared_ptr<IDeviceInfo> deviceInfo,
                                               protomodel::player::GetProfile getProfile,
                                               OffersPredictionSettings settings)
    : _featureFlags(std::move(featureFlags)),
      _httpClient(std::move(httpClient)),
      _deviceInfo(std::move(deviceInfo)),
      _getProfile(std::move(getProfile)),
      _settings(std::move(settings)) {}

bool OffersPredictionFacade::IsFeatureEnabled() {
  return _featureFlags->IsActive("feature_raridaruza_offersPrediction_enabled");
}

// The arguments are taken by value because this is a coroutine: availableOfferIds is read again
// once the answer is there, which is also why the request gets a copy of it.
Task<PredictedOfferData> OffersPredictionFacade::TryGetPredictedOfferForSlot(
    int slotIndex, std::vector<std::string> availableOfferIds, std::map<int, std::string> currentOfferIdsInSlots,
    CancellationToken token) {
  const auto player = _getProfile()->info.OrEmpty();
  // Members not named here go out with their defaults, such as "standard" for PredictionType. The
  // shift divides by 1,048,576, so 4,294,967,296 becomes 4096.
  OffersPredictionRequest request{.DeviceModel = _deviceInfo->GetDeviceModelName(),
                                  .UserId = player.id,
                                  .Country = player.country,
                                  .InstallDate = ToIso8601(player.created),
                                  .RamSizeInMb = _deviceInfo->GetSystemMemory() >> 20,
                                  .SlotNum = std::to_string(slotIndex),
                                  .FilteredOffers = availableOfferIds};
  for (const auto& [slot, id] : currentOfferIdsInSlots) request.OtherSlots[Format("slot_{0}", slot)] = id;

  const auto& secret = _settings.PredictionAccessToken;
  const auto package = co_await _httpClient->MakeRequest<OffersPredictionResponse>(
      {_settings.PredictionServiceBaseUrl + "/predict/" + secret, secret}, HttpMethod::POST, std::move(request), token);
  // A request can succeed and still bring no prediction. It then falls through to the error log,
  // which is why Error is tested there before it is printed.
  if (package.IsSuccess() && package.Response->Prediction)
    co_return Interpret(*package.Response->Prediction, availableOfferIds);
  s_log.Error("Network request is failed {0}", package.Error ? package.Error->ToString() : "without a prediction");
  co_return {};
}

}  // namespace game
