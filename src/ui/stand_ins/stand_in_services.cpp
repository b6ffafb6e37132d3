/*
 * Answers for outside services with sheets, a countdown ad and saved answers. A shown ad goes from
 * its unit to StandInAd, then, if it was a rewarded one that ran to its end, through the mediation
 * to the backend, and only then are the reward and the closing raised. Consent, permission and
 * sign-in ask through StandInSheet and keep the answer in PlayerPrefs, so that it outlasts the
 * run. The registration at the end decides by backend and platform which of them the container
 * gets.
 */
#include "ui/stand_ins/stand_in_services.h"

#include <nlohmann/json.hpp>

#include "framework/services/platform_utils.h"
#include "net/settings/server_settings.h"
#include "platform/core/container.h"
#include "platform/core/json_document.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/device/clipboard.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "services/ads/ads_mediation_manager.h"
#include "services/integrations/share_service.h"
#include "services/integrations/social_sign_in.h"
#include "services/notifications/device_notifications.h"
#include "telemetry/collector/collector.h"
#include "telemetry/metrics/metric_json.h"
#include "ui/stand_ins/stand_in_ad.h"
#include "ui/stand_ins/stand_in_sheet.h"
#include "ui/stand_ins/stand_in_store.h"

namespace game {
namespace {

using protomodel::social::SocialNetwork;
using protomodel::social::SocialNetworkType;

// Shows a sheet with a button that declines and one that agrees. All but the text are terms.
Task<bool> Agrees(const char* title, std::string text, const char* no, const char* yes) {
  StandInSheet::Request request{Translate(title), std::move(text), {Translate(no), Translate(yes)}};
  // The declining button has index 0, which is also the answer of the close key, so closing the
  // sheet counts as declining.
  co_return (co_await StandInSheet::Show(std::move(request))).button == 1;
}

// Holds what the ad units share: the user, the reward parameters and the way to the backend. Units
// own it jointly, and it keeps no list of them, so there is no cycle.
class StandInMediation final : public Implements<IAdMediation> {
 public:
  explicit StandInMediation(std::shared_ptr<ICollector> collector) : _collector(std::move(collector)) {}

  void Start(const User& user) override {
    _userId = user.id;
    // Raised before Start returns, so listeners have to subscribe before they call it. The user is
    // set by then.
    Started.Raise();
  }
  void SetUserId(const std::string& id) override { _userId = id; }
  void SetPaused(bool) override {}
  std::shared_ptr<IAdUnit> CreateUnit(AdsType type) override;
  bool IsPlacementCapped(const std::string&) const override { return false; }
  void SetRewardedServerParameters(std::map<std::string, std::string> parameters) override {
    _parameters = std::move(parameters);
  }

  // Tells the game's backend of the reward, as the service's server would.
  Task<> ConfirmReward(std::string placement) {
    // Works on a copy, so the stored parameters stay as they were set. As insert leaves existing
    // keys alone, a "user_id" among the parameters wins over _userId.
    auto record = _parameters;
    record.insert({{"user_id", _userId}, {"placement", std::move(placement)}});
    // Ended() waits without throwing, and the error isn't read: Play raises the reward even if the
    // request has failed.
    co_await _collector->Ask("ads", ToMetricJson(record)).Ended();
  }

 private:
  const std::shared_ptr<ICollector> _collector;
  std::string _userId;
  std::map<std::string, std::string> _parameters;
};

// Is ready from Load until Show, which uses the ad up. The next one needs another Load.
class StandInAdUnit final : public Implements<IAdUnit> {
 public:
  StandInAdUnit(std::shared_ptr<StandInMediation> mediation, AdsType type)
      : _mediation(std::move(mediation)), _type(type) {}

  void Load() override {
    // Raises Loaded within the call, and only when the unit turns ready. A second Load before Show
    // raises nothing.
    if (!std::exchange(_isReady, true)) Loaded.Raise(AdFor(""));
  }
  bool IsReady() const override { return _isReady; }
  void Show(const std::string& placement) override { Play(placement).Forget(); }

 private:
  // Load knows no placement yet and passes an empty one. The other values depend at most on the
  // type.
  ImpressionData AdFor(const std::string& placement) const {
    return {placement, ToString(_type), "stand-in", "countdown", ToString(_type), 0.01};
  }

  Task<> Play(std::string placement) {
    // Made once, so that all events of this showing carry the same data.
    const auto impression = AdFor(placement);
    // Cleared before the first event, so that a listener of Displayed can already load the next
    // ad.
    _isReady = false;
    Displayed.Raise(impression);
    _mediation->Impression.Raise(impression);
    const auto ad = StandInAd::Play(placement);
    co_await ad.Ended();
    // A cancelled ad ends silently, with neither DisplayFailed nor Closed. Another error raises
    // DisplayFailed alone.
    if (IsCancellation(ad.Error())) co_return;
    if (ad.Error()) co_return DisplayFailed.Raise({1, MessageOf(ad.Error())}, impression);
    // Only a rewarded video that ran to its end gets here. One that was closed early, or an ad of
    // another type, raises just Closed. The backend is told before Rewarded is raised, so
    // listeners can ask it about the reward.
    if (ad.Result() && _type == AdsType::RewardedVideo) {
      co_await _mediation->ConfirmReward(placement);
      Rewarded.Raise(impression, {placement, 1});
    }
    Closed.Raise(impression);
  }

  const std::shared_ptr<StandInMediation> _mediation;
  const AdsType _type;
  bool _isReady = false;
};

// Stands outside the class because it needs the complete StandInAdUnit, which in turn needs the
// complete mediation.
std::shared_ptr<IAdUnit> StandInMediation::CreateUnit(AdsType type) { return New<StandInAdUnit>(SharedOf(this), type); }

// Either answer settles the question, as with a real consent form.
class StandInConsent final : public Implements<IAdConsent> {
 public:
  // Goes by whether the key exists, and HasAgreed by its value: a refusal is saved as 0 and gives
  // Obtained without agreement.
  ConsentStatus Status() const override {
    return PlayerPrefs::HasKey(kKey) ? ConsentStatus::Obtained : ConsentStatus::Required;
  }
  bool HasAgreed() const override { return PlayerPrefs::GetInt(kKey) != 0; }
  void Refresh(Done done) override { done({}); }
  void ShowFormIfRequired(Done done) override { Ask(std::move(done)).Forget(); }

 private:
  static constexpr auto kKey = "StandInAdConsent";

  // Calls back after the answer is saved, so the callback already reads the new status.
  Task<> Ask(Done done) {
    PlayerPrefs::SetInt(
        kKey, co_await Agrees("StandIns/ADS", Translate("StandIns/ADS_TEXT"), "StandIns/DECLINE", "StandIns/AGREE"));
    done({});
  }
};

// The stand-in ad is always there, so this service never has to step in.
class StandInOfflineAds final : public Implements<IOfflineAds> {
 public:
  void SetIntegrationEnabled(bool isEnabled) override {
    // Raised for the first enabling only. Turning the service off and on again doesn't raise it
    // once more.
    if (isEnabled && !std::exchange(_hasStarted, true)) StartCompleted.Raise("");
  }

 private:
  bool _hasStarted = false;
};

// One flag serves all placements: a request makes content ready at once, and showing any placement
// uses it up until the next request.
class StandInOfferwall final : public Implements<IOfferwall> {
 public:
  std::string Version() const override { return "stand-in"; }
  void Connect(const std::string&) override { Notices.Raise("Connected"); }
  bool IsConnected() const override { return true; }
  void SetUser(const std::string&, bool) override {}
  void RequestContent(const std::string&) override { _hasContent = true; }
  bool IsContentReady(const std::string&) const override { return _hasContent; }
  void ShowContent(const std::string& placement) override { Show(placement).Forget(); }

 private:
  Task<> Show(std::string placement) {
    _hasContent = false;
    co_await StandInSheet::Show(
        {Translate("StandIns/OFFERS"), TranslateWith("StandIns/NO_OFFERS", placement), {Translate("Common/CLOSE")}});
    // Comes when the sheet is gone, whether by its button or by the close key.
    Notices.Raise("Handle placement content dismissed");
  }

  bool _hasContent = false;
};

// Leaves the message on the clipboard, or takes it to the program for letters.
class StandInShareSheet final : public Implements<IShareSheet> {
 public:
  bool IsReady() const override { return true; }
  void Show(ShareMessage message) override { Ask(std::move(message)).Forget(); }

 private:
  Task<> Ask(ShareMessage message) {
    // The values are the indexes of the buttons in the request below, so both have to keep the
    // same order. Cancel has to stay 0, as the close key answers with that.
    enum Choice : std::size_t { Cancel, Mail, Copy };
    const auto whole = message.text + "\n" + message.url;
    StandInSheet::Request request{Translate("StandIns/SHARE"),
                                  whole,
                                  {Translate("Common/CANCEL"), Translate("StandIns/MAIL"), Translate("StandIns/COPY")}};
    const auto choice = (co_await StandInSheet::Show(std::move(request))).button;
    // The parts are escaped one by one, and the %0D%0A between them is an encoded line break that
    // puts the link on its own line.
    if (choice == Mail)
      Application::OpenUrl(Format("mailto:?subject={0}&body={1}%0D%0A{2}", EscapeForUrl(message.text),
                                  EscapeForUrl(message.text), EscapeForUrl(message.url)));
    if (choice == Copy) {
      Clipboard::SetText(whole);
      co_await StandInSheet::Show(
          {Translate("StandIns/COPIED"), Translate("StandIns/COPIED_TEXT"), {Translate("Common/CLOSE")}});
    }
    // After a copy this waits until the second sheet is closed too. A letter counts as shared once
    // its program has been called, since nothing here learns whether it was sent.
    if (message.callback) message.callback(choice == Cancel ? ShareResult::NotShared : ShareResult::Shared);
  }
};

// As on Android, the second refusal is for good.
class StandInNotificationPermission final : public Implements<INotificationPermission> {
 public:
  PermissionStatus Status() const override {
    // The answer is saved as the enumerator's number, so renumbering PermissionStatus would change
    // the meaning of saved answers. Pending is kept in memory only: a run that ends during the
    // question leaves no trace of it.
    return _isAsking ? PermissionStatus::RequestPending : static_cast<PermissionStatus>(PlayerPrefs::GetInt(kKey));
  }
  void Request() override {
    // Does nothing once the player has allowed or finally refused, nor while the sheet is open, so
    // there are never two questions at once.
    if (Status() == PermissionStatus::NotRequested || Status() == PermissionStatus::Denied) Ask().Forget();
  }

 private:
  static constexpr auto kKey = "StandInNotificationPermission";

  Task<> Ask() {
    // Has to be worked out before _isAsking is set, because Status() then says RequestPending and
    // each refusal would become a plain Denied. From NotRequested a refusal leads to Denied, and
    // from Denied to DeniedDontAskAgain.
    const auto refusal =
        Status() == PermissionStatus::Denied ? PermissionStatus::DeniedDontAskAgain : PermissionStatus::Denied;
    _isAsking = true;
    // Clears the flag also when the sheet is cancelled or fails. Otherwise the status would stay
    // pending and Request would never ask again.
    const Subscription done([this] { _isAsking = false; });
    const bool isAllowed = co_await Agrees("Settings/NOTIFICATIONS", Translate("StandIns/NOTIFICATIONS_TEXT"),
                                           "StandIns/DONT_ALLOW", "StandIns/ALLOW");
    PlayerPrefs::SetInt(kKey, static_cast<int>(isAllowed ? PermissionStatus::Allowed : refusal));
  }

  bool _isAsking = false;
};

// The same name and password always lead to the same account.
class StandInSignIn final : public Implements<ISocialSignIn> {
 public:
  StandInSignIn(SocialNetworkType network, std::shared_ptr<ICollector> collector)
      : _network(network), _key(Format("StandInSignIn{0}", network)), _collector(std::move(collector)) {}

  SocialNetworkType Network() const override { return _network; }
  bool IsSignedIn() const override { return !PlayerPrefs::GetString(_key).empty(); }
  Task<bool> SignIn(bool isSilent) override {
    // A silent sign-in never shows a sheet and only tells whether an account is saved.
    if (isSilent || IsSignedIn()) co_return IsSignedIn();
    // Asks until the backend gives a token or the player gives up. The continue below runs the
    // last part of the loop's head, so from the second round on the sheet says that the sign-in
    // failed.
    for (const char* text = "StandIns/SIGN_IN_TEXT";; text = "StandIns/SIGN_IN_FAILED") {
      const auto answer = co_await StandInSheet::Show({TranslateWith("StandIns/SIGN_IN", _network),
                                                       Translate(text),
                                                       {Translate("Common/CANCEL"), Translate("Login/SIGN_IN")},
                                                       true});
      const std::string account(Trimmed(answer.text));
      // Nothing but spaces counts as giving up, just like the first button or the close key.
      if (answer.button != 1 || account.empty()) co_return false;
      if ((co_await CredentialOf(account)).token.empty()) continue;
      // Saved only after a token has come, so a rejected entry never makes IsSignedIn true.
      PlayerPrefs::SetString(_key, account);
      co_return true;
    }
  }
  void SignOut() override { PlayerPrefs::DeleteKey(_key); }
  Task<SocialNetwork> GetCredential() override { return CredentialOf(PlayerPrefs::GetString(_key)); }

 private:
  // Has no token for a wrong password, nor without an answer.
  Task<SocialNetwork> CredentialOf(std::string account) {
    SocialNetwork credential;
    credential.networkType = _network;
    std::string_view password = account;
    // Takes the name up to the first space and leaves the rest in the view: "anna blue sky" gives
    // the name "anna" and the password "blue sky". The view points into the parameter, which lives
    // as long as the coroutine.
    credential.id = TakePart(password, ' ');
    const std::map<std::string, std::string> record{
        {"network", ToString(_network)}, {"name", credential.id}, {"password", std::string(password)}};
    const auto answer = _collector->Ask("networks", ToMetricJson(record));
    // Doesn't throw, so a failed request ends in an empty token, and SignIn asks again.
    co_await answer.Ended();
    if (!answer.Error()) credential.token = ParseJson(answer.Result()).value("token", "");
    co_return credential;
  }

  const SocialNetworkType _network;
  const std::string _key;
  const std::shared_ptr<ICollector> _collector;
};

}  // namespace

void RegisterStandInServices(ContainerBuilder& builder, const ServerSettings& backend) {
  // Registered for each backend, ahead of the early returns.
  ComponentClasses::Register<StandInSheet, StandInAd>();
  if (backend.Server() != ServerType::Local) return;
  builder.Register<StandInShareSheet>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<StandInStore>(Lifetime::Singleton).AsImplementedInterfaces();
  if (!PlatformUtils().IsMobile() || StandInUrl(backend, "").empty()) return;
  builder.Register<StandInMediation>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<StandInConsent>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<StandInOfflineAds>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<StandInOfferwall>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<StandInNotificationPermission>(Lifetime::Singleton).AsImplementedInterfaces();
  // One class serves both networks, so each needs a factory that passes its own network in.
  for (const auto network : {SocialNetworkType::GooglePlay, SocialNetworkType::Facebook})
    builder.RegisterFactory<ISocialSignIn>(Lifetime::Singleton, [network](Resolver& services) {
      return New<StandInSignIn>(network, services.Resolve<ICollector>());
    });
  RegisterVideoAds(builder);
}

}  // namespace game
