/*
 * Checks the desktop attribution sink, the cloud function sink and the log level of the app SDK
 * service against one fake that plays several services at once. Services records calls as texts in
 * the order in which they arrive, and the tests compare these texts or the log left behind. A test
 * steers the fake through functionError and status, which have to be set before the call they are
 * meant to affect.
 */
#include "telemetry/analytics/analytics_providers.h"

#include <gmock/gmock.h>

#include "framework/feature_flags/feature_flags.h"
#include "framework/services/device_info.h"
#include "framework/testing/test_log.h"
#include "framework/time/time_service.h"
#include "telemetry/analytics/app_sdk.h"
#include "telemetry/metrics/tech_metric_event_factory.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

// Writes down what it is asked for.
class Services final : public Implements<IDesktopAttributionSdk, IAppSdk, IFeatureFlags, ITimeService> {
 public:
  std::vector<std::string> calls;
  // Zero lets CallFunction succeed; another value is the code of the exception it throws.
  int functionError = 0;
  DependencyStatus status = DependencyStatus::Available;

  void Initialize() override {}
  void SetCustomerUserId(const std::string& userId) override { calls.push_back("user " + userId); }
  void Start(bool) override { calls.emplace_back("start"); }
  void Stop() override { calls.emplace_back("stop"); }
  void LogEvent(const std::string& name, const AnalyticsProperties& parameters,
                const AnalyticsProperties& customParameters) override {
    calls.push_back(name);
    // Both sets go into one text, the custom ones last, so a test purchase ends with
    // "af_revenue_test=4.99".
    for (const auto* const all : {&parameters, &customParameters})
      for (const auto& entry : all->All()) calls.back() += Format(" {0}={1}", entry.key, entry.Text());
  }

  Task<DependencyStatus> CheckDependencies() override { return FromResult(DependencyStatus(status)); }
  void StartCollecting(const Session&) override {}
  void LogEvent(const std::string&, const AnalyticsProperties&) override {}
  Task<> CallFunction(std::string name, std::string json) override {
    // Recorded before the throw, so a refused call can be checked too.
    calls.push_back(name + json);
    if (functionError) throw CloudFunctionException(functionError, "refused");
    return CompletedTask();
  }

  bool IsActive(const std::string&) override { return false; }
  std::vector<std::string> GetActiveFlagIds() override { return {"flag"}; }
  DateTime GetCurrentUtcTime() override { return {}; }
  DateTime GetLocalTime() override { return {}; }
  void UpdateActualBootTime(std::int64_t) override {}
  void SynchronizeWithServerResponseTime(std::int64_t) override {}
};

TEST(AnalyticsProvidersTest, DesktopStoresLearnOfMilestonesAndRevenue) {
  const auto services = New<Services>();
  const auto sink = New<DesktopAttributionAnalyticsProvider>(services);
  sink->Init("me");
  AnalyticsProperties properties;
  // "maxLeague" is on the sink's ignore list and must vanish, while the empty optional is kept as
  // a null and shows as "nothing=" with no value.
  properties.Add("maxLeague", 3).Add("nothing", std::optional<int>()).Add("rating", 200);
  sink->SendData("launchAnyTime", properties);
  // Not a milestone, so the expected calls have no trace of it.
  sink->SendData("battleStart", properties);
  sink->Transaction({"pack", "4.99", "EUR", "receipt"}, true);
  sink->Transaction({"pack", "4.99", "EUR", "receipt"}, false);
  sink->Dispose();
  EXPECT_THAT(
      services->calls,
      ElementsAre("user me", "start", "launchAnyTime nothing= rating=200",
                  "purchase_test af_currency=EUR af_content_id=pack af_receipt_id=receipt af_revenue_test=4.99",
                  "af_purchase af_currency=EUR af_content_id=pack af_receipt_id=receipt af_revenue=4.99", "stop"));
}

TEST(AnalyticsProvidersTest, CloudFunctionsPublishEvents) {
  const auto services = New<Services>();
  const auto factory = New<TechMetricEventFactory>(New<StandaloneDeviceInfo>(), nullptr, 1);
  const auto sink = New<CloudFunctionAnalyticsProvider>(factory, services, services, services);
  sink->Init("me");
  // 0 succeeds and logs neither text, 7 counts as a blocked country and 5 as another error.
  for (const int error : {0, 7, 5}) {
    auto& log = TestLog::Install();
    log.Clear();
    services->functionError = error;
    sink->SendData("visit", AnalyticsProperties().Add("place", "shop"));
    // No frame loop has to run before these checks, as the fake answers without waiting.
    EXPECT_THAT(services->calls.back(),
                AllOf(HasSubstr(R"({"topic":"live","payload":{"eventName":"visit")"), HasSubstr(R"("place":"shop")")));
    EXPECT_EQ(log.Text().find("unavailability country") != std::string::npos, error == 7);
    EXPECT_EQ(log.Text().find("Error during sending event") != std::string::npos, error == 5);
  }
}

TEST(AppSdkServiceTest, OnlyAnAvailableServiceHasALogLevel) {
  const auto services = New<Services>();
  const auto service = New<AppSdkService>(services);
  service->SetLogLevel(AppSdkLogLevel::Debug);
  EXPECT_EQ(service->LogLevel(), AppSdkLogLevel::Debug);
  // CheckDependencies reads this when it is called, so it has to be set before Initialize.
  services->status = DependencyStatus::UnavailableMissing;
  service->Initialize().Forget();
  service->SetLogLevel(AppSdkLogLevel::Verbose);
  EXPECT_EQ(service->LogLevel(), AppSdkLogLevel::Error);
  // The refused Verbose hasn't reached the SDK, which keeps the earlier level.
  EXPECT_EQ(services->LogLevel, AppSdkLogLevel::Debug);
}

}  // namespace
}  // namespace game
