// How a player comes to his account, on the first start and later.
#include <gmock/gmock.h>

#include <sstream>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "client/testing/partner.h"
#include "features/events/leaderboards/leaderboard_statuses.h"
#include "features/friends/friends_recommendation_system.h"
#include "features/login/code_link.h"
#include "framework/locators/global_services.h"
#include "framework/state_machine/state_runner.h"
#include "meta/rules/map_selection.h"
#include "meta/server/meta_server.h"
#include "net/calls/profile_calls.h"
#include "platform/assets/assets.h"
#include "platform/graph/graph.h"
#include "platform/scene/scenes.h"
#include "platform/storage/files.h"
#include "platform/testing/full_disk.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/image.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/clock.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/requests.proto.h"
#include "services/ads/ads_manager.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_step_data.h"
#include "services/moderation/player_report_controller.h"
#include "services/notifications/notification_controller.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/jokers.h"

namespace game::login {
namespace {

using namespace std::chrono_literals;
using protomodel::common::ClientPlatform;

// Asks the profile anew at each call, so the answer changes as soon as another player is logged
// in. The tests use it to see whose client this is.
std::string OwnId() { return MetaServer::Profile()->Id(); }

TEST_F(Journey, ANewPlayerAcceptsTheTermsOnceAndMayBringHisAccount) {
  // The test presses the buttons of the first start itself, so nothing else may answer them.
  Start({.answersFirstQuestions = false});
  Wait(500ms);
  Picture("Terms");
  Click("TosButton");
  // The link opens outside of the game and the terms stay where they are, since they are accepted
  // only after this.
  EXPECT_EQ(OpenedLinks().size(), 1u);
  Click("AcceptTermsButton");
  Expect("OldOrNewUserView");
  Wait(1s);
  Picture("FirstStart");
  Partner phone(Settings());
  StandIn().EditProfile(phone.Id, [](Profile& profile) {
    profile.info->created = 0;  // new accounts are asked again
    profile.clientInfo.Set().platform = ClientPlatform::Android;
    profile.rating[profile.SelectedNation()] = profile.ratingTotalMax = 1000;  // enough for every offer
  });
  // The code is made before the wrong one is tried, so it must outlast both that failure and the
  // three minutes further down.
  const std::string code = phone.Ask(calls::CreateCodeLink)->link;

  Click("OldUserButton");
  Click("CodeInput");
  // The text comes in two pieces with a sign and a small letter among them. It isn't the phone's
  // code, and the player must read so instead of getting in.
  Type("AB!");
  Type("C12x");
  Click("ConfirmCodeButton");
  Expect("UIWidgetPopupSomethingWentWrong", "Wrong code");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  Picture("EnterCode");
  Close();
  Click("OldUserButton");
  Click("CodeInput");
  // Only the client's field is open during this time; the code was given out before it and must
  // still be good afterwards.
  Pass(3min);  // until he has found his phone
  Type(code);
  // The player sees a failure although the backend has used the code. His second press therefore
  // sends a used code, which must still lead to the account; otherwise a lost answer would lock
  // him out.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::ActivateCodeLink);  // which uses the code all the same
  Click("ConfirmCodeButton");
  Expect("WarningPopup", "That didn't work. Please try again.");
  StandIn().SetTrouble(Backend::Trouble::None);
  Click("WarningPopup/AcceptButton");
  Click("ConfirmCodeButton");
  Expect(kMenu);
  EXPECT_EQ(OwnId(), phone.Id);
  // The profile said Android until now. The login from this client must have put its own platform
  // there, and the offers must follow it: officer is there, scouts isn't.
  EXPECT_EQ(MetaServer::Profile()->clientInfo.OrEmpty().platform, ClientPlatform::Standalone);
  EXPECT_TRUE(MetaServer::Profile()->GetOffer("officer"));
  EXPECT_FALSE(MetaServer::Profile()->GetOffer("scouts")) << "it is for phones";

  // The switch must also have replaced the stored credentials, or the next start would bring back
  // the account of before.
  Restart();
  Expect(kMenu);
  EXPECT_EQ(OwnId(), phone.Id);
}

TEST_F(Journey, WhoMayLoseHisAccountToACodeIsAsked) {
  Start({.player = "veteran", .isPhone = true});
  Pass(3min);
  // Kept as a value, because OwnId() will name the other player at the end.
  const auto former = OwnId();
  const Partner other(Settings());
  Click("SettingsButton");
  Click("CodeLinkEnterButton");
  Click("CodeInput");
  // The partner makes the code at this moment, and it has to serve for all three presses of
  // ConfirmCodeButton that follow.
  Type(other.Ask(calls::CreateCodeLink)->link);
  {
    // A second client logs in with the credentials of the same account, so that the next press on
    // the phone meets the popup about concurrent access. The block keeps this client alive until
    // the popup is answered.
    const TestClient computer(Settings());
    computer.authenticator->ChangeAuthenticationData(former, *StandIn().SecretOf(former));
    ASSERT_TRUE(computer.Connect());
    Click("ConfirmCodeButton");
    Click("ConcurrentAccessPopup/ReconnectButton");
  }
  // The interrupted attempt ends with a warning and leaves the code in its field, so a second
  // press is enough to go on.
  Click("WarningPopup/AcceptButton");
  Click("ConfirmCodeButton");
  Expect("ConfirmPopupUIWindow", "Leave this account?");
  Picture("LeaveAccount");
  // Whoever stays keeps both his account and the window with the code, and can confirm it again at
  // once.
  ClickText("Keep playing");
  ExpectGone("ConfirmPopupUIWindow");
  EXPECT_EQ(OwnId(), former);
  Click("ConfirmCodeButton");
  Expect("ConfirmPopupUIWindow");
  // The trouble is set only after the question has appeared, so it strikes the login of the other
  // account and not the use of the code.
  StandIn().SetTrouble(Backend::Trouble::Cut, RpcMethod::SignIn);
  ClickText("Switch");
  Expect("ReconnectMetaUIWindowCritical");
  Wait(1s);
  // The fade of the change of accounts must be gone by now, or the player couldn't see the window
  // that tells him about the lost connection.
  EXPECT_FALSE(Find("Fade")) << "It covers everything.";
  StandIn().SetTrouble(Backend::Trouble::None);
  // No button is pressed between the end of the trouble and this point: the client has to try
  // again by itself, and with the new account, not the former one.
  Until([&] { return OwnId() == other.Id; }, "the other account");
  ExpectMenu();
}

// Over both transports.
class DamagedAccountJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  const TemporaryFolder _data;  // The client and its backend still write there when the test is over.
};

TEST_P(DamagedAccountJourney, WhoseAccountCannotBeReadIsToldWhyAndGetsInLater) {
  const auto credentials = _data.Path() / "client/credentials.json";
  // The client hasn't run in this folder yet, so the folder for its credentials has to be made by
  // hand.
  create_directories(credentials.parent_path());
  // An opening brace without its end is no complete JSON, so the file exists but can't be parsed.
  ReplaceFile(credentials, "{");
  Start({.answersFirstQuestions = false, .usesWebSocket = GetParam(), .endsInMenu = false, .data = _data.Path()});
  AllowError("The credentials can't be read");
  AllowError("damaged");
  Click("AcceptTermsButton");
  Expect("WidgetPopupInfo/TitleText", "Your account can't be read");
  // The button only tries again. As the file is still damaged, the same popup has to come back,
  // and the client may not quietly begin a new account in place of the old one.
  Click("WidgetPopupInfo/AcceptButton");
  Expect("WidgetPopupInfo/TitleText", "Your account can't be read");
  // Without the file there is no account to lose. The popup goes away without another press, and
  // the client asks its questions like any first start.
  DeleteFile(credentials);
  ExpectGone("WidgetPopupInfo");
  Expect("OldOrNewUserView");
}

TEST_P(DamagedAccountJourney, WhoseFileTheBackendCannotReadIsToldSoAndGetsInLater) {
  Start({.player = "veteran", .usesWebSocket = GetParam(), .data = _data.Path()});
  ExpectMenu();
  const auto account = _data.Path() / "players" / (OwnId() + ".json");
  // The whole content is read before the file is deleted, because it is put back later to prove
  // that the account is the same as before.
  const auto whole = ReadFile(account);
  AllowError("");
  DeleteFile(account);
  // A folder under the file's name makes reading fail, which is another case than a missing file:
  // the backend can't take the player for an unknown one.
  create_directory(account);
  // The running backend may go on with what it has read already; the new one has to read the
  // account again.
  RestartBackend();
  Expect("WidgetPopupInfo/TitleText", "We can't sign you in");
  Picture("ServerTrouble");
  // The folder has to go first, since a file can't take a name that a folder holds.
  std::filesystem::remove(account);
  ReplaceFile(account, whole);
  RestartBackend();
  // The client has been running all the while and gets in by its own attempts, without a restart
  // or a press.
  ExpectGone("WidgetPopupInfo");
  ExpectMenu();
}

TEST_P(DamagedAccountJourney, WhoseFileTheBackendCannotWriteReadsWhyAndGetsInLater) {
  Start({.player = "veteran", .usesWebSocket = GetParam(), .data = _data.Path()});
  ExpectMenu();
  AllowError("Can't write");
  {
    // The disk is full for as long as this object lives. The backend starts within the block and
    // fails to write; at the closing brace there is room again, and the client has to get in
    // without help.
    const FullDisk disk(0);
    RestartBackend();
    Expect("WidgetPopupInfo", "The trouble is on the server, not with your network. Its disk may be full.");
  }
  ExpectGone("WidgetPopupInfo");
  ExpectMenu();
}

// Bool() yields false and true, so each test of the suite runs twice: with false its name ends in
// Grpc, with true in WebSocket. The first argument is empty because the suite needs no prefix.
INSTANTIATE_TEST_SUITE_P(, DamagedAccountJourney, ::testing::Bool(),
                         [](auto run) { return run.param ? "WebSocket" : "Grpc"; });

TEST_F(Journey, WhoeverHasNoDecksGetsIn) {
  Start();
  AllowError("NoNation");  // the menu has no colours for it
  // The edit is made at the backend. The restart then lets the client begin with a profile without
  // decks.
  StandIn().EditProfile(OwnId(), [](Profile& profile) { profile.inventory->deckSet = {}; });
  Restart();
  ExpectMenu();
}

TEST_F(Journey, APhoneSignsInAndChoosesBetweenTwoAccounts) {
  Start({.isPhone = true, .answersFirstQuestions = false});
  Click("AcceptTermsButton");
  Wait(500ms);
  Picture("Startup");
  // GuestLogin only brings up the warning; the decision falls with GuestConfirm. On a phone this
  // choice takes the place of the question about an old or a new account.
  Click("GuestLogin");
  Picture("Guest");
  Click("GuestConfirm");
  Expect(kMenu);
  // Remembered to show further down that the choice of the first account keeps the guest where he
  // is.
  const auto guest = OwnId();
  Click("SettingsButton");
  Click("CodeLinkGenerateButton");
  Wait(500ms);
  Picture("Code");
  Close();

  // Goes the whole way from the settings to the end of the sign-in sheet. It needs the settings to
  // be open, and it is used twice, so the first choice must leave LinkAccountButton within reach.
  const auto signIn = [this](const std::string& name) {
    Click("LinkAccountButton");
    Click("Networks2/SignIn");
    Click("Sheet/Field");
    Type(name);
    Click("Sheet/Second");
  };
  Partner other(Settings());
  protomodel::social::SocialNetwork network;
  network.id = "hannibal";
  network.token = StandIn().Outside().SignIn(ToString(network.networkType), network.id, "");
  // The network belongs to the partner before the guest signs in with it. That is what gives the
  // guest two accounts to choose from.
  other.Ask(calls::BindSocialNetwork, network);
  signIn("hannibal");
  Expect("MultipleAccountsUIWindow");
  Wait(500ms);
  Picture("Accounts");
  // The first entry is the account he plays now: the window closes and nothing else changes.
  Click("SelectAccount1");
  ExpectGone("MultipleAccountsUIWindow");
  EXPECT_EQ(OwnId(), guest);
  signIn("hannibal");
  Click("SelectAccount2");
  Until([&] { return OwnId() == other.Id; }, "the other account");
}

TEST_F(Journey, WhoHasSignedInReadsThatHisAccountIsSecure) {
  Start({.player = "veteran", .isPhone = true});
  for (const auto* const step : {"SettingsButton", "LinkAccountButton", "Networks1/SignIn", "Sheet/Field"}) Click(step);
  Type("hannibal");
  Click("Sheet/Second");
  // This network isn't bound to anybody else, so no question about two accounts comes up. The
  // window closes by itself, and the settings no longer offer to link the account.
  ExpectGone("SocialLoginUIWindow");
  ExpectGone("LinkAccountButton");
}

TEST_F(Journey, AWrongPasswordIsNoSignIn) {
  Start({.isPhone = true, .answersFirstQuestions = false});
  Partner other(Settings());
  protomodel::social::SocialNetwork network;
  network.networkType = protomodel::social::SocialNetworkType::GooglePlay;
  network.id = "hannibal";
  // This first sign-in also settles the password: from here on the name hannibal goes with
  // elephant, and mouse is wrong.
  network.token = StandIn().Outside().SignIn(ToString(network.networkType), network.id, "elephant");
  other.Ask(calls::BindSocialNetwork, network);
  Click("AcceptTermsButton");
  Click("Networks1/SignIn");
  // Set before the sheet is used, so that the login which follows the right password stays without
  // an answer.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::SignIn);
  // After the wrong password the sheet must still be open, because the second round goes on in the
  // same field.
  for (const std::string text : {"hannibal mouse", " hannibal elephant"}) {
    Click("Sheet/Field");
    Type(text);
    Click("Sheet/Second");
  }
  // The restart has to come after the login has reached the backend. Any earlier, the client would
  // have nothing to repeat, and the test would pass without its case.
  Until([this] { return StandIn().HasMetTrouble(); }, "the first login");
  RestartBackend();  // which knows nothing of the token that the player has got
  Expect(kMenu);
  EXPECT_EQ(OwnId(), other.Id);
}

// Takes a running client from one player to another without the screens for codes, for tests of
// what remains of the first player and what the second one finds.
class LoginJourney : public Journey {
 protected:
  void ChangeTo(const Partner& other) { ChangeTo(other.Id, other.Ask(calls::CreateCodeLink)->link); }
  void ChangeTo(const std::string& id, const std::string& code) {
    // The code is used while the first player is still logged in. It yields the id and the secret
    // with which the switch itself is made.
    const auto link = MetaServer::ActivateCodeLink(code);
    Until([&] { return link.IsDone(); }, "the other account");
    const auto account = link.Result();
    // Nobody waits for the task; the three waits below follow the switch by what can be seen of
    // it.
    SwitchAccount(account.playerId, account.secret).Forget();
    Until([&] { return OwnId() == id; }, "the other player");
    // The profile changes before the first player's lobby has closed. Without this wait ExpectMenu
    // could be content with the old menu, and the test would go on in a screen that is about to
    // vanish.
    Until([&] { return TopWindow() != kMenu; }, "the end of the first player's lobby");
    ExpectMenu();
  }
};

TEST_F(LoginJourney, UnsavedDecksStayWithTheirPlayer) {
  Start({.player = "veteran"});
  const auto leaveTroops = [this] {
    Close();
    Until([&] { return TopWindow() == kMenu; }, kMenu);
  };
  Click("TroopsButton");
  Click("Deck/UnitCardSlot8/AtRest");
  // With every call refused, the changed deck can't reach the backend and stays with the client as
  // something unsaved, which is what could slip over to the next player.
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("Deck/UseButton");
  leaveTroops();
  StandIn().SetTrouble(Backend::Trouble::None);

  // The partner lives until the end of this statement, which is long enough for ChangeTo to ask
  // him for a code.
  ChangeTo(Partner(Settings()));
  // The decks the newcomer arrives with. Opening and leaving the troops mustn't replace them with
  // the unsaved deck.
  const auto decks = MetaServer::Profile()->inventory->deckSet.OrEmpty();
  Click("TroopsButton");
  Expect("MetaCardsUIWindow");
  leaveTroops();
  EXPECT_EQ(MetaServer::Profile()->inventory->deckSet.OrEmpty(), decks);

  // Nor does the next player get those of the screen that his login closes.
  Click("TroopsButton");
  Click("Deck/UnitCardSlot8/AtRest");
  Click("Deck/UseButton");
  // The screen with the changed deck is still open here, so it is closed by the switch. This
  // partner is another new account, and the decks of the first newcomer serve as the measure for
  // his.
  ChangeTo(Partner(Settings()));
  EXPECT_EQ(MetaServer::Profile()->inventory->deckSet.OrEmpty(), decks);
}

// The way from the troops to a unit doesn't wait until its screen has closed.
TEST_F(LoginJourney, AScreenThatIsStillClosingEndsWithItsPlayer) {
  Start({.player = "veteran"});
  Click("TroopsButton");
  Click("Deck/UnitCardSlot1/AtRest");
  Click("Deck/UpgradeButton");
  Expect("UnitInfoUIWindow");
  // No wait for the troops to close comes before this. The waits within ChangeTo are the test:
  // they fail if the old screen hinders the new lobby.
  ChangeTo(Partner(Settings()));
}

// Neither the first player's last save is answered nor the other one's first login.
TEST_F(LoginJourney, ASilentBackendOnlyDelaysTheOtherPlayer) {
  Start({.player = "veteran"});
  ExpectMenu();
  // Only the id is kept. The partner himself is gone after this line, while his account stays at
  // the backend.
  const auto other = Partner(Settings()).Id;
  // Gives the first player something that still has to be saved when he leaves.
  MetaServer::ModifyClientInfo([](auto& info) { info.botIndex = 77; });
  StandIn().SetTrouble(Backend::Trouble::Silent);
  SwitchAccount(other, StandIn().SecretOf(other).value()).Forget();
  Expect("ReconnectMetaUIWindowCritical");
  // Now the last save can get through, and only the login that comes after it stays without an
  // answer.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::SignIn);
  // Lifting the trouble before a login has met it would leave the second half of the case
  // untested.
  Until([this] { return StandIn().HasMetTrouble(); }, "the first login");
  StandIn().SetTrouble(Backend::Trouble::None);
  Until([&] { return OwnId() == other; }, "the other player");
  ExpectMenu();
}

TEST_F(LoginJourney, AnExperiencedPlayerIsNotLedThroughTheFirstTour) {
  Start({.checksScreens = false});
  // Takes the veteran's experience away: after the restart the client treats him as a newcomer and
  // starts the tour.
  MetaServer::ModifyClientInfo([](auto& info) { info.completedTutorials.clear(); });
  Restart();
  Until([] { return !graph::Graph::Running().empty(); }, "the newcomer's tour");
  // The address is kept rather than the graph, which may end with its player.
  const auto tour = graph::Graph::Running().front()->Address();
  const auto steps = TutorialController::Instance();
  const auto lesson = Assets::Load<TutorialStartData>("Tutorial/Starts/4-Troops");
  Until([&] { return lesson.IsDone(); }, "the lesson");
  // Starts a lesson besides the tour, so that the step of a tutorial, too, is under way when the
  // player changes.
  steps->ActivateTutorial(lesson.Result(), true);
  EXPECT_TRUE(steps->CurrentTutorialStep);
  ChangeTo(Partner(Settings()));
  // That something doesn't start can't be waited for, so the tour gets three seconds in which it
  // could wrongly begin again.
  Wait(3s);
  // Other graphs may run for the new player; only the tour of the first one may not.
  for (const auto* const graph : graph::Graph::Running()) EXPECT_NE(graph->Address(), tour);
  EXPECT_FALSE(steps->CurrentTutorialStep);
}

// In the photo of the camp, too, which takes the place of the models on weak devices.
TEST_F(LoginJourney, EachPlayersEventsDressHisOwnCamp) {
  Start({.player = "veteran",
         .config = R"({"featureFlags": {"feature_performance_metaModelsInHangar_disabled": {"isEnabled": true}}})"});
  ExpectMenu();
  // The scene must be there at once, while the photo may take its time. The end of the name
  // decides: HangarPhotoUSA isn't the end of HangarPhotoUSAWinter, so the summer check can't be
  // met by the winter photo.
  const auto expectCamp = [this](const std::string& scene, const std::string& photo) {
    EXPECT_TRUE(Scenes::Find(scene)) << scene;
    Until(
        [&] {
          return std::ranges::any_of(Scenes::FindComponents<Image>(), [&](const auto& image) {
            return image->GetSprite() && image->GetSprite()->Name().ends_with(photo);
          });
        },
        photo);
  };
  expectCamp("UnitsShow", "HangarPhotoUSA");
  const Partner other(Settings());
  StandIn().EditProfile(other.Id, [](Profile& profile) {
    auto& event = profile.eventsCollection.Set().activeEvents.emplace_back().Set();
    event.id = "sprint_winter";
    // The event starts now and lasts a day, so it is running when the partner's profile is loaded.
    event.startTime = protomodel::SynchronizedNow();
    event.lifetime = protomodel::kDay;
  });
  const auto first = OwnId();
  // Only the player himself can ask for a code to his account, so the way back has to be prepared
  // before he leaves.
  const auto wayBack = MetaServer::CreateCodeLink();
  Until([&] { return wayBack.IsDone(); }, "the code of the first player");
  ChangeTo(other);
  expectCamp("UnitsShowWinter", "HangarPhotoUSAWinter");
  ChangeTo(first, *wayBack.Result());
  expectCamp("UnitsShow", "HangarPhotoUSA");
}

TEST_F(LoginJourney, TheNextPlayerBeginsWithHisOwnAndTheFirstOneFindsHisAgain) {
  Start({.player = "veteran"});
  Expect(kMenu);
  Wait(600ms);  // The menu is seen a moment before its state hears requests.
  const Partner other(Settings());
  StandIn().EditProfile(other.Id, [](Profile& profile) {
    profile.inventory->jokers.Set().byRarity.Set(protomodel::cards::Rarity::Common, 1);
  });

  const auto jokers = GlobalServices::Get<IJokersFeaturePrioritization>();
  const auto reports = GlobalServices::Get<IPlayerReportController>();
  const auto people = GlobalServices::Get<friends::FriendsRecommendationSystem>();
  const auto boards = GlobalServices::Get<events::LeaderboardStatusStorage>();
  const auto sprint = events::LeaderboardConfigFacade(&MetaServer::Config).TryGetLeaderboardConfigs("sprint_victory");
  // One flag for each of four services, true where nothing is left of a player: the jokers are
  // still offered, cheat can be reported, there are no recommendations and the board is new. A
  // comparison of tuples shows at once which one differs.
  const auto isUntouched = [&] {
    return std::tuple(jokers->TryGetStateMachineInstruction() != nullptr, !reports->IsOnCooldown("cheat"),
                      people->GetSortedRecommendations().empty(), boards->IsLeaderboardNew(sprint->Key()));
  };

  // Opens the exchange in the way the lobby's state machine would, with the instruction that the
  // service itself gives.
  GlobalServices::Get<IStateRunner>()->RunControllerToDispose(jokers->TryGetStateMachineInstruction()).Forget();
  Expect("JokersExchangeUIWindow");
  AllowError("conversation result");
  // The refusal makes the exchange fail, yet the offer must count as shown to this player.
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("ApplyButton");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  StandIn().SetTrouble(Backend::Trouble::None);
  Close();
  ExpectGone("JokersExchangeUIWindow");
  reports->SendReport("cheat", {}, "");
  people->AddFriendRecommendation("ally", 1);
  boards->MarkLeaderboardWatched(sprint->Key());
  const auto reminders = GlobalServices::Get<INotificationController>();
  reminders->RequestChangeNotificationStatus(false).Forget();
  // The new status holds at once, before the request is answered.
  EXPECT_FALSE(reminders->IsNotificationEnabled());
  const auto map = [] { return MapSelectionExt::GetSelectedMapId(protomodel::requests::BattleMode::PvpMode1X1); };
  MapSelectionExt::SetSelectedMapId("his choice", protomodel::requests::BattleMode::PvpMode1X1);
  // All four traces must be there first. Otherwise the check after the switch would succeed
  // without anything having been cleared.
  Until([&] { return isUntouched() == std::tuple(false, false, false, false); }, "the traces of the first player");
  const auto first = OwnId();
  const auto wayBack = MetaServer::CreateCodeLink();
  Until([&] { return wayBack.IsDone(); }, "the code of the first player");
  MetaServer::ModifyClientInfo([](auto& info) { info.botIndex = 77; });  // isn't saved yet
  ChangeTo(other);
  Wait(100ms);
  // The services were fetched before the switch, so the same objects must have forgotten the first
  // player.
  EXPECT_EQ(isUntouched(), std::tuple(true, true, true, true));
  EXPECT_TRUE(reminders->IsNotificationEnabled());
  EXPECT_EQ(map(), "");

  // Back with the first player, what was kept for him must return: the recommendation, the watched
  // board, the reminders and the map. Even the botIndex that wasn't saved when he left has to be
  // there, so the switch must have saved it.
  ChangeTo(first, *wayBack.Result());
  EXPECT_THAT(people->GetSortedRecommendations(), ::testing::ElementsAre("ally"));
  EXPECT_FALSE(boards->IsLeaderboardNew(sprint->Key()));
  EXPECT_FALSE(reminders->IsNotificationEnabled());
  EXPECT_EQ(map(), "his choice");
  EXPECT_EQ(MetaServer::Profile()->clientInfo->botIndex, 77);
}

// The store doesn't say who has paid.
TEST_F(LoginJourney, WhatAPlayerHasPaidForWaitsForHimWhileAnotherOneIsThere) {
  const auto tokens = [] { return MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Tokens); };
  // Two ways to a purchase that is paid but not delivered: either the payment comes later, or it
  // is made at once and the backend refuses the purchase.
  for (const bool isPaidLater : {true, false}) {
    SCOPED_TRACE(isPaidLater);
    Start({.player = "veteran"});
    AllowError("Unable to find cached purchase");
    const auto first = OwnId();
    const auto before = tokens();
    const auto wayBack = MetaServer::CreateCodeLink();
    for (const auto* const step : {"ShopButton", "TokensTab", "Tokens/Buy"}) Click(step);
    Expect("Sheet");
    // The sheet is open already, so the refusal strikes only the delivery and not the way to the
    // shop.
    if (!isPaidLater) StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::Purchase);
    ClickText(isPaidLater ? "Pay later" : "Pay");
    if (isPaidLater)
      Click("PayForPurchaseUIWindow/CloseButton");
    else
      Until([this] { return StandIn().HasMetTrouble(); }, "the refusal");
    StandIn().SetTrouble(Backend::Trouble::None);

    ChangeTo(Partner(Settings()));
    const auto ofOther = tokens();
    // Gives the client time to try the open purchase again. Meanwhile the other player may neither
    // see an error nor receive the tokens.
    Wait(70s);
    EXPECT_FALSE(Find("UIWidgetPopupSomethingWentWrong"));
    EXPECT_EQ(tokens(), ofOther);
    ChangeTo(first, *wayBack.Result());
    // The purchase is delivered once its owner is back, and exactly once: if he had 500 tokens
    // before, the test waits for 600.
    Until([&] { return tokens() == before + 100; }, "the tokens");
  }
}

TEST_F(LoginJourney, OutsideServicesServeTheNextPlayer) {
  Start({.player = "veteran", .isPhone = true});
  // Reads the profile at each call, so the same function serves for the first player and, after
  // the switch, for the next one.
  const auto isKnown = [] {
    const auto& info = MetaServer::Profile()->clientInfo.OrEmpty();
    return !info.notificationTokens.empty() && !info.attributionId.empty();
  };
  Until(isKnown, "the first player's device");
  const Partner other(Settings());
  ChangeTo(other);
  Until(isKnown, "the next player's device");

  // The text and the other player's id must stand in the same record. A record with the right text
  // under the first player's id would show that a service still serves him.
  const auto received = [&](const std::string& service, const std::string& what) {
    std::istringstream records(StandIn().Outside().Received(service));
    for (std::string record; std::getline(records, record);)
      if (record.find(what) != std::string::npos && record.find(other.Id) != std::string::npos) return true;
    return false;
  };
  const auto ad = GlobalServices::Get<IAdsManager>()->Show({.placementId = "shop", .itemId = "quest_7"});
  ClickText("Agree");
  Until([&] { return ad.IsDone(); }, "the end of the ad");
  EXPECT_TRUE(received("ads", "quest_7"));
  ZellAnalytics::ShowWindow("his first screen", "", "uiWindow");
  // Sends the event now, so that the wait below doesn't depend on when events would be sent
  // otherwise.
  ZellAnalytics::Flush();
  Until([&] { return received("queue", "his first screen"); }, "his first event");
}

}  // namespace
}  // namespace game::login
