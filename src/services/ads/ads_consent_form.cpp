/*
 * Asks for the player's consent to ads through the consent service, at most one request at a time.
 * A request first refreshes the consent status, then shows the form if the status calls for it,
 * and reports the outcome as a tech event. Errors, exceptions and silence from the service all
 * become an AdError, so that the steps have one kind of failure to handle.
 */
#include "services/ads/ads_consent_form.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/logging/log_manager.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "services/ads/ad_ports.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kFeatureFlagDisabled = "feature_videoAds_cmp_disabled";
constexpr auto kLongestRefresh = 30s;
constexpr auto kLongestForm = 5min;

const LoggerOf<AdsConsentForm> s_log;

struct AdsConsentShowEvent {
  std::string Name = "googleCmpShow";
  std::optional<std::string> Error;

  void Visit(Fields& fields) {
    fields("name", Name);
    fields("error", Error);
  }
};

// A service that fails in the call, or never calls back, counts as having answered with an error.
Task<std::optional<AdError>> Ask(std::shared_ptr<IAdConsent> consent, void (IAdConsent::*operation)(IAdConsent::Done),
                                 std::chrono::seconds limit) {
  // The callback holds a share of this, so an answer that comes after the time limit still finds
  // it alive.
  const auto answer = std::make_shared<TaskCompletionSource<std::optional<AdError>>>();
  try {
    (*consent.*operation)([answer](std::optional<AdError> error) { answer->TrySetResult(std::move(error)); });
    co_return co_await WithTimeout(answer->Task(), limit);
  } catch (const OperationCancelledException&) {
    // Cancellation isn't an answer of the service, so it goes on to the caller instead of becoming
    // an error.
    throw;
  } catch (...) {
    co_return AdError{-1, MessageOf(std::current_exception())};
  }
}

}  // namespace

Task<> AdsConsentForm::TryShow() {
  if (_isRequesting) {
    // A second caller waits for the request under way and then returns without asking again,
    // whatever came of it.
    co_await WaitUntil([this] { return !_isRequesting; });
  } else if (!_consent->IsSettled()) {
    if (_featureFlags->IsActive(kFeatureFlagDisabled))
      s_log.Warning("Feature was disabled by feature flag {0}", kFeatureFlagDisabled);
    else
      co_await Request();
  }
}

Task<> AdsConsentForm::Request() {
  _isRequesting = true;
  // Lowers the flag on every way out, early returns included; otherwise later callers would wait
  // forever.
  const Subscription end([this] { _isRequesting = false; });
  if (const auto error = co_await Ask(_consent, &IAdConsent::Refresh, kLongestRefresh)) {
    s_log.Error("ConsentInfoUpdatedHandler error. Code: {0}, message: {1}", error->code, error->message);
    co_return SendTechEvent(error);
  }
  // The status is worth reading only after the refresh. When no form is due, no event is sent
  // either.
  if (_consent->Status() != ConsentStatus::Required) co_return;
  const auto error = co_await Ask(_consent, &IAdConsent::ShowFormIfRequired, kLongestForm);
  if (error)
    s_log.Error("LoadAndShowDismissedHandler error. Code: {0}, message: {1}", error->code, error->message);
  else
    s_log.Information("Consent has been gathered. Consent status: {0}", _consent->Status());
  SendTechEvent(error);
}

void AdsConsentForm::SendTechEvent(const std::optional<AdError>& error) {
  AdsConsentShowEvent event;
  if (error) event.Error = Format("Code: {0}, Message: {1}", error->code, error->message);
  _techStream->Send(std::move(event));
}

}  // namespace game
