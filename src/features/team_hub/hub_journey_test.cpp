// From the main menu to the battle.
#include <gmock/gmock.h>

#include <algorithm>
#include <optional>

#include "backend/backend.h"
#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/battle_loading_screen.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/battle_profile_holder.h"
#include "client/testing/battle_journey.h"
#include "client/testing/partner.h"
#include "client/testing/rewards.h"
#include "client/testing/seen_objects.h"
#include "client/testing/visited.h"
#include "features/team_hub/hub/lobby_change.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "meta/config/cache_storage.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "meta/server/player_team.h"
#include "net/calls/friend_calls.h"
#include "platform/input/mouse.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/ui/keyboard.h"
#include "platform/world/camera.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/events/contest_match_provider.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "simulation/model/runtime_player.h"
#include "ui/routes/card_states.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/shop_states.h"
#include "ui/routes/social.h"

namespace game::team_hub {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;
using protomodel::lobbymember::LobbyMemberStatus;
using protomodel::requests::BattleMode;
using ::testing::ElementsAre;

// Takes the place of the social services, so that no real friends window opens. A case sets the
// recommendation by hand, the count of online friends is fixed at 1, and a warning goes to
// s_visits under the name of its type, where ExpectVisit finds it.
class Friends final : public Implements<IFriendsListCacher, ISocialInvitations, ISocialWindows> {
 public:
  RecommendedPlayer recommended;

  Task<> RefreshFriends() override { return CompletedTask(); }
  RecommendedPlayer GetRecommendedPlayer() override { return recommended; }
  int OnlineFriendsCount() override { return 1; }
  Task<> OpenFriendsHub() override { return CompletedTask(); }
  Task<> OpenOwnProfile() override { return CompletedTask(); }
  Task<> OpenProfile(ProfileWindowModel) override { return CompletedTask(); }
  Task<> OpenReport(std::string, std::function<void()>) override { return CompletedTask(); }
  Task<> ShowWarning(WarningPopupType type) override {
    s_visits.push_back(Format("{0}", type));
    return CompletedTask();
  }
};

// With the signals on, the first hub for two against two is covered by their explanation, which
// takes two clicks on Continue. Cases that aren't about it switch it off.
constexpr auto kWithoutSignals =
    R"({"featureFlags": {"enable_standalone_2x2_communications_ui": {"isEnabled": false}}})";

// Adds up both kinds of ticket, so a case needn't know which kind pays for a ranked battle.
std::int64_t Tickets() {
  const auto profile = MetaServer::Profile();
  return profile->GetCurrencyAmount(CurrencyId::StandardTickets) +
         profile->GetCurrencyAmount(CurrencyId::SpecialTickets);
}

// Null while no battle is open, which the case about the first training relies on.
std::shared_ptr<battle::IBattleModeProvider> Battle() { return BattleServices::Get<battle::IBattleModeProvider>(); }

// Adds the steps that the cases below share: to start in the menu, to expect a visit or a battle,
// to call a search off and to form a team.
class HubJourney : public BattleJourney {
 protected:
  // The troops, the rating rewards and the shop are replaced by states that just note the visit in
  // s_visits. A case that needs the real screens calls Start instead. The list outlives a case, so
  // it is emptied first. What the caller has put into options.services is overwritten.
  void StartInMenu(Options options) {
    s_visits.clear();
    options.services = [](ContainerBuilder& builder) {
      RegisterVisited<IMetaCardsState, IRatingRewardState, IShopState>(builder);
      builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
      builder.Register<Friends>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
    };
    Start(std::move(options));
    Expect(kMenu);
  }

  // Waits for a first entry, then takes the whole list, which must hold this one name: a second
  // visit noted by then fails the case. The list is left empty for the next call.
  void ExpectVisit(const std::string& state) {
    Until([] { return !s_visits.empty(); }, state);
    EXPECT_THAT(std::exchange(s_visits, {}), ElementsAre(state));
  }

  // The opponents' screen gets 900 ms to settle before its picture is taken. The mode is read
  // last, when the loading screen is gone and there is a battle to ask.
  void ExpectBattle(battle::BattleMode mode, const std::string& picture) {
    Expect("Opponents/UpFirst");
    Wait(900ms);
    CheckScreen();
    Picture(picture);
    ExpectGone("LoadingScreenUIWindow");
    EXPECT_EQ(Battle()->BattleMode, mode);
  }

  // Leads from the hub back to the battle modes.
  void CancelASearch(const std::string& mode) {
    // Makes the search last, so that its screen can be read and cancelled. The empty value at the
    // end takes this back, or the battle that the case expects next would be long in coming.
    StandIn().SetLongestSearch(2min);
    Click("StartBattleButton");
    Expect("Search/ModeText", mode);
    Click("CancelButton");
    // A single player who calls his search off doesn't come back to the hub, so the way to the
    // modes starts again at the menu's button.
    Click("BattleButton");
    StandIn().SetLongestSearch({});
  }

  // The player's own invitation is accepted.
  void FormTeam(const Partner& partner) {
    // The player's own call runs in the game under test and is waited for here. Were the partner
    // to accept before it was done, there might be no invitation yet to accept.
    const auto invitation = MetaServer::SendTeamInvite(partner.Id, {});
    Until([&] { return invitation.IsDone(); }, "the invitation");
    partner.Ask(calls::ApplyTeamInvite, MetaServer::Profile()->Id(), MetaServer::Profile()->Id(), {});
  }
};

// Runs its cases twice, with false for the desktop and true for the phone. The parameter goes into
// Options::isPhone and into the name of the run.
class HubJourneyOnEachDevice : public HubJourney, public ::testing::WithParamInterface<bool> {};

INSTANTIATE_TEST_SUITE_P(, HubJourneyOnEachDevice, ::testing::Bool(),
                         [](auto run) { return run.param ? "Phone" : "Desktop"; });

// The hub is seen for a moment whenever one screen above it takes the other's place.
TEST_F(BattleJourney, ABattleStartsOnlyWhenTheTroopsAreClosed) {
  Start({.player = "climber"});
  for (const std::string button : {"BattleButton", "Training/Available", "VsAIButton", "EditDeck"}) Click(button);
  Click("usa_general_scout/InDeck");
  Expect("GeneralInfoUIWindow");
  // Closes the top window, then presses the start button over and over until the condition holds,
  // so that a press falls into the short moment in which the hub lies bare.
  const auto closeAndStart = [&](const std::function<bool()>& isOver) {
    Close();
    Until([&] {
      PressFirst({"StartBattleButton"});
      return isOver();
    });
  };
  // Behind the general's window the troops come back. Presses on the way there must not start a
  // battle, or MetaCardsUIWindow wouldn't stay on top for the next line.
  closeAndStart([&] { return TopWindow() == "MetaCardsUIWindow"; });
  Expect("MetaCardsUIWindow");
  // Now the troops themselves are closed, nothing follows them, and the same presses must lead to
  // a battle.
  closeAndStart(&BattleJourney::IsBattleOpen);
  ExpectGone("LoadingScreenUIWindow");
  Click("Exit");
  Click("SurrenderButton");
  Click("ConfirmButton");
  ExpectLobby();
}

TEST_F(BattleJourney, TheCloseKeyOfTheTroopsLeavesTheHubOpen) {
  Start({.player = "climber"});
  for (const std::string button : {"BattleButton", "Training/Available", "VsAIButton", "EditDeck"}) Click(button);
  Expect("MetaCardsUIWindow");
  // The top window is looked at before the key is pressed, so no further Escape is sent once the
  // hub is seen on top.
  Until([&] {
    if (TopWindow() == "TeamHubUIWindows") return true;
    Keyboard::Press(Key::Escape);
    Keyboard::Release(Key::Escape);
    return false;
  });
  // Leaves two seconds for a late effect of the last Escape, which would close the hub as well.
  Wait(2s);
  EXPECT_EQ(TopWindow(), "TeamHubUIWindows");
}

TEST_P(HubJourneyOnEachDevice, ARecruitSeesWhatIsLockedChoosesAMapAndFightsOnIt) {
  StartInMenu({.isPhone = GetParam()});
  Click("BattleButton");
  Expect("TwoAgainstTwo/Unavailable", "50/200");
  // Two against two is shown as locked, with what it still takes, but ranked battles aren't shown
  // at all.
  EXPECT_FALSE(Find("Ranked"));
  Click("TwoAgainstTwo/UnlockButton");
  ExpectVisit("IRatingRewardState");
  Click("OneAgainstOne/Available");
  Expect("PreferredMapName", "Random map");
  Click("MapSelectionButton");
  Expect("NeededRatingForReward", "50/150");
  Click("MapElement/Deselected");
  Picture("MapSelection");
  Close();
  Expect("PreferredMapName", "Coastlane");
  // Without maps in the configuration the hub falls back to a random map. The choice itself must
  // not be lost by that: when the usual configuration returns, so does Coastlane.
  RestartBackend(R"({"maps": null})");
  Expect("PreferredMapName", "Random map");
  RestartBackend("");
  Expect("PreferredMapName", "Coastlane");

  // The choice has to outlast a restart too, and the button of the mode names it before the hub is
  // open.
  Restart();
  Click("BattleButton");
  Expect("OneAgainstOne", "Coastlane");
  Click("OneAgainstOne/Available");
  // One search is called off first, so the battle below has to come from a second one, begun from
  // a hub that was opened anew.
  CancelASearch("1v1");
  Click("OneAgainstOne/Available");
  Click("StartBattleButton", 2);
  ExpectBattle(battle::BattleMode::PvpMode1X1, "Versus");
  // Looks at the battle itself, since the right name in the hub doesn't prove that the choice was
  // handed on.
  EXPECT_EQ(Battle()->CurrentMapName, "Coastlane");
}

TEST_P(HubJourneyOnEachDevice, RankedNeedsAFullDeckAndATicketOrAnAd) {
  StartInMenu({.player = "veteran", .isPhone = GetParam()});
  const auto id = MetaServer::Profile()->Id();
  // Copies from before the edit, with which the deck and the currencies are restored further down.
  const auto lastCard = MetaServer::Profile()->GetCurrentDeckCards().back();
  const auto currencies = MetaServer::Profile()->currencies;
  // Takes away a card, which leaves 7 of 8, and the tickets in one edit, so that both hindrances
  // are there at once and their order shows.
  StandIn().EditProfile(id, [](Profile& profile) {
    profile.GetCurrentDeckCards().pop_back();
    profile.currencies = {};
    profile.rating[protomodel::cards::Nation::USA] = 1'100;  // where people are rare
    profile.clientInfo->viewedAdsCount = 100;                // for crates and coins
  });
  // The edit is made at the backend. The case goes on when the client's own profile shows it.
  Until([] { return Tickets() == 0; });
  Click("BattleButton");
  Expect("Ranked/Price");
  Expect("Ranked/Left");
  // With both lacking, the deck comes first: the player is sent to his troops and hears nothing of
  // tickets yet.
  Click("Ranked/Available");
  ClickText("To the troops");
  ExpectVisit("IMetaCardsState");

  StandIn().EditProfile(id, [&](Profile& profile) { profile.GetCurrentDeckCards().push_back(lastCard); });
  Until([] { return MetaServer::Profile()->GetCurrentDeckCards().size() == 8; });
  // The deck is full again, so the missing ticket is what stops him now, and the shop is offered.
  Click("Ranked/Available");
  ClickText("Get tickets");
  ExpectVisit("IShopState");

  // The phone goes on with an ad in place of a ticket, the desktop with the currencies from
  // before. The two ways meet again in the hub.
  if (GetParam()) {
    Click("Ranked/Available");
    ClickText("Watch an ad");
    ClickText("Agree");
  } else {
    StandIn().EditProfile(id, [&](Profile& profile) { profile.currencies = currencies; });
    Until([] { return Tickets() > 0; });
    Click("Ranked/Available");
  }
  // A search that is called off must cost nothing. On the phone the count is 0 before and after.
  const auto tickets = Tickets();
  CancelASearch("Ranked");
  EXPECT_EQ(Tickets(), tickets);
  // On the phone this also shows that the ad still counts after the cancelled search, as the hub
  // opens again without a ticket or a second ad.
  Click("Ranked/Available");
  Hover("StartBattleButton");
  // The card goes while the hub is already open, so the check made when the mode was chosen is out
  // of date. The start button has to look at the deck again.
  StandIn().EditProfile(id, [](Profile& profile) { profile.GetCurrentDeckCards().pop_back(); });
  Until([] { return MetaServer::Profile()->GetCurrentDeckCards().size() == 7; });
  Click("StartBattleButton");
  Expect("ConfirmPopupUIWindow", Translate("BattlesManager/POPUP_INSUFFICIENT_DECK_TITLE"));
  Close();
  StandIn().EditProfile(id, [&](Profile& profile) { profile.GetCurrentDeckCards().push_back(lastCard); });
  Until([] { return MetaServer::Profile()->GetCurrentDeckCards().size() == 8; });
  Click("StartBattleButton", 2);
  ExpectBattle(battle::BattleMode::RankedMatches, "Ranked");
  EXPECT_EQ(Battle()->IsAdsWatchedForPlay, GetParam());
  // The ticket is taken for the battle, not for the search: with tickets, 5 would become 4, while
  // after an ad 0 stays 0.
  EXPECT_EQ(Tickets(), GetParam() ? 0 : tickets - 1);
}

// Shows the ranked entry under a fixed contest that is over and whatever the case adds. The added
// text lands inside the contests object, so it is either empty or begins with a comma.
class ContestJourney : public HubJourney {
 protected:
  // Beside a contest that goes on for years, but whose only half hour is over.
  auto TextsWith(const std::string& otherContest) {
    // Read as milliseconds, the two times lie 27,028 days apart. That is less than the period of
    // 50,000 days, so the half hour at the start has no successor before the contest ends.
    Start({.player = "veteran",
           .config = R"({"contests": {"ranked_daily": {"mode": "Ranked",
        "startTime": 1767225600000, "endTime": 4102444800000, "periodDays": 50000, "durationMin": 30})" +
                     otherContest + "}}"});
    Click("BattleButton");
    Expect("Ranked/Name", "Ranked");
    return Texts("Ranked");
  }
};

TEST_F(ContestJourney, NobodyWaitsForItsEnd) {
  // No further half hour will come, so a countdown would lead to nothing and must not be shown.
  EXPECT_THAT(TextsWith(""), testing::Not(testing::Contains("Starts in")));
}

TEST_F(ContestJourney, TheNextOneIsWaitedFor) {
  // This contest starts at the very time at which the fixed one ends, 4102444800000, so there is
  // something to count down to.
  EXPECT_THAT(TextsWith(R"(, "next": {"mode": "Ranked", "startTime": 4102444800000, "endTime": 4133980800000})"),
              testing::Contains("Starts in"));
}

TEST_F(HubJourney, WhatIfIsFoughtByTheRulesOfTheDayAlsoAfterMidnight) {
  // Asks the provider anew at each call and so follows the clock, while today below keeps the
  // first answer for comparison.
  const auto preset = [] {
    const auto contests = GlobalServices::Get<protomodel::events::IContestMatchProvider>();
    return std::string(contests->TryFindReadyToPlayContest(protomodel::events::ContestMode::WhatIf)->presetId);
  };
  const auto nameOf = [](const std::string& mode) { return Translate("BattleModifiers/MODE_" + mode); };
  StartInMenu({.player = "veteran"});
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.rating[protomodel::cards::Nation::USA] = 1'100; });
  const auto today = preset();
  Click("BattleButton");
  Click("RulesButton");
  Expect("WhatIfRules/Name", nameOf(today));
  // The popup's rules are kept and compared with the hub's, as both have to say the same. The
  // check for an empty list keeps two blank ones from passing as equal.
  const auto rules = Texts("WhatIfRules/ScrollRect");
  EXPECT_FALSE(rules.empty());
  Picture("Rules");
  Close();
  Click("WhatIf/Available");
  Hover("StartBattleButton");
  EXPECT_EQ(Texts("WhatIfRules/ScrollRect"), rules);
  EXPECT_FALSE(Find("MapSelectionButton"));
  Picture("WhatIfHub");

  // A day passes while the hub stays open. Were the preset the same afterwards, the checks below
  // would prove nothing, so the case stops there.
  Pass(24h);
  ASSERT_NE(preset(), today);
  Expect("WhatIfRules/Name", nameOf(preset()));
  EXPECT_NE(Texts("WhatIfRules/ScrollRect"), rules);
  Click("StartBattleButton");
  ExpectBattle(battle::BattleMode::WhatIf, "WhatIf");
  // The battle follows the rules that hold when it starts, not those with which the hub was
  // opened.
  EXPECT_EQ(Battle()->GameMode, preset());
}

TEST_F(HubJourney, TheFirstStartOfATrainingOnlyExplainsIt) {
  StartInMenu({});
  // Takes back the mark of an earlier click, so that the explanation is due again.
  MetaServer::ModifyClientInfo([](auto& clientInfo) { clientInfo.battleManagerAiClicked = false; });
  // Goes straight to the hub for a training, past the choice of a mode.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(
      GoTo<ITeamHubState>(GlobalServices::Get<Resolver>(), {BattleMode::AiMode1X1}));
  Click("StartBattleButton");
  // Gives a battle that was wrongly begun a second to appear. The first click must leave Battle()
  // null, and the second one starts.
  Wait(1s);
  EXPECT_FALSE(Battle());
  Click("StartBattleButton");
  ExpectBattle(battle::BattleMode::AiMode1X1, "Training");
}

TEST_F(HubJourney, TheSearchCanBeCancelledTheMapIsExplainedAndEachMapTutorialHoldsTheBattle) {
  // The case needs a battle that is already open, for it then drives the loading screen by hand
  // and uses that battle's camera, profiles and frames.
  StartBattle();
  const auto screen = GlobalServices::Get<battle::IBattleLoadingScreen>();
  int cancels = 0;
  screen->Show(false).Forget();
  screen->Setup(false, battle::BattleMode::PvpMode1X1, true, 9);
  // Counts the calls and returns a finished task in one expression. The count tells below which
  // clicks have reached the handler.
  screen->SetOnClickCancel([&] { return ++cancels, CompletedTask(); });
  const auto notice = "Matchmaking now looks in two groups: it may take a little longer.";
  Expect("HintText", notice);
  Expect("LabelTimeLeft", "1");
  // The same search is set up a second time with another third argument. What the player sees has
  // to go on: the time stays at 1 and the hint is not exchanged.
  screen->Setup(false, battle::BattleMode::PvpMode1X1, false, 9);
  EXPECT_THAT(Texts("LabelTimeLeft"), ElementsAre("1")) << "a search that ends with bots begins anew";
  EXPECT_THAT(Texts("HintText"), ElementsAre(notice)) << "and takes away what is being read";
  // Closing must not call the search off while the cancel button hasn't been enabled. Once it is,
  // a click calls the handler a single time.
  Close();
  EXPECT_EQ(cancels, 0);
  screen->EnableCancelButton(true);
  Click("CancelButton");
  Picture("Search");
  EXPECT_EQ(cancels, 1);
  screen->EnableCancelButton(false);

  // The profiles of the open battle serve as the opponents to be shown.
  const auto players = BattleServices::Get<battle::BattleProfileHolder>()->CachedBattleProfiles();
  screen->ShowOpponents("Coastlane", players, 0, battle::BattleMode::PvpMode1X1).Forget();
  const auto battleCamera = camera::HomeCameraController::Instance()->GetCamera();
  Click("BtnMapHints");
  // While the map is explained, the battle's camera is off and the opponents are hidden. Ready
  // brings the opponents back, and the hints can be opened again from there.
  Hover("MapHints/Ready");
  EXPECT_FALSE(battleCamera->IsActiveAndEnabled());
  EXPECT_FALSE(Find("Opponents"));
  CheckScreen();
  Picture("MapHints");
  Click("MapHints/Ready");
  Expect("Opponents/UpFirst");
  Click("BtnMapHints");

  // Two rounds, because the tutorial must hold the battle and let it go a second time as well.
  for (int round = 0; round < 2; ++round) {
    const auto tutorial = screen->ShowMapTutorial(0, {});
    // Read after the tutorial has been opened, when the battle must already stand still: the
    // number has to be the same two seconds later and may grow only after Finish.
    const auto tick = Frame().Number();
    Wait(2s);
    EXPECT_EQ(Frame().Number(), tick);
    Click("FinishButton");
    Until([&] { return tutorial.IsDone() && Frame().Number() > tick; }, "the battle to go on");
  }
  EXPECT_TRUE(battleCamera->IsActiveAndEnabled());
  screen->Hide(false).Forget();
}

TEST_F(HubJourney, NoBattleBeginsByItselfLongAfterTheSearch) {
  StartInMenu({.player = "veteran"});
  // The silent backend makes BeginMatch fail, and that error belongs to the case.
  AllowError("BeginMatch");
  // With a method, the trouble strikes that call alone; nullopt leaves it without such a limit.
  const std::tuple<const char*, Backend::Trouble, std::optional<RpcMethod>> cases[] = {
      {"the battle isn't begun", Backend::Trouble::Silent, RpcMethod::BeginMatch},
      {"the search isn't heard of", Backend::Trouble::Late, std::nullopt},
  };
  for (const auto& [name, trouble, method] : cases) {
    SCOPED_TRACE(name);
    for (const std::string button : {"BattleButton", "OneAgainstOne/Available"}) Click(button);
    Hover("StartBattleButton");
    StandIn().SetTrouble(trouble, method);
    Click("StartBattleButton");
    // The trouble lasts long enough for the client to give up by itself. Then the backend works
    // again, and what was held back may still arrive.
    Wait(80s);
    StandIn().SetTrouble(Backend::Trouble::None);
    // A begin that fails is told to the player in a popup, which has to be closed before the menu
    // can be reached.
    if (method) Expect("UIWidgetPopupSomethingWentWrong");
    if (method) Close();
    ExpectMenu();
    // An answer that comes now belongs to a search that is over. Another minute shows that it
    // opens no battle.
    Wait(1min);
    EXPECT_EQ(TopWindow(), kMenu);
  }
}

TEST_F(HubJourney, ATeamChoosesItsMapGetsReadyAndStarts) {
  StartInMenu({.player = "returning"});
  const Partner partner(Settings());
  const auto preview = partner.Ask(calls::GetPlayersProfilePreviews, {partner.Id})->profiles.At(partner.Id).Hold();
  // A preview with another version makes the search view show the locked button in place of the
  // usual one.
  preview->simVersion = "another";
  GlobalServices::Get<Friends>()->recommended = {preview, true};
  Click("BattleButton");
  Click("TwoAgainstTwo/Available");
  Click("Continue");  // The first hub for two against two explains the team's signals in two steps.
  Click("Continue");
  Click("TeamUpButtonLocked");
  // The view compares the versions itself and warns before any invitation is sent. The warning
  // comes here through Friends::ShowWarning.
  ExpectVisit("MismatchedSimVersion");
  // Only the preview was altered, not the partner. FormTeam calls the backend past the view, so
  // the invitation goes through.
  FormTeam(partner);
  Expect("DownPlayerView", "In a team");

  Click("MapSelectionButton");
  Expect("NeededRatingForReward");
  ScrollTo(Find("NeededRatingForReward"));
  Click("NeededRatingForReward");  // which would lead out of the team
  Expect("TitleText", "You are in a team");
  Click("AcceptButton");
  Click("MapElement/Deselected");
  Click("MapElement/Deselected");
  Picture("TeamMapSelection");
  Close();
  Expect("PreferredMapName", "Urban Outpost");
  // The choice has to be in the backend's lobby, where the partner reads it, and under the map's
  // id rather than the name on the label.
  EXPECT_EQ(partner.Ask(calls::GetLobbyInfo)->lobby->mapId, "UrbanOutpost");
  Click("ReadyButton");
  Expect("NotReadyButton");
  // He goes to his troops while he is ready. That must take his readiness back, or the battle
  // could start without him, so the button to get ready is there again.
  Click("UpPlayerView/EditDeck");
  ExpectVisit("IMetaCardsState");
  Expect("ReadyButton");
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
  Expect("DownPlayerView", "Ready");
  Hover("ReadyButton");
  CheckScreen();
  Picture("Team");
  // The partner is ready already, so this click completes the team, and the battle follows without
  // a start button.
  Click("ReadyButton");
  ExpectBattle(battle::BattleMode::PvpMode2X2, "TeamVersus");
  EXPECT_EQ(Battle()->CurrentMapName, "UrbanOutpost");
}

// Back would have kept him in his troops.
TEST_P(HubJourneyOnEachDevice, WhoIsCalledAwayFromHisDeckFinishesItBeforeHeIsReady) {
  // Start leaves the real troops in place, which this case needs, as it changes a deck there.
  Start({.player = "returning", .isPhone = GetParam(), .config = kWithoutSignals});
  const Partner leader(Settings());
  Click("TroopsButton");
  // Takes the first card out of the deck. The warning shows that no unit that captures flags is
  // left in it.
  Click("Deck/UnitCardSlot1/AtRest");
  Click("Deck/UseButton");
  Expect("WarningNoConqueror");
  // The invitation comes while the deck is unfinished, and accepting it takes him from the troops
  // to the hub.
  leader.Ask(calls::SendTeamInvite, MetaServer::Profile()->Id(), {});
  Click("SocialWidgetsUIWindow/ApplyButton");
  Hover("ReadyButton");
  leader.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
  // Asks as the leader, so it tells what the backend knows and the leader sees, not what the
  // player's own hub shows.
  const auto status = [&] {
    const auto team = leader.Ask(calls::GetLobbyInfo)->lobby;
    return FindMember(*team, MetaServer::Profile()->Id())->status;
  };

  // The unfinished deck stops him before his status changes. Closing the question counts as a no,
  // and the leader still sees him as not ready.
  Click("ReadyButton");
  Expect("ConfirmPopupUIWindow", "Who captures flags?");
  CheckScreen();
  Picture("NoConqueror");
  Close();
  Hover("ReadyButton");
  EXPECT_EQ(status(), LobbyMemberStatus::NotReady);
  Click("ReadyButton");
  ClickText("To the troops");
  Expect("WarningNoConqueror");
  // The way to the troops through the popup has to tell the leader what keeps his teammate, and
  // the way back has to end that status again.
  Until([&] { return status() == LobbyMemberStatus::EditsDeck; }, "the leader to be told");
  // Puts a unit back that captures flags, after which the same button works without a question.
  Click("Cards/usa_infantry/AtRest");
  Click("Cards/UseButton");
  Close();
  Until([&] { return status() == LobbyMemberStatus::NotReady; }, "the leader to see him again");
  Click("ReadyButton");
  Until([&] { return status() == LobbyMemberStatus::Ready; }, "the player to be ready");
  leader.Ask(calls::StartGameSearch);
  ExpectBattle(battle::BattleMode::PvpMode2X2, "FinishedDeck");
}

TEST_F(HubJourney, WhoLooksAtAProfileOrAtWhatHeHasGainedIsNotReady) {
  Start({.player = "returning", .config = kWithoutSignals});
  const Partner leader(Settings());
  // Goes as far as the choice of a portrait, so the invitation arrives while windows lie over the
  // hub. They have to make way before ReadyButton can be clicked.
  for (const std::string button :
       {"BattleButton", "TwoAgainstTwo/Available", "UpPlayerView/Portrait", "ChangePortraitButton"})
    Click(button);
  Expect("SelectPortraitUIWindow");
  leader.Ask(calls::SendTeamInvite, MetaServer::Profile()->Id(), {});
  Click("SocialWidgetsUIWindow/ApplyButton");
  // Asks the leader's view of the lobby again and again, as a new status takes a while to get
  // there. The awaited status names the step if it doesn't come.
  const auto expectStatus = [&](LobbyMemberStatus status) {
    const auto isSo = [&] {
      const auto answer = leader.Ask(calls::GetLobbyInfo);
      return FindMember(*answer->lobby, MetaServer::Profile()->Id())->status == status;
    };
    Until(isSo, Format("{0}", status));
  };
  // His own portrait and his teammate's both open a profile over the hub. Either must take his
  // readiness back, or the battle could begin beneath the window. Each round gets ready anew.
  for (const std::string player : {"UpPlayerView", "DownPlayerView"}) {
    Click("ReadyButton");
    expectStatus(LobbyMemberStatus::Ready);
    Click(player + "/Portrait");
    expectStatus(LobbyMemberStatus::NotReady);
    Close();
  }
  Click("ReadyButton");
  expectStatus(LobbyMemberStatus::Ready);
  // This window comes without a click of his on the hub, yet it has to take his readiness back
  // just the same.
  GlobalServices::Get<IRewardsDisplayer>()->Show({.addedItems = ItemParser::Parse("Coins#10", *MetaServer::Config())},
                                                 true);
  Expect("RewardReceiveUIWindow");
  expectStatus(LobbyMemberStatus::NotReady);
}

TEST_F(HubJourney, OnlyWhoOwnsNoUnitThatCapturesFlagsFightsWithoutOne) {
  Start({.player = "returning"});
  // Waits until the client's inventory differs from the one held in before. An edit must therefore
  // change the inventory, or the wait would find nothing.
  const auto editOnAnotherDevice = [this](const std::function<void(Profile&)>& edit) {
    const auto before = MetaServer::Profile();
    StandIn().EditProfile(before->Id(), edit);
    Until([&] { return *MetaServer::Profile()->inventory != *before->inventory; }, "the other device's troops");
  };
  const auto openHub = [this] {
    for (const std::string button : {"BattleButton", "OneAgainstOne/Available"}) Click(button);
    Hover("StartBattleButton");
  };
  openHub();
  // He still owns the infantry but has it no longer in his deck. As he could put it back, he is
  // asked.
  editOnAnotherDevice([](Profile& profile) { std::erase(profile.GetCurrentDeckCards(), "usa_infantry"); });
  Click("StartBattleButton", 2);
  Expect("ConfirmPopupUIWindow", "Who captures flags?");
  Close();
  // Now he doesn't own it either, so there is nothing he could do in his troops, and the battle
  // starts without a question.
  editOnAnotherDevice([](Profile& profile) { profile.inventory->cards.Remove("usa_infantry"); });
  Click("TeamHubUIWindows/Back");
  openHub();
  Click("StartBattleButton");
  ExpectBattle(battle::BattleMode::PvpMode1X1, "WithoutFlags");
}

TEST_F(HubJourney, NobodyIsInvitedWhoComesUnderThePointer) {
  StartInMenu({.player = "returning", .config = kWithoutSignals});
  const auto friends = GlobalServices::Get<Friends>();
  // Gives the preview the player's own version, so that the button that invites is shown and not
  // the locked one. The event then makes an open search view refresh itself.
  const auto recommend = [&](const Partner& partner) {
    const auto preview = partner.Ask(calls::GetPlayersProfilePreviews, {partner.Id})->profiles.At(partner.Id).Hold();
    preview->simVersion = MetaServer::Profile()->SimVersion();
    friends->recommended = {preview, true};
    friends->FriendProfilesUpdated.Raise();
  };
  const Partner one(Settings());
  const Partner other(Settings());
  recommend(one);
  Click("BattleButton");
  Click("TwoAgainstTwo/Available");
  Hover("TeamUpButton");
  // The button is pressed over one player and released over another. Refresh sees that the id has
  // changed and forgets the press, so no click comes of it and the second player isn't invited.
  Mouse::Press();
  recommend(other);
  Mouse::Release();
  Wait(1s);
  EXPECT_FALSE(Find("SocialWidgetsUIWindow"));
}

// His device asks twice for the team before it takes up the search, and by then all is over.
TEST_F(HubJourney, AMemberFollowsALeaderWhoIsQuicker) {
  StartInMenu({.player = "returning", .config = kWithoutSignals});
  const Partner leader(Settings());
  int matches = 0;
  // Counts on the leader's line, which tells when the backend has found a match even while the
  // member's device is held up.
  leader.Hear<rpc::MatchFoundEvent>(RpcMethod::MatchFound, [&](const auto&) { ++matches; });
  const std::string id = MetaServer::Profile()->Id();
  StandIn().SetLongestSearch(2min);
  // goOn is what happens to the search while the member's last look at the team is held back;
  // expect is what he must see once he gets his answer.
  const struct {
    const char* name;
    std::function<void()> goOn;
    std::function<void()> expect;
  } cases[] = {
      {"he gives up", [&] { leader.Ask(calls::StopGameSearch); }, [&] { Hover("BattleButton"); }},
      {"he finds a match",
       [&] {
         StandIn().SetLongestSearch({});
         Until([&] { return matches > 0; }, "a match");
       },
       [&] {
         ExpectBattle(battle::BattleMode::PvpMode2X2, "MemberVersus");
         EXPECT_THAT(Log(), ::testing::HasSubstr("HandleRoomConnection matchmakingResult MatchFound"));
       }},
  };
  for (const auto& [name, goOn, expect] : cases) {
    SCOPED_TRACE(name);
    // Each round begins without a team and forms it anew, with the player as a member and not as
    // the leader.
    leader.Ask(calls::SendTeamInvite, id, {});
    Click("SocialWidgetsUIWindow/ApplyButton");
    Hover("ReadyButton");
    // The map is the leader's to choose. A member has no button for it but sees the choice on his
    // label.
    EXPECT_FALSE(Find("MapSelectionButton"));
    leader.Ask(calls::ChangeMap, leader.Ask(calls::GetLobbyInfo)->lobby->id, "LostCastle");
    Expect("PreferredMapName", "Lost Castle");
    leader.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
    // Holds back the answer to the first look at the team, so the leader can start his search
    // while the member's start is still waiting.
    StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::GetLobbyStatus);
    Click("ReadyButton");
    Until([&] { return StandIn().HasMetTrouble(); }, "the member's start");
    leader.Ask(calls::StartGameSearch);
    // Lets the first answer go and at once holds back the next. The start moves on to its second
    // look and waits there.
    StandIn().SetTrouble(Backend::Trouble::None);
    StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::GetLobbyStatus);
    Until([&] { return StandIn().HasMetTrouble(); }, "his last look at the team");
    // The search is given up or has found its match before the member hears of it.
    goOn();
    StandIn().SetTrouble(Backend::Trouble::None);
    expect();
  }
}

// The call is sent again, and its answer comes when the match has long been found.
TEST_F(HubJourney, ALeaderWhoHearsOfTheMatchBeforeOfHisSearchFights) {
  StartInMenu({.player = "returning", .config = kWithoutSignals});
  const Partner partner(Settings());
  int matches = 0;
  partner.Hear<rpc::MatchFoundEvent>(RpcMethod::MatchFound, [&](const auto&) { ++matches; });
  FormTeam(partner);
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
  // The backend keeps silent but does search, as the match that is found shows. The leader
  // therefore hears of the match while his own call is still open.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::StartGameSearch);
  Click("ReadyButton");
  Until([&] { return matches > 0; }, "a match");
  StandIn().SetTrouble(Backend::Trouble::None);
  ExpectBattle(battle::BattleMode::PvpMode2X2, "LeaderVersus");
  // The log shows that he came into the battle by the match that was found.
  EXPECT_THAT(Log(), ::testing::HasSubstr("HandleRoomConnection matchmakingResult MatchFound"));
}

// It has asked for the team already, and the loading screen isn't there yet.
TEST_F(HubJourney, ATeamThatStartsWaitsForWhoIsNotReadyButForNoDeckAndNoGift) {
  StartInMenu({.player = "returning", .config = kWithoutSignals});
  const Partner partner(Settings());
  FormTeam(partner);
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
  // The partner is ready, so this click starts the team. The lambda returns when the start hangs
  // on its held-back question for the team, which gives the case time to interfere.
  const auto begin = [this] {
    Hover("ReadyButton");
    StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::GetLobbyStatus);
    Click("ReadyButton");
    Until([this] { return StandIn().HasMetTrouble(); }, "the start");
  };
  begin();
  // He changes his mind while the start is waiting. Once it gets its answer, it has to end itself
  // instead of going on to a battle.
  Click("NotReadyButton");
  StandIn().SetTrouble(Backend::Trouble::None);
  Until([this] { return Log().find("Canceled 2v2 starting") != std::string::npos; }, "the end of the start");

  // The friend wavers too, and is ready again before this start has ended.
  begin();
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::NotReady);
  StandIn().SetTrouble(Backend::Trouble::None);
  // The first answer is let go and the second one held back, so that the partner's change falls
  // between the two looks.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::GetLobbyStatus);
  Until([this] { return StandIn().HasMetTrouble(); }, "the last look at the team");
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
  Click("NotReadyButton");  // It is too late for that.
  // At this point the start goes on whatever he opens. Troops that opened now would be noted in
  // s_visits, which has to be empty when the battle is there.
  Click("UpPlayerView/EditDeck");
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToRevealRunAsChild(
      GoTo<IMetaCardsState>(GlobalServices::Get<Resolver>()));
  StandIn().SetTrouble(Backend::Trouble::None);
  ExpectBattle(battle::BattleMode::PvpMode2X2, "TeamWithItsDeck");
  EXPECT_TRUE(s_visits.empty());
}

TEST_F(HubJourney, AnAdThatLedToNoBattleLeavesARankedTicket) {
  StartInMenu({.player = "veteran", .isPhone = true, .config = R"({"common": {"freeTicketsPerDay": 1}})"});
  AllowError("BeginMatch");
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    profile.currencies = {};
    profile.rating[protomodel::cards::Nation::USA] = 1'100;  // where people are rare
    profile.clientInfo->viewedAdsCount = 100;                // for crates and coins
  });
  Until([] { return Tickets() == 0; });
  Click("BattleButton");
  Click("Ranked/Available");
  ClickText("Watch an ad");
  ClickText("Agree");
  Hover("StartBattleButton");
  // The ad has been watched, but the battle can't begin. What he has given for it must not be
  // lost.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::BeginMatch);
  Click("StartBattleButton");
  Expect("UIWidgetPopupSomethingWentWrong");
  StandIn().SetTrouble(Backend::Trouble::None);
  Close();
  // The ad is made up for with a ticket: the count goes from 0 to 1.
  Until([] { return Tickets() == 1; }, "the ticket");
  // This time there is no ad on the way. The ticket pays, and the count is back at 0.
  for (const std::string button : {"BattleButton", "Ranked/Available", "StartBattleButton"}) Click(button);
  ExpectBattle(battle::BattleMode::RankedMatches, "RankedAgain");
  EXPECT_EQ(Tickets(), 0);
}

// The friends are asked for each minute, and the answer brings the profile along.
TEST_F(HubJourney, WhoIsReadyStaysSoUntilHisProfileChanges) {
  Start({.player = "returning", .config = kWithoutSignals});
  Expect(kMenu);
  const Partner partner(Settings());
  FormTeam(partner);
  // The partner isn't ready, so the player waits in the hub, where a readiness that was taken back
  // by mistake would show.
  Click("ReadyButton");
  Expect("NotReadyButton");
  const auto friends = GlobalServices::Get<IFriendsListCacher>()->RefreshFriends();
  Until([&] { return friends.IsDone(); }, "the friends");
  // An edit that changes nothing still gives the profile a newer time. Readiness must hang on what
  // the profile says, not on when it came.
  const auto time = MetaServer::Profile()->Modified();
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile&) {});
  Until([&] { return MetaServer::Profile()->Modified() > time; }, "a profile with another time");
  Wait(1s);
  EXPECT_TRUE(Find("NotReadyButton"));
  MetaServer::Instance()->Services()->Disconnect();  // The next login adds the minutes that he has played.
  const auto isLost = [] { return MetaServer::Instance()->Services()->IsDisconnected(); };
  // The loss is awaited before the return. Asked for at once, the line might not have broken yet,
  // and the case would run on too early.
  Until(isLost, "the loss of the line");
  Until([&] { return !isLost(); }, "the line");
  Wait(1s);
  EXPECT_TRUE(Find("NotReadyButton"));
  const auto rename = [this](const std::string& name) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) { profile.SetName(name); });
    Until([&] { return MetaServer::Profile()->Name() == name; }, "the new name");
  };
  // A new name is a real change: it takes his readiness back, and the hub shows it.
  rename("Scipio");
  Expect("ReadyButton");
  Expect("UpPlayerView", "Scipio");

  // The search goes on.
  StandIn().SetLongestSearch(2min);
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
  Click("ReadyButton");
  // The team may be null when it has ended, which counts as not searching.
  const auto isSearching = [&] {
    const auto team = partner.Ask(calls::GetLobbyInfo)->lobby;
    return team && team->status == protomodel::lobby::LobbyStatus::Searching;
  };
  Until(isSearching, "the search");
  // The same kind of change during a search must leave the search alone, unlike a moment ago in
  // the hub.
  rename("Hannibal");
  Wait(3s);
  EXPECT_TRUE(isSearching());
  const auto estimate = TranslateWith("LoadingScreen/ESTIMATED_TIME", 7);
  EXPECT_THAT(Texts("LabelTimeEstimated"), ElementsAre(estimate)) << "His friend sees what the configuration says.";
  StandIn().SetLongestSearch({});
  ExpectBattle(battle::BattleMode::PvpMode2X2, "AfterAChange");
}

// Each login brings another configuration, and neither a battle nor the hub behind it has a menu that looks after it.
TEST_F(HubJourney, ALostLineCostsATeamNeitherItsTroopsNorTheirStrength) {
  // The skin multiplies the health of its card by 9, which makes its effect easy to recognise in
  // the battle at the end.
  Start({.player = "returning",
         .config = R"({"featureFlags": {"enable_standalone_2x2_communications_ui": {"isEnabled": false}},
                       "unitSkins": {"usa_infantry_winter": {"cardId": "usa_infantry", "hpMultiplier": 9}}})"});
  Expect(kMenu);
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    profile.inventory->cards.At("usa_infantry")->skin = "usa_infantry_winter";
  });
  StartBattle();
  const Partner partner(Settings());
  FormTeam(partner);
  // The line breaks and returns while the battle is on, so the new login happens without a menu.
  // The team was formed before that and is to be shown after the battle.
  MetaServer::Instance()->Services()->Disconnect();
  const auto isLost = [] { return MetaServer::Instance()->Services()->IsDisconnected(); };
  Until(isLost, "the loss of the line");
  Until([&] { return !isLost(); }, "the line");
  Lose();
  ExpectLobby();
  // Opens the real troops from the hub, to see that the deck still has its cards after the new
  // login.
  Click("UpPlayerView/EditDeck");
  Expect("usa_infantry/InDeck");
  Close();
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
  Click("ReadyButton");
  ExpectBattle(battle::BattleMode::PvpMode2X2, "AfterALostLine");
  const auto* const army = Frame().PlayerData<simulation::RuntimePlayer>(Game().LocalPlayers().front());
  // The bound of 5 lies well below the skin's 9, so a card above it shows that the skin's strength
  // has reached the battle.
  EXPECT_TRUE(std::ranges::any_of(army->modifiers, [](const auto& card) { return card.health > 5; }));
}

TEST_F(HubJourney, NobodyIsLeftInATeamThatTheMenuDoesNotShow) {
  StartInMenu({.player = "returning", .config = kWithoutSignals});
  // Optional, because the last ending destroys the partner to break his line. The loop creates one
  // wherever he is missing.
  std::optional<Partner> partner;
  const std::pair<const char*, std::function<void()>> endings[] = {
      {"the player leaves", [&] { Click("TeamHubUIWindows/Back"); }},
      {"the line breaks as the player leaves",
       [&] {
         CachedConfigCleaner::ClearCache();  // The next login is complete only when all has come anew.
         const auto services = MetaServer::Instance()->Services();
         // Cuts the line at the moment the client has no team any more, so the backend may not
         // have heard of it yet.
         auto leaving = GlobalServices::Get<PlayerTeam>()->Changed.Subscribe([&](const PlayerTeam::News& news) {
           if (!news.now) services->Disconnect();
         });
         Click("TeamHubUIWindows/Back");
         Until([&] { return services->IsDisconnected(); }, "the loss of the line");
         // Ends before the line returns, or the next news without a team would cut it again.
         leaving.End();
         Until([&] { return !services->IsDisconnected(); }, "the line");
         Wait(1s);
         // Where the call hadn't gone out yet, it is made again after a while.
         Until([&] { return !partner->Ask(calls::GetLobbyInfo)->lobby; }, "the end of the team");
       }},
      {"the partner leaves", [&] { partner->Ask(calls::RemoveLobbyMember, partner->Id); }},
      {"the partner leaves while the leader chooses a map",
       [&] {
         Click("MapSelectionButton");
         Expect("MapElement");
         partner->Ask(calls::RemoveLobbyMember, partner->Id);
       }},
      {"the partner leaves as the team starts",
       [&] {
         partner->Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
         // The line breaks at the start's question for the team, and the partner leaves before the
         // player can ask again.
         StandIn().SetTrouble(Backend::Trouble::Cut, RpcMethod::GetLobbyStatus);
         Click("ReadyButton");
         Until([&] { return StandIn().HasMetTrouble(); }, "the start");
         partner->Ask(calls::RemoveLobbyMember, partner->Id);
         StandIn().SetTrouble(Backend::Trouble::None);
       }},
      {"the partner's line ends", [&] { partner.reset(); }},
  };
  for (const auto& [name, end] : endings) {
    SCOPED_TRACE(name);
    if (!partner) partner.emplace(Settings());
    FormTeam(*partner);
    Hover("ReadyButton");
    end();
    // However the team ended, the player is back in the menu and his client has no team. The
    // backend is asked too while there is a partner to ask.
    Hover("BattleButton");
    EXPECT_FALSE(GlobalServices::Get<PlayerTeam>()->Current());
    if (partner) EXPECT_FALSE(partner->Ask(calls::GetLobbyInfo)->lobby);
  }
}

TEST_F(HubJourney, ATeamThatEndsWhileItsHubOpensIsNotShown) {
  StartInMenu({.player = "veteran", .config = kWithoutSignals});
  const Partner partner(Settings());
  // The window over the menu is there before the team forms, so the hub has to come up from behind
  // it.
  Click("CustomPopupBanner");
  Expect("CustomPopupWindow");
  FormTeam(partner);
  // The team is over at once. The three seconds are for a hub that was already on its way and
  // would now show a team that is gone.
  partner.Ask(calls::RemoveLobbyMember, partner.Id);
  Wait(3s);
  EXPECT_NE(TopWindow(), "TeamHubUIWindows");
}

TEST_F(HubJourney, TheHubOutlastsALostLineAndRefusedCalls) {
  StartInMenu({.player = "returning",
               .config = R"({"featureFlags": {"enable_standalone_2x2_communications_ui": {"isEnabled": false}}})"});
  const Partner partner(Settings());
  // The line breaks at the question for the teammate's profile. The hub has to show him all the
  // same once the line is back.
  StandIn().SetTrouble(Backend::Trouble::Cut, RpcMethod::FindPlayerById);
  FormTeam(partner);
  Until([this] { return StandIn().HasMetTrouble(); }, "the lost line");
  StandIn().SetTrouble(Backend::Trouble::None);
  Expect("DownPlayerView", "In a team");
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::EditsDeck);
  Expect("DownPlayerView", Translate("Social/SOCIAL_STATUS_EDITING_DECK"));
  // Now the line holds but the question is refused. His status must still be drawn, with what is
  // known of him.
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::FindPlayerById);
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::NotReady);
  Until([this] { return StandIn().HasMetTrouble(); }, "the unanswered question for his new deck");
  Wait(300ms);
  Expect("DownPlayerView", "In a team");
  StandIn().SetTrouble(Backend::Trouble::None);
  // A rating that he gets just now can be on the screen only if his profile was fetched anew.
  StandIn().EditProfile(partner.Id, [](Profile& profile) { profile.SetCurrentRating(711); });
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
  Expect("DownPlayerView", "711");  // The next news of him ask again.
  partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::NotReady);
  // Without a method, more than one kind of call is refused, among them his change to ready. The
  // hub must stay usable: the second click works, and the team still exists.
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("ReadyButton");
  Wait(3s);
  StandIn().SetTrouble(Backend::Trouble::None);
  Click("ReadyButton");
  Expect("NotReadyButton");
  EXPECT_TRUE(partner.Ask(calls::GetLobbyInfo)->lobby);
}

TEST_F(HubJourney, ATeamFightsAgainAndOneThatFormsDuringABattleIsShownAfterwards) {
  StartInMenu({.player = "returning",
               .config = R"({"featureFlags": {"enable_standalone_2x2_communications_ui": {"isEnabled": false}}})"});
  const Partner partner(Settings());
  FormTeam(partner);
  int news = 0;
  // Counts what the partner hears of the lobby. It is set to 0 before the battle ends, so what
  // comes later belongs to the player's return.
  partner.Hear<rpc::LobbyChangedEvent>(RpcMethod::LobbyChanged, [&](const auto&) { ++news; });
  // Plays the partner's return from the battle: he has another rating and isn't ready any more.
  const auto returnWith = [&](int rating) {
    StandIn().EditProfile(partner.Id, [&](Profile& profile) { profile.SetCurrentRating(rating); });
    partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::NotReady);
  };
  // In the first round the partner is back before the player, in the second after him. The ratings
  // 711 and 722 differ, so the hub of the second round can't pass with the profile of the first.
  for (const auto& [picture, isPartnerFirst, rating] :
       {std::tuple("TeamBattle", true, 711), {"TeamAgain", false, 722}}) {
    Click("ReadyButton");
    // The player is ready first and waits, so here it is the partner who sets the battle off.
    Expect("WaitingText");
    partner.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
    ExpectBattle(battle::BattleMode::PvpMode2X2, picture);
    if (isPartnerFirst) returnWith(rating);
    news = 0;
    Lose();
    ExpectLobby();
    Expect("DownPlayerView", "In a team");
    // The partner must be told of the return. In the second round this also makes sure that he
    // comes back later than the player.
    Until([&] { return news > 0; }, "the partner to hear that the player is back");
    if (!isPartnerFirst) returnWith(rating);
    Expect("DownPlayerView", Format("{0}", rating));
  }
  Click("TeamHubUIWindows/Back");
  Expect(kMenu);
  Until([&] { return !partner.Ask(calls::GetLobbyInfo)->lobby; }, "the team's end");

  // Here the team forms while another battle is on, where its hub can't be shown. It has to appear
  // when that battle is over.
  StartBattle();
  FormTeam(partner);
  Lose();
  ExpectLobby();
  Hover("ReadyButton");
  Expect("DownPlayerView", "In a team");
}

TEST_F(HubJourney, ASearchAloneGoesOnWhenAFriendAcceptsMeanwhile) {
  StartInMenu({.player = "returning", .config = kWithoutSignals});
  const Partner partner(Settings());
  StandIn().SetLongestSearch(2min);
  Click("BattleButton");
  Click("OneAgainstOne/Available");
  Click("StartBattleButton");
  Expect("Search/ModeText", "1v1");
  // The team is there while the search for one goes on. It must neither end that search nor put
  // the hub in its place.
  FormTeam(partner);
  // Each change of status is news of the team for the searching player. The check comes before the
  // change, so the last change is checked after the loop.
  for (const auto status : {LobbyMemberStatus::EditsDeck, LobbyMemberStatus::NotReady}) {
    Wait(3s);
    EXPECT_TRUE(StandIn().IsSearching(MetaServer::Profile()->Id()));
    partner.Ask(calls::ChangeLobbyMemberStatus, status);
  }
  Wait(3s);
  EXPECT_TRUE(StandIn().IsSearching(MetaServer::Profile()->Id()));
  StandIn().SetLongestSearch({});
  // The battle is the one that he searched for alone. The team is shown afterwards.
  ExpectBattle(battle::BattleMode::PvpMode1X1, "FriendWaits");
  Lose();
  ExpectLobby();
  Expect("DownPlayerView", "In a team");

  // Who calls his search off comes to his friend, too.
  Click("TeamHubUIWindows/Back");
  StandIn().SetLongestSearch(2min);
  for (const std::string button : {"BattleButton", "OneAgainstOne/Available", "StartBattleButton"}) Click(button);
  Expect("Search/ModeText", "1v1");
  FormTeam(partner);
  // Without a team this would lead to the menu, as in CancelASearch. With one it leads to the hub,
  // and the team must still exist at the backend.
  Click("CancelButton");
  Expect("DownPlayerView", "In a team");
  Hover("ReadyButton");
  EXPECT_TRUE(partner.Ask(calls::GetLobbyInfo)->lobby);
}

}  // namespace
}  // namespace game::team_hub
