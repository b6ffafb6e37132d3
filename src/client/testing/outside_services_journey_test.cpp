// Settings, telemetry, ads and notifications in the whole client, with the stand-ins of their outside services.
#include <gmock/gmock.h>

#include <nlohmann/json.hpp>
#include <sstream>

#include "backend/backend.h"
#include "client/testing/battle_journey.h"
#include "framework/locators/global_services.h"
#include "framework/state_machine/state_runner.h"
#include "meta/server/meta_server.h"
#include "platform/audio/mixer.h"
#include "platform/audio/sound.h"
#include "platform/device/application.h"
#include "platform/device/clipboard.h"
#include "platform/device/device.h"
#include "platform/storage/files.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "services/ads/ad_ports.h"
#include "services/integrations/share_service.h"
#include "services/integrations/web_pages.h"
#include "services/notifications/device_notifications.h"
#include "services/notifications/notification_controller.h"
#include "services/notifications/notifications_tools.h"
#include "services/notifications/push_messaging.h"
#include "services/settings/settings_controller.h"
#include "simulation/flow/players.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/squad.h"
#include "telemetry/analytics/battle_analytics.h"
#include "telemetry/analytics/payment_records.h"
#include "telemetry/analytics/purchase_analytics.h"
#include "telemetry/analytics/zell_analytics.h"
#include "telemetry/attribution/attribution.h"
#include "telemetry/attribution/attribution_sdk.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/notification_request_state.h"
#include "ui/routes/progress_states.h"
#include "ui/stand_ins/stand_in_sheet.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using namespace ::testing;
using Json = nlohmann::ordered_json;

// Reads what the outside services have received and gathers the events that the client sends. The
// first shows what arrived at a service, the second what was sent at all, whichever service it was
// for.
class OutsideServicesTest : public BattleJourney {
 protected:
  // The values of a key in the records that a service has received.
  std::vector<std::string> Received(const std::string& service, const std::string& key) {
    // Each line is one JSON record. Records without the key are skipped and the rest keep their
    // order. Strings come bare and other values as JSON text, so the number 7 gives "7".
    std::vector<std::string> values;
    std::istringstream lines(StandIn().Outside().Received(service));
    for (std::string line; std::getline(lines, line);)
      if (const auto record = Json::parse(line); record.contains(key))
        values.push_back(record[key].is_string() ? record[key].get<std::string>() : record[key].dump());
    return values;
  }

  // Reads all records anew at each check, since they may arrive some time after the action that
  // causes them.
  void UntilReceived(const std::string& service, const std::string& key, const std::string& value) {
    Until([&] { return std::ranges::count(Received(service, key), value) > 0; }, value + " at " + service);
  }

  // Lets the client go on until the task is done and only then reads its result. A task that waits
  // for a click must get it before this call.
  template <class T>
  T ResultOf(const Task<T>& task) {
    Until([&] { return task.IsDone(); }, "the end of the task");
    return task.Result();
  }

  std::vector<std::pair<std::string, AnalyticsProperties>> _events;
  // Declared after _events, and so destroyed before it: the callback can't reach a vector that is
  // gone. Events add up over a test, and one that counts them for a single step clears them first.
  const Subscription _sends =
      ZellAnalytics::Sends().Subscribe([this](const std::string& name, const AnalyticsProperties& properties) {
        _events.emplace_back(name, properties);
      });
};

TEST_F(OutsideServicesTest, MusicPlaysAndAVolumeActsAtOnceAndSurvivesARestart) {
  // Overwritten at each start of the same sound, so after the restart it holds the later volume.
  std::map<std::string, float> volumes;  // of the music, when the sound began
  // Subscribed before Start, because the preloader's music begins during it.
  const auto starts = Sound::Starts().Subscribe(
      [&](const std::string& path, const Vector3&) { volumes[path] = Mixer::BusVolume("Music"); });
  Start();
  EXPECT_THAT(volumes, Contains(Pair("event:/MUSIC/Preloader", 0.8f)));
  EXPECT_FLOAT_EQ(Mixer::BusVolume("Music"), 0.8f);

  SettingsController::SetMusicVolume(0.3f);
  // 7 and the 0 below lie outside the ranges. After the restart they must read as 1 for the VFX
  // bus and 0.01 for the mouse.
  SettingsController::SetSfxVolume(7);
  SettingsController::SetMousePanModifier(0);
  EXPECT_FLOAT_EQ(Mixer::BusVolume("Music"), 0.3f);
  // Moves the bus away from the setting. Without this, 0.3 after the restart could be a remnant in
  // the mixer and wouldn't prove that the setting was stored.
  Mixer::SetBusVolume("Music", 1);
  Restart();
  EXPECT_FLOAT_EQ(volumes["event:/MUSIC/Preloader"], 0.3f);
  EXPECT_FLOAT_EQ(Mixer::BusVolume("Music"), 0.3f);
  EXPECT_FLOAT_EQ(Mixer::BusVolume("VFX"), 1);
  EXPECT_FLOAT_EQ(SettingsController::MousePanModifier(), 0.01f);
}

TEST_F(OutsideServicesTest, EveryKindOfControlIsHeardOnce) {
  Start({.player = "veteran"});
  int clicks = 0;
  // Counts only the click sound; other sounds add 0.
  const auto starts =
      Sound::Starts().Subscribe([&](const std::string& path, const Vector3&) { clicks += path == "event:/UI/Click"; });
  // An empty name closes what is open instead of clicking. The order matters, as each control has
  // to be within reach after the steps before it.
  for (const std::string control : {"BattleButton", "Training/Available", "", "", "RatingRoadButton", "NationsTab", "",
                                    "SettingsButton", "Slider", "Dropdown", "Dropdown", ""}) {
    control.empty() ? Close() : Click(control);
    // Gives a second, unwanted sound the time to be heard before the count is taken.
    Wait(100ms);
    // Takes the count and sets it back to 0, so that each control is judged by itself.
    EXPECT_EQ(std::exchange(clicks, 0), 1) << control;
  }
}

TEST_F(OutsideServicesTest, ABattleHasItsMusicAndFillsItsRecord) {
  std::vector<std::string> sounds;
  const auto starts =
      Sound::Starts().Subscribe([&](const std::string& path, const Vector3&) { sounds.push_back(path); });
  Start({.player = "veteran"});
  StartBattle();
  Wait(2s);
  EXPECT_THAT(sounds, Contains("event:/MUSIC/Coastlane"));
  // Looked at again after the squads are disbanded, so this has to be the live record and not a
  // copy.
  const auto& record = BattleAnalytics::BattleStats();
  for (const auto& card : MetaServer::Profile()->GetCurrentDeckCards()) EXPECT_TRUE(record.deck.contains(card)) << card;
  EXPECT_GT(record.avgZoom, 0);

  // Disbanding all of the player's squads ends their lives without waiting for the enemy, so that
  // a lifetime above 0 can appear in the record.
  simulation::DisbandCommand disband;
  const auto player = Game().LocalPlayers().front();
  // Goes through the squads of both sides, hence the comparison of the owner.
  for (const auto [entity, squad, owner] : Frame().Filter<simulation::Squad, simulation::PlayerComponent>())
    if (owner.value == player) disband.selected.push_back(entity);
  Game().SendCommand(player, disband);
  Wait(1s);
  EXPECT_THAT(record.deck, Contains(Pair(_, Field(&BattleAnalytics::CardStatsData::totalLifetime, Gt(0)))));
  LeaveBattle();
}

// Sends events as soon as it is made, which start-up does before the login.
class EarlySender final : public Implements<IDeviceNotifications> {
 public:
  // Two windows with an event between them: the names show whether the order is kept, and the
  // event in the middle shows which service gets which kind.
  EarlySender() {
    ZellAnalytics::ShowWindow("first", "", "uiWindow");
    ZellAnalytics::EngagementEvent(EngagementEvents::firstShopVisit);
    ZellAnalytics::ShowWindow("second", "", "uiWindow");
  }

 private:
  void Post(DeviceNotification) override {}
  void Cancel(int) override {}
  void CancelAll() override {}
  const std::vector<DeviceNotification>& Pending() const override { return _none; }
  // Pretends that a notification has opened the game. Its data isn't JSON, and the launch must
  // report it as it stands.
  std::optional<DeviceNotification> Opener() const override { return DeviceNotification{.data = "plain text"}; }

  std::vector<DeviceNotification> _none;
};

TEST_F(OutsideServicesTest, EarlyEventsReachTheirServicesInOrderBeforeTheLaunch) {
  Start({.isPhone = true, .services = [](ContainerBuilder& builder) {
           builder.Register<EarlySender>(Lifetime::Singleton).AsImplementedInterfaces();
         }});
  // Each service is waited for by itself, since one may have the launch before another has.
  // launchAnyTime is the last of the expected events, so the earlier ones are there once it is.
  UntilReceived("queue", "eventName", "launchAnyTime");
  UntilReceived("analytics", "event", "launchAnyTime");
  UntilReceived("attribution", "event", "launchAnyTime");

  EXPECT_THAT(Received("queue", "screenName"), ElementsAre("first", "second"));
  // The services get different choices of events: the queue does without firstShopVisit, analytics
  // gets it and the windows too, and attribution gets it without the windows.
  EXPECT_THAT(Received("queue", "eventName"), Not(Contains("firstShopVisit")));
  EXPECT_THAT(Received("queue", "launchTypeId"), ElementsAre("plain text"));
  auto firstEvents = Received("analytics", "event");
  std::erase(firstEvents, "offerReceived");  // The first offer may come before the launch.
  // Later events don't matter. Were there fewer than five, resize would add empty strings and the
  // comparison below would fail.
  firstEvents.resize(5);
  EXPECT_THAT(firstEvents, ElementsAre("show", "firstShopVisit", "show", "launchFirstTime", "launchAnyTime"));
  // The first record belongs to the first window. It has 25 parameters, and its own screenName is
  // not among them.
  const auto parameters = Json::parse(Received("analytics", "values")[0]);
  EXPECT_EQ(parameters.size(), 25);
  EXPECT_FALSE(parameters.contains("screenName")) << "what is common to all events comes first";
  EXPECT_THAT(Received("attribution", "event"), ElementsAre("firstShopVisit", "launchFirstTime", "launchAnyTime"));

  // The token must have reached the profile first, as the check below looks for its text.
  Until([] { return !MetaServer::Profile()->clientInfo->notificationTokens.empty(); }, "the push token");
  // Opening the support sends the logs, which puts their content into the queue's records as well.
  GlobalServices::Get<IContactSupportFacade>()->OpenUniversalContactSupport();
  UntilReceived("queue", "eventName", "sendLogs");
  const std::string token = MetaServer::Profile()->clientInfo->notificationTokens[0];
  // Searches the client's log and everything sent to the queue together, so a secret that reached
  // either of them fails the test.
  EXPECT_THAT(Log() + StandIn().Outside().Received("queue"),
              AllOf(Not(HasSubstr(token)), Not(HasSubstr("PRIVATE KEY")), Not(HasSubstr("Bearer"))));
}

TEST_F(OutsideServicesTest, TheBackendCanAskForAPlayersLogs) {
  Start({.config = R"({"featureFlags": {"feature_sendLogs_afterNextLogin_enabled": {"isEnabled": true}}})"});
  // Searches the raw text, since the reason may stand anywhere in a record.
  Until([&] { return StandIn().Outside().Received("queue").find("FeatureFlagWasEnabled") != std::string::npos; },
        "the logs");
}

TEST_F(OutsideServicesTest, NothingIsReportedOfWhoHasNotAcceptedThePrivacyPolicy) {
  // Start must neither answer the questions nor wait for the menu, or the policy would be accepted
  // before the test looks.
  Start({.answersFirstQuestions = false, .endsInMenu = false});
  Expect("AcceptTermsButton");
  Wait(60s);  // after which a start counts as too long
  EXPECT_THAT(Received("queue", "eventName"), IsEmpty());
  Click("AcceptTermsButton");
  Expect("OldOrNewUserView");
  // The report of the slow start was held back and not dropped: it arrives once the policy is
  // accepted.
  UntilReceived("queue", "eventName", "sendLogs");
}

// Says that there is no network and keeps the customer's id, so that a test can see the link being
// made all the same.
class AttributionWithoutNetwork final : public Implements<IAttributionSdk> {
 public:
  std::string customer;

 private:
  bool IsReachable() const override { return false; }
  void Start(const std::string&) override {}
  std::string InstallationId() override { return "phone"; }
  void SetCustomerUserId(const std::string& userId) override { customer = userId; }
  void SendEvent(const std::string&, const Values&) override {}
};

TEST_F(OutsideServicesTest, AnInstallationThatIsOfflineIsLinkedAndNotWaitedFor) {
  // Made outside the container, so that the test can read what the client has told it.
  const auto sdk = New<AttributionWithoutNetwork>();
  Start({.isPhone = true,
         .services = [&](ContainerBuilder& builder) { builder.RegisterInstance<IAttributionSdk>(sdk); }});
  EXPECT_EQ(sdk->customer, MetaServer::Profile()->Id());
  // The response has to be there although no answer can come from the network; its text gives the
  // reason.
  const auto& response = GlobalServices::Get<AttributionData>()->ConversionDataResponse;
  ASSERT_TRUE(response);
  EXPECT_EQ(response->Text, "internet not reachable");
}

TEST_F(OutsideServicesTest, AnInvitationOfAFriendBringsAReward) {
  Start({.isPhone = true, .answersFirstQuestions = false});
  // The invitation's page is visited before the guest logs in, so the client has to connect the
  // visit with the account later.
  StandIn().Outside().Page("/page/invite");
  Click("AcceptTermsButton");
  Click("GuestLogin");
  Click("GuestConfirm");
  Expect("MetaMainUIWindow");
  Until([] { return !MetaServer::Profile()->collectedOneTimeRewards.empty(); }, "the gift for answering the call");
}

TEST_F(OutsideServicesTest, OnlyAnAdThatIsWatchedToItsEndEarnsTheReward) {
  Start({.isPhone = true});
  const auto ads = GlobalServices::Get<IAdsManager>();
  const WatchAdParams request{.placementId = "shop", .itemId = "quest_7"};

  // The task is kept and not awaited yet, because it can't end before the clicks on the consent
  // and on the corner.
  const auto closed = ads->Show(request);
  ClickText("Agree");
  // Closing the ad early gives false, and the service gets no record of a reward.
  Click("Corner/Close");
  EXPECT_FALSE(ResultOf(closed));
  EXPECT_THAT(Received("ads", "item_id"), IsEmpty());

  // Nothing is clicked this time, so the ad runs to its end. If the consent were asked for again,
  // the wait would fail.
  EXPECT_TRUE(ResultOf(ads->Show(request)));  // The consent isn't asked for again.
  EXPECT_THAT(Received("ads", "item_id"), ElementsAre("quest_7"));
  // An interstitial gives true before it is closed, yet it counts neither as adsWatched nor as a
  // viewed ad: both stay at 1 from the rewarded one.
  EXPECT_TRUE(ResultOf(ads->Show({.placementId = "after_battle", .adType = AdsType::Interstitial})));
  Click("Corner/Close");
  EXPECT_THAT(_events, Contains(testing::Key("adsWatched")).Times(1));
  EXPECT_EQ(GlobalServices::Get<IViewedAdsProvider>()->ViewedAdsCount(), 1);
}

// Has no ad until it is told so.
class EmptyMediation final : public Implements<IAdMediation, IAdUnit> {
 public:
  // Read at the next Load. Setting it doesn't make a unit ready by itself.
  bool hasAd = false;
  int loads = 0;
  // What the latest Start has handed over.
  User user;

 private:
  void Start(const User& present) override {
    user = present;
    Started.Raise();
  }
  void SetUserId(const std::string&) override {}
  void SetPaused(bool) override {}
  // Is its own unit for rewarded videos, so that loads counts only those. Other types get a
  // separate unit, which stays without an ad. SharedOf needs an object that is already held by a
  // shared pointer, as New makes it.
  std::shared_ptr<IAdUnit> CreateUnit(AdsType type) override {
    return type == AdsType::RewardedVideo ? SharedOf(this) : New<EmptyMediation>();
  }
  bool IsPlacementCapped(const std::string&) const override { return false; }
  void SetRewardedServerParameters(std::map<std::string, std::string>) override {}
  void Load() override {
    ++loads;
    // Set before the event is raised, so that a listener who asks IsReady at once gets the new
    // answer.
    _isReady = hasAd;
    hasAd ? Loaded.Raise({}) : LoadFailed.Raise({509, "no fill"});
  }
  bool IsReady() const override { return _isReady; }
  // Never reports an end, so nobody may wait for the result of an ad shown here.
  void Show(const std::string&) override {}

  bool _isReady = false;
};

TEST_F(OutsideServicesTest, OnlyWhoHasAgreedHasConsentedToPersonalAds) {
  for (const std::string answer : {"Decline", "Agree"}) {
    // New for each answer, so that the second round can't see the consent of the first.
    const auto mediation = New<EmptyMediation>();
    mediation->hasAd = true;
    Start({.isPhone = true,
           .services = [&](ContainerBuilder& builder) { builder.RegisterInstance<IAdMediation>(mediation); }});
    // Only the question about consent matters here. The result is dropped, as this mediation never
    // ends an ad.
    GlobalServices::Get<IAdsManager>()->Show({.placementId = "shop"}).Forget();
    ClickText(answer);
    ExpectGone("Sheet");
    // The answer has to be stored: the mediation is judged by the user it is given when the client
    // starts again.
    Restart();
    EXPECT_EQ(mediation->user.hasConsented, answer == "Agree");
  }
}

TEST_F(OutsideServicesTest, AFailedLoadIsTriedAgainAfterAMinute) {
  const auto mediation = New<EmptyMediation>();
  Start({.isPhone = true,
         .services = [&](ContainerBuilder& builder) { builder.RegisterInstance<IAdMediation>(mediation); }});
  const auto ads = GlobalServices::Get<IAdsManager>();
  // Without an ad, Show ends with false instead of waiting for one.
  EXPECT_FALSE(ResultOf(ads->Show({.placementId = "shop"})));
  mediation->hasAd = true;
  // One second more than the minute after which a failed load is repeated.
  Wait(61s);
  EXPECT_TRUE(ads->IsAdAvailable(AdsType::RewardedVideo));
  // The failed load and its repetition. Show must not have caused a third.
  EXPECT_EQ(mediation->loads, 2);
}

TEST_F(OutsideServicesTest, EveryButtonOfASheetAnswersExactlyOnce) {
  Start();
  const std::vector<std::string> buttons = {"Cancel", "Decline", "Later", "Buy"};
  for (std::size_t i = 0; i < buttons.size(); ++i) {
    // The last argument asks for a text field. The answer carries the index of the button and the
    // typed text, so "Later" gives 2 and "Ada".
    const auto sheet = StandInSheet::Show({"Store", "A pack of tokens", buttons, true});
    Click("Field");
    Type("Ada");
    ClickText(buttons[i]);
    const auto answer = ResultOf(sheet);
    EXPECT_EQ(answer.button, i);
    EXPECT_EQ(answer.text, "Ada");
    ExpectGone("Field");
  }
  for (const auto& [button, expected] : {std::pair("First", ShareResult::NotShared), {"Second", ShareResult::Shared}}) {
    // A list and not a single value, since a second call of the callback would otherwise go
    // unnoticed.
    std::vector<ShareResult> results;
    GlobalServices::Get<IShareService>()->Share({"Join me", "link", [&](auto result) { results.push_back(result); }});
    Click(button, 2);
    ExpectGone(button);
    EXPECT_THAT(results, ElementsAre(expected));
  }
}

TEST_F(OutsideServicesTest, AnInvitationGoesIntoALetterOrToTheClipboard) {
  Start();
  std::vector<ShareResult> results;
  std::vector<std::string> copies;
  const auto onCopy = Clipboard::Copies().Subscribe([&](const std::string& text) { copies.push_back(text); });
  // One way out each: giving up, a letter and the clipboard. Only the first counts as not shared.
  for (const auto* const button : {"Cancel", "E-mail", "Copy"}) {
    GlobalServices::Get<IShareService>()->Share(
        {"Fight & win!", "https://example.com/invite", [&](auto result) { results.push_back(result); }});
    ClickText(button);
  }
  // Only copying shows this message, and it is closed before the results are counted.
  Expect("TitleText", "Copied");
  ClickText("Close");
  Until([&] { return results.size() == 3; });
  EXPECT_THAT(results, ElementsAre(ShareResult::NotShared, ShareResult::Shared, ShareResult::Shared));
  // Only the letter opens a link. Its text is escaped, with %20 for a space and %26 for the
  // ampersand, which would otherwise begin a new field; the line break becomes %0D%0A. The
  // clipboard gets the plain text with a single \n.
  EXPECT_THAT(OpenedLinks(), ElementsAre("mailto:?subject=Fight%20%26%20win%21&body=Fight%20%26%20win%21%0D%0A"
                                         "https%3A%2F%2Fexample.com%2Finvite"));
  EXPECT_THAT(copies, ElementsAre("Fight & win!\nhttps://example.com/invite"));
}

TEST_F(OutsideServicesTest, RemindersFollowThePlayersChoiceAndTheFocus) {
  Start({.player = "veteran",
         .isPhone = true,
         .config = R"({"pushNotifications": [{"id": "back", "type": "GameLogin", "addedTime": 60}]})"});
  const auto controller = GlobalServices::Get<INotificationController>();
  // Reminders are planned when the game loses the focus and withdrawn when it returns. The count
  // is taken in between, and each call leaves the game in the foreground with nothing pending.
  const auto pendingInBackground = [] {
    Application::Focuses().Raise(false);
    const auto count = GlobalServices::Get<IDeviceNotifications>()->Pending().size();
    Application::Focuses().Raise(true);
    EXPECT_THAT(GlobalServices::Get<IDeviceNotifications>()->Pending(), IsEmpty());
    return count;
  };
  const auto ask = [] {
    return RunNotificationEnableRequestState(*GlobalServices::Get<IStateRunner>(), GlobalServices::Get<Resolver>(),
                                             NotificationEnableRequestTrigger::Login);
  };
  // Before the player has agreed, leaving the game plans nothing.
  EXPECT_EQ(pendingInBackground(), 0);

  const auto invitation = ask();
  // Two questions follow each other: the game's own invitation, then the permission.
  Click("Accept");
  ClickText("Allow");
  Until([&] { return controller->IsNotificationEnabled() && invitation.IsDone(); });
  EXPECT_GT(pendingInBackground(), 0);

  // Plans the login reminder without a loss of focus. The configuration has one entry of the type
  // GameLogin, hence one pending.
  NotificationsTools::CreateNotificationsForType(NotificationsTools::LoginNotificationType);
  EXPECT_THAT(GlobalServices::Get<IDeviceNotifications>()->Pending(), SizeIs(1));
  ResultOf(controller->RequestChangeNotificationStatus(false));
  // Switching reminders off holds for the next loss of focus too.
  EXPECT_EQ(pendingInBackground(), 0);
  EXPECT_FALSE(controller->IsNotificationEnabled());
  // Must end without a click. If the invitation appeared, nobody would answer it and the wait
  // would fail.
  ResultOf(ask());  // It is too soon to ask again.

  PlayerPrefs::DeleteKey(KeyOfPlayer("HadNotificationPermission"));  // as on a device that doesn't know him yet
  Restart();
  // The refusal must outlive the deleted key, so it can't rest on that key alone.
  EXPECT_FALSE(GlobalServices::Get<INotificationController>()->IsNotificationEnabled());
}

TEST_F(OutsideServicesTest, WhoeverTurnsAwayWhileTheGameStartsIsRemindedToo) {
  Start({.services = [](ContainerBuilder& builder) {
    // The focus is lost as soon as the container is built, before the rest of the start. The loss
    // must not be missed by what starts later.
    builder.RegisterBuildCallback([](Resolver&) { Application::Focuses().Raise(false); });
  }});
  EXPECT_THAT(GlobalServices::Get<IDeviceNotifications>()->Pending(), Not(IsEmpty()));
  Application::Focuses().Raise(true);
  EXPECT_THAT(GlobalServices::Get<IDeviceNotifications>()->Pending(), IsEmpty());
}

TEST_F(OutsideServicesTest, TheInvitationToRemindersGivesWayToAnotherScreen) {
  Start({.player = "veteran", .isPhone = true});
  ExpectMenu();
  const auto services = GlobalServices::Get<Resolver>();
  const auto switcher = GlobalServices::Get<ILegacyStateSwitcher>();
  // Opens the invitation through the switcher and doesn't answer it, so it is still waiting when
  // the next screen is asked for.
  switcher->GoToState(GoTo<INotificationEnableRequestState>(services, NotificationEnableRequestTrigger::Login));
  Expect("LocalNotificationEnableRequestView");
  Wait(1s);
  // The open invitation has to give way by itself; if it held the switcher until an answer, the
  // marathon would never appear.
  switcher->GoToState(GoTo<INewbieMarathonState>(services));
  Expect("NewbieMarathonUIWindow");
}

TEST_F(OutsideServicesTest, ADeviceCanLeavePushMessages) {
  Start();
  const auto push = GlobalServices::Get<PushMessagingService>();
  // Neither task is awaited. What counts is the record at the push service, which is waited for
  // below.
  push->UnsubscribeTopic("all-dev").Forget();
  push->DeleteToken().Forget();
  UntilReceived("push", "leftTopic", "all-dev");
  UntilReceived("push", "deletedToken", Device::Name());
}

TEST_F(OutsideServicesTest, WebShopBundlesAreTracedBackToTheirProducts) {
  // The shop item "pack" leads to the product "p", and that to the price 4.99. A sku may name
  // either of them.
  Start({.config = R"({"products": {"p": {"price": 4.99, "googlePlay": "store.p"}},
                       "shopItems": {"pack": {"productId": "p", "reward": "Tokens#777"}}})"});
  // Puts the sku at the end of a transaction from the one shop, whose price stands in the first
  // item as 1.5.
  const auto hub = [](const std::string& sku) {
    PurchaseAnalytics::Purchase(
        GameHubTransaction(
            R"({"transaction_id": "7", "context": {"order": {"revenue_usd": 150, "fees": {"taxes_usd": 50}}},
            "event_data": {"items": [{"price_decimal": 1.5, "currency": "EUR"}], "sku": ")" +
            sku + "\"}}"),
        {});
  };
  // The other shop's record is two JSON objects on two lines, the payment and then the order. The
  // sku belongs to the second item, the bundle, and not to the tokens before it.
  const auto order = [](const std::string& sku) {
    PurchaseAnalytics::Purchase(
        WebOrderTransaction(
            R"({"transaction": {"id": 7}, "payment_details": {"payment_method_sum": {"amount": 1.5}}})"
            "\n"
            R"({"order": {"status": "paid"}, "items": [{"sku": "Tokens", "quantity": "777"}, {"type": "bundle", )"
            R"("promotions": [{"amount_without_discount": "2", "amount_with_discount": "1"}], "sku": ")" +
            sku + "\"}]}"),
        {});
  };
  // Reported are the name, the product's id, the configured price and the price paid.
  // "pack_bonus_aghanimBundle" is found as "pack" and gives p and 4.99. "other" isn't configured,
  // so it keeps its name and gets a general id. "PACK" is found despite its capitals, and "p"
  // leads back to the item "pack".
  const struct {
    std::function<void(const std::string&)> buy;
    std::string sku, reported;
  } cases[] = {
      {hub, "pack_bonus_aghanimBundle", "pack p 4.99 1.5"},         {hub, "pack_aghanimBundlebonus", "pack p 4.99 1.5"},
      {hub, "other", "other product_aghanim_dynamic_offers 2 1.5"}, {order, "PACK_xsollaBundle", "pack PACK 4.99 1.5"},
      {order, "p_bonus_xsollaBundle", "pack sale_p 4.99 1.5"},
  };
  for (const auto& [buy, sku, reported] : cases) {
    _events.clear();
    buy(sku);
    // Stops the test if there isn't exactly one event, because the lines below read the first.
    ASSERT_THAT(_events, ElementsAre(testing::Key("purchase"))) << sku;
    const auto text = [&](const char* key) { return _events[0].second.Find(key)->Text(); };
    EXPECT_EQ(
        Format("{0} {1} {2} {3}", text("productName"), text("productID"), text("configPrice"), text("currencyPrice")),
        reported);
  }
}

}  // namespace
}  // namespace game
