/*
 * Drives ads through the mediation port with events on one side and coroutines on the other.
 * Initialize starts the SDK unless a feature flag forbids it; the Started event then creates the
 * two ad units, hooks up their handlers and loads them. Show works only in the Ready state. An
 * interstitial is started and left alone, while a rewarded show waits until an event handler marks
 * _showData as finished or the time runs out. _showData is the one record that the handlers and
 * the waiting coroutine share, so it describes a single show at a time.
 */
#include "services/ads/ads_mediation_manager.h"

#include <regex>

#include "framework/feature_flags/feature_flags.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "net/settings/server_settings.h"
#include "platform/core/container.h"
#include "platform/core/json.h"
#include "platform/device/application.h"
#include "platform/device/device.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "services/ads/ads_consent_form.h"
#include "services/ads/ads_listeners.h"
#include "services/ads/offerwall_service.h"
#include "services/audio/audio_extensions.h"
#include "telemetry/analytics/app_sdk.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game {
namespace {

constexpr std::chrono::seconds kRetryDelay{60};
// Counted from the call that shows the ad, so the time a player spends on the consent form
// beforehand doesn't use it up.
constexpr std::chrono::seconds kLongestRewardedAd{75};
constexpr auto kTimeout = "Timeout";

const LoggerOf<AdsMediationManager> s_log;

// The whole system string has to match. "Android OS 11 / API-30 (X)" captures 30, and 30 < 31
// gives true; with API-31 the result is false. At most four digits are captured, so std::stoi
// can't overflow.
bool IsAndroidOSBelow12() {
  constexpr int kApiOfAndroid12 = 31;
  static const std::regex pattern(R"(Android\s(?:OS\s)?[\d.]+\s(?:/\s)?(?:API-(\d{1,4}))?(?:\s\(.+\))?)",
                                  std::regex::icase);
  const auto system = Device::OperatingSystem();
  std::smatch match;
  if (!std::regex_match(system, match, pattern))
    s_log.Error("Unable to match version by regex: {0}", system);
  else if (match[1].length() == 0)
    s_log.Error("Unable to convert version into int: {0}", match[1].str());
  else
    return std::stoi(match[1]) < kApiOfAndroid12;
  // A system whose API level can't be read counts as an old one, and its ads hang on the flag for
  // old systems.
  return true;
}

// An active flag turns ads off. Each group of devices has its own flag, so ads can be stopped for
// one group without touching the others.
std::string GetFeatureFlagId() {
  if (Application::Platform() == RuntimePlatform::IPhone) return "feature_videoAds_ios_disabled";
  return IsAndroidOSBelow12() ? "feature_videoAds_android_below_android12_disabled"
                              : "feature_videoAds_android_disabled";
}

// Android silences the game by itself while an ad plays.
void MuteGameOnIPhone(bool isMuted) {
  // The handlers for Displayed and Closed call this as a pair, so a mute that starts with the ad
  // is lifted when it closes.
  if (Application::Platform() != RuntimePlatform::IPhone) return;
  for (const auto bus : {AudioBus::Music, AudioBus::VFX}) AudioVolumeHelper::Mute(bus, isMuted);
}

}  // namespace

void AdReward::Visit(Fields& fields) {
  fields("name", name);
  fields("amount", amount);
}

AdsMediationManager::AdsMediationManager(std::shared_ptr<IAdMediation> mediation, std::shared_ptr<IAdConsent> consent,
                                         std::shared_ptr<IConsentForm> consentForm,
                                         std::shared_ptr<OfflineAdsListener> offlineAds,
                                         std::shared_ptr<IFeatureFlags> featureFlags,
                                         std::shared_ptr<ServerSettings> settings)
    : _mediation(std::move(mediation)),
      _consent(std::move(consent)),
      _consentForm(std::move(consentForm)),
      _offlineAds(std::move(offlineAds)),
      _featureFlags(std::move(featureFlags)),
      _settings(std::move(settings)) {
  // Subscribed before anything can call Start, so neither outcome of it is missed. The events of
  // the ad units have to wait for OnStarted, which creates the units.
  On(_mediation->Started, [this] { OnStarted(); });
  On(_mediation->StartFailed, [this](const AdError& error) { OnStartFailed(error); });
  On(_mediation->Impression, [this](const ImpressionData& data) {
    s_log.Information("OnImpressionDataReady ready data. Has data={0}. Data={1}", true, data);
    ImpressionDataReady.Raise(data);
  });
  On(Application::Pauses(), [this](bool isPaused) { _mediation->SetPaused(isPaused); });
}

void AdsMediationManager::Initialize() {
  // Calls made while the SDK is starting, ready or disabled do nothing. A retry gets through
  // because OnStartFailed has put the state back.
  if (_state == State::NotStarted) StartSdk();
}

void AdsMediationManager::Dispose() {
  // The handlers capture this, so they are detached first. The token then ends the waits of
  // RetryLater and PlayRewardedAd.
  _subscriptions.clear();
  _end.Cancel();
}

// The flag is read again on each attempt, so it can still stop a retry. Once the state is
// Disabled, nothing here leads out of it.
void AdsMediationManager::StartSdk() {
  if (_featureFlags->IsActive(GetFeatureFlagId())) {
    _state = State::Disabled;
    return s_log.Information("Ads sdk initialization will be skipped because feature was disabled by feature flag");
  }
  // Set before Start, because an event raised within that call would otherwise have its new state
  // overwritten.
  _state = State::Starting;
  s_log.Information("Ads sdk initialization started");
  const auto profile = MetaServer::Profile();
  _mediation->Start({profile->Id(), _consent->HasAgreed(), profile->gameInfo.OrEmpty().priceOfPurchases});
}

void AdsMediationManager::OnStarted() {
  s_log.Information("Ads sdk initialization complete");
  _state = State::Ready;
  _rewardedAd = _mediation->CreateUnit(AdsType::RewardedVideo);
  _interstitialAd = _mediation->CreateUnit(AdsType::Interstitial);
  // The handlers are in place before the first Load, so that its result reaches them. A failed
  // load that nobody heard would never be retried.
  ListenToRewardedAd();
  ListenToInterstitial();
  _interstitialAd->Load();
  _rewardedAd->Load();
}

void AdsMediationManager::OnStartFailed(const AdError& error) {
  s_log.Warning("Ads sdk initialization failed. Will retry after {0} seconds. ErrorCode: {1} Message: {2}",
                kRetryDelay.count(), error.code, error.message);
  // Initialize acts only in this state, so without the reset the retry would do nothing. Until the
  // SDK is ready, Show returns false.
  _state = State::NotStarted;
  RetryLater([this] { Initialize(); }).Forget();
}

// These handlers are the other half of PlayRewardedAd: DisplayFailed, Rewarded and Closed set the
// finished flag that it waits for, and each also asks for the next ad.
void AdsMediationManager::ListenToRewardedAd() {
  On(_rewardedAd->Loaded, [this](const ImpressionData& ad) {
    s_log.Information("OnRewardedAdLoaded With AdInfo {0}", ad);
    AvailabilityUpdated.Raise(true);
  });
  On(_rewardedAd->LoadFailed, [this](const AdError& error) {
    s_log.Information("OnRewardedAdLoadFiled. Error {0}", error);
    AvailabilityUpdated.Raise(false);
    // The delay keeps a device without a connection from going round in a tight loop of loads and
    // failures.
    RetryLater([this] { _rewardedAd->Load(); }).Forget();
  });
  On(_rewardedAd->Displayed, [](const ImpressionData& ad) {
    s_log.Information("OnRewardedAdDisplayed With AdInfo {0}", ad);
    MuteGameOnIPhone(true);
  });
  On(_rewardedAd->DisplayFailed, [this](const AdError& error, const ImpressionData& ad) {
    s_log.Information("OnRewardedAdDisplayFailed With Error {0} and AdInfo {1}. PlacementId={2} isFinished={3}", error,
                      ad, _showData.placementId, _showData.finished);
    // Only a show that is still open counts as a failure. After a timeout, finished is already
    // true, so a late event leaves the counter alone. The result stays false, and the player gets
    // no reward.
    if (!std::exchange(_showData.finished, true)) ++_watchFailCounter;
    _rewardedAd->Load();
  });
  On(_rewardedAd->Clicked, [](const ImpressionData& ad) {
    s_log.Information("OnRewardedAdClicked With Placement {0} and AdInfo {1}", ad.Placement, ad);
  });
  On(_rewardedAd->InfoChanged,
     [](const ImpressionData& ad) { s_log.Information("OnRewardedAdInfoChanged With AdInfo {0}", ad); });
  On(_rewardedAd->Rewarded, [this](const ImpressionData& ad, const AdReward& reward) { OnRewarded(ad, reward); });
  On(_rewardedAd->Closed, [this](const ImpressionData& ad) {
    s_log.Information("OnRewardedAdClosed With AdInfo {0}. PlacementId={1} isFinished={2}", ad, _showData.placementId,
                      _showData.finished);
    MuteGameOnIPhone(false);
    _rewardedAd->Load();
    // The result is left as it is: true if Rewarded came before, false if the player closed the ad
    // early.
    _showData.finished = true;
  });
}

// Nobody waits for an interstitial, so these handlers leave _showData alone. The next ad is
// requested as soon as one is displayed or fails to display.
void AdsMediationManager::ListenToInterstitial() {
  const auto logAs = [](const char* text) { return [text](const ImpressionData& ad) { s_log.Information(text, ad); }; };
  On(_interstitialAd->Loaded, logAs("OnInterstitialAdLoaded: {0}"));
  On(_interstitialAd->Clicked, logAs("OnInterstitialAdClicked: {0}"));
  On(_interstitialAd->Closed, logAs("OnInterstitialAdClosed: {0}"));
  On(_interstitialAd->InfoChanged, logAs("OnInterstitialAdInfoChanged: {0}"));
  On(_interstitialAd->LoadFailed, [this](const AdError& error) {
    s_log.Information("OnInterstitialAdLoadFailed: {0}", error);
    RetryLater([this] { _interstitialAd->Load(); }).Forget();
  });
  On(_interstitialAd->Displayed, [this](const ImpressionData& ad) {
    s_log.Information("OnInterstitialAdDisplayed: {0}", ad);
    _interstitialAd->Load();
  });
  On(_interstitialAd->DisplayFailed, [this](const AdError& error, const ImpressionData& ad) {
    s_log.Information("OnInterstitialAdDisplayFailed: {0}. Error: {1}", ad, error);
    _interstitialAd->Load();
  });
}

void AdsMediationManager::OnRewarded(const ImpressionData& ad, const AdReward& reward) {
  s_log.Information("OnRewardedAdRewarded With Placement {0} and AdInfo {1} Reward {2}", ad.Placement, ad,
                    ToJson(reward));
  // A report without revenue keeps the value already recorded, which is 0 at the start of a show.
  _showData.revenue = ad.Revenue.value_or(_showData.revenue);
  // A wrong placement doesn't cost the player the reward. The mismatch is only logged and, through
  // errorHappen, added to the analytics. It is logged as an error if the network is named,
  // otherwise as a warning.
  if (ad.Placement != _showData.placementId) {
    _showData.errorHappen = "OnRewardedAdRewarded but placement didn't match with requested.";
    s_log.Write(ad.AdNetwork.empty() ? LogLevel::Warning : LogLevel::Error, nullptr,
                "{0} Giving reward to user. IS placement: {1} Expecting placement: {2}", _showData.errorHappen,
                ad.Placement, _showData.placementId);
  }
  _showData.finished = true;
  _showData.result = true;
  _rewardedAd->Load();
}

// The action is taken by value because it has to outlive the caller, which doesn't wait for this
// task.
Task<> AdsMediationManager::RetryLater(std::function<void()> action) {
  co_await Delay(kRetryDelay, _end.Token());
  action();
}

// The disabled state outranks everything, even offline ads. Offline ads in turn count for either
// type, whatever the units have loaded.
bool AdsMediationManager::IsAdAvailable(AdsType adType) {
  if (_state == State::Disabled) {
    s_log.Warning("[IsAdAvailable] ff is disabled");
    return false;
  }
  if (_offlineAds->HasAds()) return true;
  if (adType != AdsType::RewardedVideo && adType != AdsType::Interstitial) throw ArgumentOutOfRangeException("adType");
  const auto& ad = adType == AdsType::RewardedVideo ? _rewardedAd : _interstitialAd;
  // The units are null until OnStarted creates them, which reads as not available.
  return ad && ad->IsReady();
}

Task<bool> AdsMediationManager::Show(WatchAdParams watchAdParams) {
  if (_state != State::Ready) {
    s_log.Error("Show failed: Ad manager not initialized");
    co_return false;
  }
  // Asked again here, since an ad that was ready when the caller looked may be gone by now.
  bool result = IsAdAvailable(watchAdParams.adType);
  if (result && watchAdParams.adType == AdsType::Interstitial) {
    result = ShowInterstitial(watchAdParams.placementId);
  } else if (result) {
    result = co_await ShowRewardedVideo(std::move(watchAdParams));
    // Raised for each rewarded show that counts as watched, including those excused for a capped
    // placement or a timeout. Interstitials don't count.
    if (result) MetaServer::ModifyClientInfo([](auto& clientInfo) { ++clientInfo.viewedAdsCount; });
  }
  s_log.Information("Show result: {0}", result);
  co_return result;
}

// True means only that the ad was requested. If it then fails to display, the DisplayFailed
// handler loads another and the caller isn't told.
bool AdsMediationManager::ShowInterstitial(const std::string& placementId) {
  if (_mediation->IsPlacementCapped(placementId)) {
    s_log.Information("ShowInterstitial is placement= {0} is capped.", placementId);
    return false;
  }
  s_log.Information("ShowInterstitial started");
  _interstitialAd->Show(placementId);
  s_log.Information("ShowInterstitial finished");
  return true;
}

Task<bool> AdsMediationManager::ShowRewardedVideo(WatchAdParams params) {
  if (_settings->Server() == ServerType::Beta) {
    s_log.Error("The environment {0} has no name for the confirmation of rewards", _settings->Server());
    co_return false;
  }
  // Replaces the whole record, so that no result, error or revenue of the previous show leaks into
  // this one. It must happen before the ad is shown, since the handlers write here.
  _showData = {.placementId = params.placementId, .finished = false};
  s_log.Information("ShowInternal.showRewardedVideo started");
  co_await _consentForm->TryShow();
  // The user and the parameters have to be set before the ad is shown, so that they belong to this
  // show and its item.
  _mediation->SetUserId(MetaServer::Profile()->Id());
  _mediation->SetRewardedServerParameters({{"env", _settings->GetEnvironmentName()}, {"item_id", params.itemId}});
  co_await PlayRewardedAd(params.placementId);

  const auto show = _showData;
  if (show.result) {
    if (!show.errorHappen.empty()) params.analyticParams.emplace_back("errorHappen", show.errorHappen);
    // The exchange reports the failures since the last watched ad and starts again from 0. After
    // two failed displays, the next watched ad reports 2 and the one after it 0. A show without a
    // result keeps the count.
    ZellAnalytics::AdsWatched(std::exchange(_watchFailCounter, 0), params.placementId, show.revenue,
                              params.analyticParams);
  }
  s_log.Information("ShowInternal.showRewardedVideo finished {0}",
                    show.errorHappen == kTimeout ? Format("by timeout {0}", kLongestRewardedAd.count())
                    : show.errorHappen.empty()   ? "without timeout"
                                                 : show.errorHappen);
  co_return show.result;
}

// The player isn't to blame for a capped placement or an ad that never ends, so both count as watched.
Task<> AdsMediationManager::PlayRewardedAd(std::string placementId) {
  std::string excuse = Format("Ads placement {0} is capped.", placementId);
  if (!_mediation->IsPlacementCapped(placementId)) {
    _rewardedAd->Show(placementId);
    // When a handler has finished the show, its result stands and the excuse is dropped.
    if (co_await WaitUntil([&] { return _showData.finished; }, kLongestRewardedAd, _end.Token())) co_return;
    excuse = kTimeout;
  }
  // Marking the show as finished also keeps a late DisplayFailed from counting as a failure. The
  // revenue falls back to 0.
  _showData = {.placementId = placementId, .finished = true, .result = true, .errorHappen = excuse};
}

void RegisterVideoAds(ContainerBuilder& builder) {
  builder.Register<AdsConsentForm>(Lifetime::Singleton).As<IConsentForm>();
  builder.Register<OfflineAdsListener>(Lifetime::Singleton);
  // Both interfaces lead to the same object.
  builder.Register<AdsMediationManager>(Lifetime::Singleton).As<IAdsManager>().As<IViewedAdsProvider>();
  builder.Register<AdsImpressionsListener>(Lifetime::Singleton);
  builder.Register<OfferwallService>(Lifetime::Singleton).As<IOfferwallService>();
}

void StartVideoAds(Resolver& services) {
  // The mediation port stands for the whole set: without it, none of these services is resolved.
  if (!services.IsRegistered(Type::Of<IAdMediation>())) return;
  // Goes first because the manager consults this listener whenever it is asked about availability.
  services.Resolve<OfflineAdsListener>()->Initialize();
  services.Resolve<IAdsManager>()->Initialize();
  services.Resolve<AdsImpressionsListener>()->Initialize();
  services.Resolve<IOfferwallService>()->Initialize({}).Forget();
}

}  // namespace game
