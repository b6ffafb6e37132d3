// From the end of a battle back to the main menu.
#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "backend/backend.h"
#include "battle/content/engine_db.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/battle_profile_holder.h"
#include "battle/contracts/rts_game.h"
#include "battle/session/battle_unload_tools.h"
#include "battle/session/session_context.h"
#include "battle/statistics/match_data.h"
#include "client/testing/battle_journey.h"
#include "client/testing/partner.h"
#include "client/testing/rewards.h"
#include "client/testing/seen_objects.h"
#include "client/testing/visited.h"
#include "features/game_over/game_over.h"
#include "features/game_over/game_over_reward_view.h"
#include "features/game_over/progression_calculators.h"
#include "features/login/code_link.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"
#include "meta/items/item_parser.h"
#include "meta/rules/lists.h"
#include "meta/rules/subscription_ops.h"
#include "meta/server/meta_server.h"
#include "net/service/service_manager.h"
#include "platform/core/id_hash.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep/prototype.h"
#include "platform/lockstep_view/session_runner.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/match/match.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/commands.h"
#include "simulation/model/runtime_config.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruitment.h"
#include "ui/routes/friends.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/shop_states.h"
#include "ui/routes/social.h"

namespace game::game_over {
namespace {

using namespace std::chrono_literals;
using battle::BattleMode;
using protomodel::player::Profile;
using ::testing::Contains;
using ::testing::ElementsAre;

// The windows opened through Friends and VisitedOffer, in order. It outlives a single test, so the
// tests that compare it clear it first.
std::vector<std::string> s_opened;
// Friends looks this up at each question, so a test may set it after Start, once the teams are
// known, but before the result is shown.
std::string s_friend;

// A snapshot of what a battle changes. The initialisers read the current profile at the moment of
// declaration, so where a test declares "before" and "after" decides what it measures, and a
// profile has to be loaded by then.
struct Account {
  int won = MetaServer::Profile()->gameInfo->battlesWon;
  int lost = MetaServer::Profile()->gameInfo->battlesLost;
  int rating = MetaServer::Profile()->RatingTotalCurrent();
  std::int64_t coins = MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Coins);

  bool operator==(const Account&) const = default;
};

// Answers for friends and social windows in one object. Invitations live in a set of ids, and
// windows are noted by name in s_opened instead of being opened.
class Friends final : public Implements<IFriendsController, ISocialWindows> {
 public:
  void Clear() override { _invited.clear(); }
  void AddIdToCached(const std::string& id) override { _invited.insert(id); }
  Task<bool> SendInviteToFriends(std::string, std::string) override {
    // Throwing makes a request sent for a bot show up as an error instead of passing unnoticed.
    throw InvalidOperationException("Bots get no invitation.");
  }
  bool CanSendInvite(const Profile& profile, const std::string& id) override {
    return !_invited.contains(id) && !IsPlayersFriends(profile, id);
  }
  bool IsInvitedToFriendsCached(const std::string& id) override { return _invited.contains(id); }
  // The answer is no for everybody, so an invited state seen in a test can only come from the
  // cached ids.
  Task<bool> IsInvitedToFriends(std::string) override { return FromResult(false); }
  bool IsPlayersFriends(const Profile&, const std::string& id) override { return id == s_friend; }
  Task<> UpdateOutgoingInvites() override { return CompletedTask(); }

  Task<> OpenOwnProfile() override { return Open("own profile"); }
  Task<> OpenProfile(ProfileWindowModel model) override { return Open(Format("{0}", model.State)); }
  Task<> OpenReport(std::string, std::function<void()>) override { return Open("report"); }
  Task<> ShowWarning(WarningPopupType type) override { return Open(Format("{0}", type)); }
  Task<> OpenFriendsHub() override { return Open("friends"); }

 private:
  static Task<> Open(std::string window) {
    s_opened.push_back(std::move(window));
    return CompletedTask();
  }

  std::set<std::string> _invited;
};

class BuysSubscription final : public Implements<IBuySubscriptionState> {
 public:
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    co_await NextFrame(token);
    // Adds the day to the local profile directly, so the caller finds a subscriber when this state
    // goes back, without any shop involved.
    SubscriptionOps::AddDays(*MetaServer::Profile(), 1);
    co_return StateMachineInstruction::GoBack;
  }
};

// The player goes on to the shop from the second one.
class VisitedOffer final : public Implements<IOffersState> {
 public:
  explicit VisitedOffer(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  Task<> OnStart(OfferWrappedData offer, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    s_opened.push_back(offer.Id());
    return CompletedTask();
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    co_await NextFrame(token);
    // OnStart has already noted the current offer, so the count is 1 on the first visit, which
    // goes back, and 2 on the second, which goes on to the shop. That holds only if s_opened was
    // empty before.
    co_return s_opened.size() == 2 ? GoTo<IShopState>(_resolver, {}) : StateMachineInstruction::GoBack;
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
};

class GameOverJourney : public BattleJourney {
 protected:
  // Giving up at once isn't paid.
  void LoseLater() {
    // Moves the recorded time of the battle two minutes into the past on the backend, which spares
    // the test the waiting.
    StandIn().EditProfile(MetaServer::Profile()->Id(),
                          [](Profile& profile) { profile.gameInfo->lastBattle->time -= 2 * protomodel::kMinute; });
    Lose();
  }

  // Leaves the battle without passing through the screens after it, as happens when something else
  // unloads it. The map's name comes from the battle's services, so a battle has to be loaded.
  void UnloadBattle() {
    const auto unload = session::BattleUnloadTools::UnloadBattleAndLoadMeta(
        BattleServices::Get<battle::IBattleModeProvider>()->CurrentMapName, lockstep::SessionRunner::Default());
    Until([&] { return unload.IsDone(); }, "the battle's unload");
  }

  void ExpectCoinsCard(std::int64_t coins) { Expect("GameOverRewardView", std::to_string(coins)); }

  void Look(const std::string& picture) {
    Wait(4s);
    CheckScreen();
    Picture(picture);
  }
};

class GameOverOnEachDevice : public GameOverJourney, public ::testing::WithParamInterface<bool> {};

// Goes through result, rewards, statistics and graphs, returns to the result twice and presses the
// buttons too often on purpose. The account read after a restart has to equal the one read when
// the result first appeared.
TEST_P(GameOverOnEachDevice, AWinCountsOnceHoweverOftenTheWindowIsReopened) {
  Start({.player = "climber", .isPhone = GetParam()});
  const Account before;
  Click("BattleButton");
  Click("OneAgainstOne/Available");
  Click("StartBattleButton");
  Until(
      [] {
        // TryGet is used because the battle's services may not be there yet while the battle
        // loads; the condition is simply asked again.
        std::shared_ptr<battle::IRTSGame> game;
        return BattleServices::TryGet(game) && game->IsRunning();
      },
      "the battle");
  ExpectGone("LoadingScreenUIWindow");
  Wait(1s);
  Win();

  Expect("ResultPage", "The enemy has surrendered");
  const Account after;
  EXPECT_EQ(after.won, before.won + 1);
  Expect("AlliesBlocks1/RatingText", std::to_string(after.rating));
  Click("ChooseLike");
  Click("EnemyBlocks1/SocialActionButton");
  Expect("EnemyBlocks1", "Liked");
  Look("Result");

  // The point is taken while the button is visible and used again after the page has changed, when
  // the button itself could no longer be found.
  const auto button = FreePointOf(Find("ResultPage/ContinueButton"));
  Click("ContinueButton", 2);
  ClickAt(*button);  // of a slow double click, too, nothing is meant for the next page
  Expect("RatingReward", std::to_string(after.rating - before.rating));
  ExpectCoinsCard(after.coins - before.coins);
  Look("Rewards");
  EXPECT_THAT(Texts("ProgressionListView"), Contains(std::to_string(after.rating)));
  // In this test only the phone offers the ad; the desktop run expects no button.
  EXPECT_EQ(Find("AdButton") != nullptr, GetParam());

  Close();
  Click("PlayerStatisticsButton");
  Expect("PlayerBlockView", TranslateWith("GameOver/WIN_STREAK", 1));
  // The statistics show the rating with which the player entered the battle, unlike the result
  // page, which already shows the new one.
  Expect("PlayerBlockView/RatingText", std::to_string(before.rating));
  Look("Statistics");
  Click("NextPlayerButton");
  ExpectGone("PlayerBlockView/WinStreak");
  Close();

  Click("ReturnButton");
  // The mark is there until the graphs have been opened once; further down the same page is
  // expected without it.
  Expect("OpenGraphsNewMark");
  Click("OpenGraphsButton");
  for (const std::string tab : {"VictoryPoints", "Troops", "Supply"}) {
    Click(tab + "Tab");
    Look(tab + "Graph");
  }
  Click("Back");
  ExpectCoinsCard(after.coins - before.coins);
  Click("ReturnButton");
  Expect("EnemyBlocks1", "Liked");
  EXPECT_FALSE(Find("OpenGraphsNewMark"));
  Click("ContinueButton");
  ClickAt(*button);
  ExpectCoinsCard(after.coins - before.coins);
  Wait(1s);
  Click("ExitButton", 2);
  Expect("MetaMainUIWindow");

  // The first showing of the result and the two clicks on ReturnButton make 3.
  EXPECT_EQ(GlobalServices::Get<session::ISessionContextProvider>()->BattlesCount(), 3) << "each return counts";
  // After the restart the profile comes from the backend again, so the comparison would reveal a
  // win that was counted twice there or only on the device.
  Restart();
  EXPECT_EQ(Account(), after);
}

INSTANTIATE_TEST_SUITE_P(, GameOverOnEachDevice, ::testing::Bool(),
                         [](const auto& info) { return info.param ? "Phone" : "Desktop"; });

// What a win has to bring in one mode. The second player's block, by contrast, is derived from the
// mode itself.
struct KindOfResult {
  BattleMode mode;
  std::string map;
  bool isRated;
  int adMultiplier;  // 0: the mode has no reward that an ad could multiply
};

class GameOverOfEachMode : public GameOverJourney, public ::testing::WithParamInterface<KindOfResult> {};

TEST_P(GameOverOfEachMode, AWinEndsWithTheResultOfItsMode) {
  const auto& [mode, map, isRated, adMultiplier] = GetParam();
  const bool isCustom = battle::BattleModeExtension::IsCustomMatch(mode);
  Start({.player = "veteran", .isPhone = true});
  // A custom match is started as an ordinary duel and turned into its real mode while it runs.
  // This has to happen before Win, as the result is judged by the mode found then.
  StartBattle(isCustom ? BattleMode::PvpMode1X1 : mode, map);
  if (isCustom) {  // as it comes out of a room, without other players here
    const auto battle = BattleServices::Get<battle::IBattleModeProvider>();
    battle->BattleMode = mode;
    battle->IsTraining = true;
  }
  // Taken after the battle has started, so whatever the start changes in the profile stays out of
  // the differences below.
  const Account before;
  Win();
  Expect("ResultPage", "The enemy has surrendered");
  EXPECT_EQ(Find("DeltaRatingPlayer") != nullptr, isRated);
  EXPECT_EQ(Find("EnemyBlocks2") != nullptr, battle::BattleModeExtension::Is2X2(mode));
  const Account after;
  EXPECT_EQ(after.rating > before.rating, isRated);
  Click("ContinueButton");
  // The card is expected in unrated modes too, where an unchanged rating makes it 0.
  Expect("RatingReward", std::to_string(after.rating - before.rating));
  if (adMultiplier > 0) {
    Click("WatchButton");
    ClickText("Agree");
    // The card shows the whole reward, not the addition: with a multiplier of 3, a win worth 100
    // coins has to read 300.
    ExpectCoinsCard(adMultiplier * (after.coins - before.coins));
  } else {
    EXPECT_FALSE(Find("AdButton"));
  }
  Look(Format("{0}", mode));
  ExpectLobby();
}

INSTANTIATE_TEST_SUITE_P(, GameOverOfEachMode,
                         ::testing::Values(KindOfResult{BattleMode::AiMode1X1, "Coastlane", false, 0},
                                           KindOfResult{BattleMode::PvpMode1X1, "Coastlane", true, 2},
                                           KindOfResult{BattleMode::PvpMode2X2, "ThreeBridges", true, 2},
                                           KindOfResult{BattleMode::RankedMatches, "", true, 3},
                                           KindOfResult{BattleMode::WhatIf, "", true, 3},
                                           KindOfResult{BattleMode::CommunityTournaments, "", true, 2},
                                           KindOfResult{BattleMode::CustomMatch1X1, "Coastlane", false, 0}),
                         [](const auto& info) { return ToString(info.param.mode); });

// One way in which the backend can fail while a battle ends. Without leavesAlly the player wins a
// duel; with it he gives up in a team battle, so defeats are covered as well.
struct BadLine {
  Backend::Trouble trouble;
  bool leavesAlly = false;  // who fights on when the player gives up
};

class GameOverOnABadLine : public GameOverJourney, public ::testing::WithParamInterface<BadLine> {};

// While the trouble lasts, the player sees a message and no result. Once it is over, the account
// has to change by exactly one battle and stay the same after a restart.
TEST_P(GameOverOnABadLine, TheResultArrivesExactlyOnce) {
  const auto [trouble, leavesAlly] = GetParam();
  Start({.player = "climber"});
  const Account before;
  StartBattle(leavesAlly ? BattleMode::PvpMode2X2 : BattleMode::PvpMode1X1, leavesAlly ? "ThreeBridges" : "Coastlane");
  StandIn().SetTrouble(trouble);
  if (trouble == Backend::Trouble::Cut) {  // It is lost before the battle ends, and again with each login.
    // Asking for the profile makes the client run into the broken line while the battle still goes
    // on. Twenty seconds later there must be no window about it, since the battle can be played
    // without the backend.
    MetaServer::GetProfile().Forget();
    Until([&] { return StandIn().HasMetTrouble(); }, "the broken line");
    Wait(20s);
    EXPECT_FALSE(Find("ReconnectMetaUIWindowCritical"));
  }
  // The surrender goes out as a single command because the ally fights on: the battle ends for
  // this player, not for everybody.
  leavesAlly ? Game().SendCommand(simulation::SurrenderCommand()) : Win();
  Wait(40s);
  EXPECT_FALSE(Find("ResultPage"));
  // A lost line is reported by the reconnect window, and the other troubles by an information
  // popup. Each check also makes sure that the wrong one of the two is absent.
  const bool isLineLost = trouble == Backend::Trouble::Cut;
  EXPECT_EQ(Find("ReconnectMetaUIWindowCritical") != nullptr, isLineLost);
  EXPECT_EQ(Find("WidgetPopupInfo") != nullptr, !isLineLost);
  CheckScreen();

  // The trouble has to be lifted before the click, so that the retry meets a backend that answers.
  StandIn().SetTrouble(Backend::Trouble::None);
  Click("ContinueButton");
  // Any difference will do here, as the battle may have been won or lost; the next lines tell
  // which.
  Until([&] { return Account() != before; }, "the new profile");
  const Account after;
  EXPECT_EQ(after.won, before.won + (leavesAlly ? 0 : 1));
  EXPECT_EQ(after.lost, before.lost + (leavesAlly ? 1 : 0));
  if (!leavesAlly) ExpectCoinsCard(after.coins - before.coins);
  ExpectLobby();
  Restart();
  EXPECT_EQ(Account(), after);
}

INSTANTIATE_TEST_SUITE_P(, GameOverOnABadLine,
                         ::testing::Values(BadLine{Backend::Trouble::Late}, BadLine{Backend::Trouble::Silent},
                                           BadLine{Backend::Trouble::Cut}, BadLine{Backend::Trouble::Refused},
                                           BadLine{Backend::Trouble::Cut, true}),
                         [](const auto& info) {
                           // Names of parameterised tests have to be unique, and Cut occurs twice;
                           // the suffix tells the two apart.
                           return Format("{0}{1}", info.param.trouble, info.param.leavesAlly ? "AndAnAllyLeft" : "");
                         });

// Neither at once nor at the next start, for which a victory is kept that the backend hasn't heard of.
TEST_F(GameOverJourney, AVictoryDoesNotDecideTheBattleThatAnotherDeviceHasBegun) {
  Start({.player = "climber"});
  // The first round lets the backend answer the victory, which it must not count. The second
  // leaves the report unanswered, so that the victory is kept and told again after the restart,
  // with the same outcome.
  for (const bool isKept : {false, true}) {
    StartBattle(BattleMode::PvpMode1X1);
    const Account before;
    const auto onPhone = [] { return MetaServer::Profile()->gameInfo->lastBattle->matchId == "on the phone"; };
    // Gives the last battle on the backend another id, as if a second device had started one. The
    // test waits until the client knows of it, or the victory would still match its own battle.
    StandIn().EditProfile(MetaServer::Profile()->Id(),
                          [](Profile& profile) { profile.gameInfo->lastBattle->matchId = "on the phone"; });
    Until(onPhone, "the new profile");
    if (isKept) StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::WinMatch);
    Win();
    Wait(1s);
    if (isKept) {
      // Unloading while the result is awaited logs this error, so it has to be allowed beforehand.
      AllowError("The result of the battle can't be shown");
      UnloadBattle();
      Restart();
    } else {
      ExpectLobby();
    }
    EXPECT_EQ(Account(), before);
    // The other device's battle must still be the last one and still be open, so the victory has
    // not closed it either.
    EXPECT_TRUE(onPhone() && !MetaServer::Profile()->gameInfo->lastBattle->completed);
  }
}

TEST_F(GameOverJourney, TheResultDoesNotWaitForTheListOfInvitations) {
  Start({.player = "climber"});
  StartBattle();
  AllowError("keeps the interface waiting");
  // Only the list of invitations stays unanswered. The report of the victory gets through, so a
  // result page that doesn't appear could be blamed on the list alone.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::GetFriendOutcomingInvites);
  Win();
  Wait(20s);
  EXPECT_TRUE(Find("ResultPage"));
  StandIn().SetTrouble(Backend::Trouble::None);
  ExpectLobby();
}

TEST_F(GameOverJourney, ABattleThatIsUnloadedWhileItsResultIsAwaitedCountsAllTheSame) {
  Start({.player = "climber"});
  const Account before;
  StartBattle(BattleMode::PvpMode1X1);
  AllowError("The result of the battle can't be shown");
  // The report is left without an answer, so the battle is unloaded in the middle of the wait. The
  // account must not move until the backend answers, and then the win has to arrive without the
  // battle that sent it.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::WinMatch);
  Win();
  Wait(2s);
  UnloadBattle();
  EXPECT_EQ(Account(), before);
  StandIn().SetTrouble(Backend::Trouble::None);
  Until([&] { return Account().won > before.won; }, "the new profile");
  ExpectLobby();
}

// Each kind of unit that has fought brings a card.
TEST_F(GameOverJourney, TheCoinsAndTheAdStayInSightBesideManyCards) {
  Start({.player = "veteran", .isPhone = true});
  StartBattle(BattleMode::PvpMode1X1);
  Win();
  Click("ContinueButton");
  Expect("AdButton");
  // The view is filled by hand with five kinds of unit beside coins and pass points, because the
  // short battle before it wouldn't bring so many cards.
  const auto rewards = Find("GameOverRewardView")->GetComponent<GameOverRewardView>();
  const auto items = ItemParser::Parse(
      "mp_usa_infantry#3,mp_usa_machine_gun#3,mp_usa_tank#3,mp_usa_artillery#3,mp_usa_scout_car#3,Coins#55,PassPoints#"
      "10",
      *MetaServer::Config());
  rewards->Initialize(items, 28, MetaServer::Profile()->SelectedNation());
  rewards->SetStayState();
  Look("ManyRewards");
  ExpectCoinsCard(55);
  // A free point means that nothing covers the button, which merely finding it wouldn't prove.
  EXPECT_TRUE(FreePointOf(Find("WatchButton")));
  ExpectLobby();
}

TEST_F(GameOverJourney, ABarBeginsEmptyIfItsDayOrSeasonHasBegunDuringTheBattle) {
  Start({.player = "veteran"});
  auto& now = *MetaServer::Profile();
  now.battlePass->points += 10;
  for (auto& event : now.eventsCollection->activeEvents) event->progress = 3;
  // Adds up the values at which the bars start. The rating is left out, as it doesn't begin anew
  // with a day or a season.
  const auto sumBefore = [](const Profile& before) {
    int sum = 0;
    for (const auto& bar : CalculateProgressions(before, *GlobalServices::Get<IFeatureControlSystem>()))
      if (bar.id != "rating") sum += bar.before.value;
    return sum;
  };
  Profile before = now;
  // Makes sure that there is something to reset; without it the 0 expected at the end would prove
  // nothing.
  EXPECT_GT(sumBefore(before), 0);
  // Each of the three changes puts one kind of progress into an earlier period: another battle
  // pass, the quests of the day before, and events that began a week earlier.
  before.battlePass->id = "former";
  before.dailyQuestsSession->startTime -= protomodel::kDay;
  for (auto& event : before.eventsCollection->activeEvents) event->startTime -= 7 * protomodel::kDay;
  EXPECT_EQ(sumBefore(before), 0);
}

TEST_F(GameOverJourney, ABattleThatEndsBeforeAnybodyHasEnteredHasAResult) {
  Start({.player = "climber"});
  StartBattle(BattleMode::PvpMode1X1);
  // Hands over match data that holds nothing but the reason of the defeat. The result page has to
  // cope with no players, no statistics and no duration.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToGameOverWindow(
      std::make_shared<MatchData>(MatchData{.reason = simulation::DefeatReason::Surrender}), 0);
  Expect("ResultPage", "The enemy has surrendered");
  ExpectLobby();
}

// Two squads within a second, and none after them.
TEST_F(GameOverJourney, TheGraphOfAnArmyEndsWithItsSize) {
  using namespace simulation;
  Start({.player = "climber"});
  StartBattle();
  const auto me = Game().LocalPlayers().front();
  const auto size = [me] { return TryGetPlayerState(Frame(), me)->teamPoints; };
  const auto recruiter = TryGetRecruiterRef(Frame(), me);
  // The supply is given rather than earned, so that the two squads can follow each other at once.
  TryGetPlayerState(Stage(), me)->supply = 500;
  for (const auto* const card : {"usa_infantry", "usa_machine_gun"}) {
    const int before = size();
    RecruitSquadCommand command;
    command.creatorRef = recruiter;
    command.squadHash = IdHash(card);
    Game().SendCommand(command);
    // Waiting for the larger army lets the second round start from a size that already includes
    // the first squad.
    Until([&] { return size() > before; }, "the squad");
  }

  // Stays empty if the event isn't raised or the series has no samples, and an empty optional
  // equals no number, so the comparison at the end fails in both cases.
  std::optional<float> last;
  const auto onEnd = GlobalServices::Get<IGameOverObserver>()->OnGameOver.Subscribe([&](const MatchData& match) {
    const auto team = std::to_string(match.playerTeamData.front().playerData.team);
    for (const auto& [time, value] :
         match.matchStatistics.matchStatistics->teamsStatistics.At(team)->troopLimitDynamicStatistics->timeSeries)
      last = value;
  });
  // Read before Win, while the battle still has a current frame.
  const auto end = static_cast<float>(size());
  Win();
  EXPECT_EQ(last, end);
}

// Covers both ways of closing the game before a result is shown: after the enemy has given up, and
// in the middle of an open battle.
TEST_F(GameOverJourney, ClosingTheGameInARankedBattleIsADefeatUnlessItIsWon) {
  Start({.player = "veteran"});
  for (const bool isWon : {true, false}) {
    const Account before;
    StartBattle(BattleMode::RankedMatches, "");
    if (isWon) {
      // The last local player is the opponent here. Sending his surrender directly lets the test
      // stop at the report of the victory, before the result window appears.
      Game().SendCommand(Game().LocalPlayers().back(), simulation::SurrenderCommand());
      Until([&] { return Account().won > before.won; }, "the report");
      EXPECT_FALSE(Find("AnimatedGameOverUIView"));
    }
    Restart();
    BattleServices::DeInitialise();  // as the program's end would have done
    // After a victory the condition holds at once, and the checks below do the work; after an open
    // battle it waits until the defeat has been counted.
    Until([&] { return Account().lost == before.lost + (isWon ? 0 : 1); }, "the end of the battle");
    const Account after;
    EXPECT_EQ(after.won, before.won + (isWon ? 1 : 0));
    EXPECT_EQ(after.rating > before.rating, isWon);
  }
}

TEST_F(GameOverJourney, AVictoryCountsThoughTheGameIsClosedBeforeTheBackendIsBack) {
  Start({.player = "veteran"});
  // The progress of an event that counts victories. It shows that a win reported late also reaches
  // the events, not only the battle count.
  const auto pointsOfSprint = [] {
    return FindById("sprint_victory", MetaServer::Profile()->eventsCollection->activeEvents)->progress;
  };
  for (const auto mode : {BattleMode::PvpMode1X1, BattleMode::RankedMatches}) {
    const Account before;
    const int points = pointsOfSprint();
    StartBattle(mode);
    RestartBackend();
    // The backend comes back in maintenance that is announced to last 600,000 milliseconds, or ten
    // minutes, so the victory meets nobody who could count it.
    StandIn().SetStatus({ServerStatus::Mode::Maintenance, ToEpochMilli(DeviceClock::UtcNow()) + 600'000});
    Win();
    Expect("MaintenancePopup");
    Restart();
    BattleServices::DeInitialise();  // as the program's end would have done
    // Waits for exactly one more win; a victory counted twice in one step would let this run out
    // of time.
    Until([&] { return Account().won == before.won + 1; }, "the victory");
    EXPECT_EQ(Account().lost, before.lost);
    EXPECT_GT(Account().rating, before.rating);
    EXPECT_GT(pointsOfSprint(), points);
  }
}

TEST_F(GameOverJourney, AVictoryCountsThoughTheGameIsClosedWithoutALine) {
  Start({.player = "veteran"});
  const Account before;
  StartBattle(BattleMode::RankedMatches);
  // The sign-in is cut before the line is dropped; in the other order the client might be logged
  // in again before the trouble begins.
  StandIn().SetTrouble(Backend::Trouble::Cut, protomodel::rpc::RpcMethod::SignIn);
  MetaServer::Instance()->Services()->Disconnect();
  Win();
  Expect("ReconnectMetaUIWindowCritical");
  Restart();
  BattleServices::DeInitialise();  // as the program's end would have done
  Until([&] { return Account().won == before.won + 1; }, "the victory");
  // A ranked battle that is closed while open counts as a defeat, so an unchanged number shows
  // that this one was known to be won.
  EXPECT_EQ(Account().lost, before.lost);
  EXPECT_GT(Account().rating, before.rating);
}

TEST_F(GameOverJourney, AVictoryCountsAsSoonAsItsPlayerIsBackFromAnotherAccount) {
  Start({.player = "veteran"});
  const Account before;
  // An own copy of the id, because switching the account replaces the profile it comes from.
  const std::string winner(MetaServer::Profile()->Id());
  StartBattle(BattleMode::PvpMode1X1);
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::WinMatch);
  Win();
  Expect("WidgetPopupInfo", "Your result isn't saved yet");
  // Switches to the partner and then back to the winner. The refusal is lifted as soon as the
  // partner is in, so from then on only the wrong player stands in the way of the victory.
  for (const auto& id : {Partner(Settings()).Id, winner}) {
    login::SwitchAccount(id, StandIn().SecretOf(id).value()).Forget();
    Until([&] { return MetaServer::Profile()->Id() == id; }, "the other player");
    StandIn().SetTrouble(Backend::Trouble::None);
  }
  Until([&] { return Account().won > before.won; }, "the victory");
  EXPECT_EQ(Account().won, before.won + 1);
  EXPECT_EQ(Account().lost, before.lost);
  ExpectLobby();
}

// Whoever gives an order every twenty seconds never beats the easiest bot of the others.
TEST_F(GameOverJourney, AfterADefeatARecruitMeetsABotThatHeBeats) {
  // Reads the bot from the running battle's configuration, so it can be asked only after
  // StartBattle.
  const auto opponent = [] {
    return battle::EngineDB::Get(Frame().Setup<simulation::RuntimeConfig>().botPrototypeRef).Path();
  };
  // Without a named player the test starts as a newcomer. His bots are expected to go from the
  // first of the ladder to the recruit after a defeat, and back to the first after beating that
  // one.
  Start();
  StartBattle(BattleMode::PvpMode1X1);
  EXPECT_EQ(opponent(), "Battle/Bot/Ladder/First");
  Lose();
  ExpectLobby();
  StartBattle(BattleMode::PvpMode1X1);
  EXPECT_EQ(opponent(), "Battle/Bot/Recruit");
  Win();
  ExpectLobby();
  StartBattle(BattleMode::PvpMode1X1);
  EXPECT_EQ(opponent(), "Battle/Bot/Ladder/First");
  LeaveBattle();
}

TEST_F(GameOverJourney, AWatchedAdDoublesAWinOnceAndSparesTheInterstitial) {
  // With this setting the lost battle at the end does bring an interstitial. Its absence after the
  // first battle is therefore due to the watched ad.
  Start({.player = "climber", .isPhone = true, .config = R"({"common": {"afterBattleAdPeriod": 1}})"});
  const Account before;
  StartBattle(BattleMode::PvpMode1X1);
  Win();
  Click("ContinueButton");
  const auto reward = Account().coins - before.coins;
  Click("WatchButton", 2);
  ClickText("Agree");
  // Closing the ad early must not pay: a popup appears, the coins stay as they were, and the
  // button remains for a second try.
  Click("Corner/Close");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  ExpectCoinsCard(reward);
  Click("WatchButton", 2);
  // If the win brought 100 coins, the card now reads 200. The double click on the button before
  // must not start two ads or multiply twice.
  ExpectCoinsCard(2 * reward);
  EXPECT_EQ(MetaServer::Profile()->clientInfo->botIndex, 1) << "the next bot is a better one";
  EXPECT_FALSE(Find("AdButton"));
  ExpectLobby();
  EXPECT_FALSE(Find("Corner/Close"));
  Restart();
  const Account doubled;
  EXPECT_EQ(doubled.coins, before.coins + 2 * reward);

  StartBattle(BattleMode::PvpMode1X1);
  // Given up at once, this battle pays nothing, so the coins are compared with those after the
  // doubled win while the rating still falls or stays as the card says.
  Lose();
  Expect("ResultPage", "You have surrendered");
  Click("ContinueButton");
  Look("Defeat");
  EXPECT_FALSE(Find("AdButton"));
  EXPECT_EQ(Account().lost, before.lost + 1);
  EXPECT_EQ(Account().coins, doubled.coins);
  Expect("RatingReward", std::to_string(Account().rating - doubled.rating));
  Click("ExitButton");
  // The click succeeds only if an interstitial has opened after the exit.
  Click("Corner/Close");
}

// Popups come in turn, whatever the battle has brought. The content keeps those that ask for money for later.
TEST_F(GameOverJourney, ANewcomersFirstDefeatsAreFollowedByNoOffer) {
  Start({.hasPopups = true});
  Click("DailyRewardsUIWindow/CollectButton");
  TakeRewards(*this, "DailyRewardsUIWindow");
  Click("DailyRewardsUIWindow/Back");
  ExpectMenu();
  std::vector<std::string> opened;
  for (int battle = 0; battle < 4; ++battle) {
    StartBattle(BattleMode::PvpMode1X1);
    // Eleven minutes pass in each battle, so that popups which depend on time get their chance as
    // well.
    Pass(11min);
    Lose();
    ExpectLobby();
    // Each round gives the next popup three seconds to appear before it looks. The limit of nine
    // ends the loop if closing one popup keeps bringing another.
    for (Wait(3s); TopWindow() != kMenu && opened.size() < 9; Wait(3s)) {
      opened.push_back(TopWindow());
      Close();
    }
  }
  // Comparing the list instead of its size puts the names of unwanted popups into the failure
  // message.
  EXPECT_THAT(opened, ElementsAre());
}

TEST_F(GameOverJourney, ASubscriberHasTheDoubleRewardAtOnceAndOnlyOnce) {
  Start({.player = "climber", .isPhone = true, .services = [](ContainerBuilder& builder) {
           RegisterController<BuysSubscription>(builder);
         }});
  std::vector<std::int64_t> rewards;
  for (const bool isSubscriber : {false, true}) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
      // An end time of 1 lies far in the past, so the profile has a subscription that has run out
      // rather than none at all.
      profile.subscription.Set().endTime = isSubscriber ? protomodel::SynchronizedNow() + protomodel::kDay : 1;
    });
    for (const bool isWin : {false, true}) {
      const Account before;
      StartBattle(BattleMode::PvpMode1X1);
      // The defeat needs the moved start time, because one at once would pay nothing and leave
      // nothing to double.
      isWin ? Win() : LoseLater();
      Click("ContinueButton");
      Expect("RatingReward");
      EXPECT_EQ(Find("SubscriptionButton") != nullptr, !isSubscriber);
      rewards.push_back(Account().coins - before.coins);
      ExpectCoinsCard(rewards.back());
      // The fourth battle stays on its rewards page, which the second part of the test still
      // needs.
      if (rewards.size() < 4) ExpectLobby();
    }
  }
  // The order is defeat and win without a subscription, then with one: 30 and 100 become 60 and
  // 200.
  EXPECT_THAT(rewards, ElementsAre(30, 100, 60, 200));

  // The subscription ends, and the reward isn't doubled again.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) { profile.subscription->endTime = 1; });
  Close();
  Click("PlayerStatisticsButton");
  Expect("PlayerBlockView");
  Close();
  // Coming back from the statistics builds the page anew. The reward must stay at 200, neither
  // falling back to 100 nor growing to 400.
  ExpectCoinsCard(rewards.back());
  EXPECT_FALSE(Find("AdButton"));
}

TEST_F(GameOverJourney, ASubscriptionBoughtOnTheWayDoublesTheRewardAtTheLatestWithTheNextVisit) {
  Start({.player = "climber",
         .services = [](ContainerBuilder& builder) { RegisterController<BuysSubscription>(builder); }});
  const Account before;
  StartBattle(BattleMode::PvpMode1X1);
  Win();
  Click("ContinueButton");
  const auto reward = Account().coins - before.coins;
  // The purchase itself succeeds and only the doubling is refused, so the player is a subscriber
  // whose reward is still single.
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::DoubleMatchReward);
  Click("SubscriptionButton");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  StandIn().SetTrouble(Backend::Trouble::None);
  ExpectCoinsCard(reward);
  Close();
  Click("PlayerStatisticsButton");
  Expect("PlayerBlockView");
  Close();
  // The visit to the statistics and back is what triggers the second attempt; the test presses no
  // button for it.
  ExpectCoinsCard(2 * reward);
}

TEST_F(GameOverJourney, AnOfferForTheMostValuableUnitAppearsWhenThePlayerGetsIt) {
  s_opened.clear();
  s_visits.clear();
  Start({.player = "veteran",
         .config = R"({"offers": {"usa_infantry#5": {"quantity": 1}, "usa_tank#1": {"quantity": 0},
                                  "Coins#10,usa_tank#20": {"quantity": 1}, "usa_tank#5": {"quantity": 1}}})",
         .services = [](ContainerBuilder& builder) {
           RegisterController<VisitedOffer>(builder);
           RegisterVisited<IShopState>(builder);
         }});
  // A battle this short has no most valuable unit of its own.
  const auto chooseUnit = GlobalServices::Get<IGameOverObserver>()->OnGameOver.Subscribe([](const MatchData& match) {
    // The event passes constant data, but it is raised before the result is shown, so a unit
    // written in here is the one the screens will find.
    auto& byPlayer = const_cast<MatchData&>(match).matchStatistics.matchStatistics->unitsStatisticsByPlayer;
    byPlayer.At(MetaServer::Profile()->Id())->MostValuableCardId = "usa_tank";
  });
  StartBattle();
  Win();
  Click("ContinueButton");
  // The offers arrive only once the rewards page is open, so the page has to notice them while it
  // is shown.
  Expect("RatingReward");

  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    auto& offers = profile.offersCollection.Set().activeOffers;
    offers.clear();
    for (const auto* const reward : {"usa_infantry#5", "usa_tank#1", "Coins#10,usa_tank#20", "usa_tank#5"}) {
      auto& offer = offers.emplace_back().Set();
      offer.id = offer.reward = reward;
      offer.startTime = protomodel::SynchronizedNow();
      offer.lifetime = protomodel::kDay;
      // The size already includes the new offer, so the discounts are 10, 20, 30 and 40 percent
      // and identify the offers on the screen. The first is for another unit and the second is
      // sold out, which leaves the third with 30.
      offer.discountPercent = 10 * static_cast<int>(offers.size());
    }
  });
  Expect("OfferView", "-30%");  // The one before it is sold out.
  Look("Offer");
  Click("ShowButton");
  Click("ReturnButton");
  Click("PlayerStatisticsButton");
  Expect("MvpStatus");
  Look("StatisticsWithOffer");
  // This is the second visit to the offer, the one that leads on to the shop.
  Click("ShowButton");
  Click("NextPlayerButton");
  // The offer belongs to the local player's best unit and has to vanish when another player is
  // shown.
  ExpectGone("PlayersStatisticsWindow/OfferView");
  EXPECT_THAT(s_opened, ElementsAre("Coins#10,usa_tank#20", "Coins#10,usa_tank#20"));
  EXPECT_THAT(s_visits, ElementsAre("IShopState"));
  Click("CardsListView/Button");
  Expect("SquadsCreatedRow");
  Close();  // the unit's figures alone
  ExpectGone("SquadsCreatedRow");
  Close();
}

TEST_F(GameOverJourney, AWonTutorialBattleOpensTheNextChapterAndSkipsTheRewards) {
  StartBattle();
  const int chapter = MetaServer::Profile()->clientInfo->nextTutorialChapter;
  const auto battle = BattleServices::Get<battle::IBattleModeProvider>();
  // Turns the running battle into the tutorial battle that the profile expects next; with any
  // other number the win wouldn't have to move the chapter on.
  battle->TutorialBattleNumber = chapter;
  battle->TutorialBattleId = protomodel::tutorial::TutorialBattle::Hard;
  Win();
  Click("ContinueButton");
  // The token can be cancelled only while a battle is loaded, so this waits for the unload without
  // the rewards page having been opened.
  Until([] { return !BattleServices::GetBattleCancellationToken().CanBeCancelled(); }, "the battle's unload");
  Until([this] { return !TopWindow().empty(); }, "the lobby");
  EXPECT_EQ(MetaServer::Profile()->clientInfo->nextTutorialChapter, chapter + 1);
}

TEST_F(GameOverJourney, EachPlayerOfATeamMatchHasHisOwnActionsAndStatistics) {
  s_opened.clear();
  Start({.player = "veteran", .services = [](ContainerBuilder& builder) {
           builder.Register<Friends>(Lifetime::Singleton).AsImplementedInterfaces();
         }});
  StartBattle(BattleMode::PvpMode2X2, "ThreeBridges");
  const auto ownId = MetaServer::Profile()->Id();
  const auto players = BattleServices::Get<battle::BattleProfileHolder>()->CachedBattleProfiles();
  const auto own = std::ranges::find(players, ownId, [](const auto& player) { return player->id; });
  // Makes the only teammate a friend. This has to come before Win, because the result page decides
  // on its buttons when it appears.
  for (const auto& player : players)
    if (player->id != ownId && player->teamIdx == (*own)->teamIdx) s_friend = player->id;
  Win();
  Expect("AlliesBlocks2", "Your friend");
  Click("EnemyBlocks2/SocialActionButton");
  Expect("EnemyBlocks2", "Invited");
  EXPECT_FALSE(Find("AlliesBlocks1/SocialActionButton"));
  Look("Teams");
  for (const std::string block : {"AlliesBlocks1", "EnemyBlocks1", "EnemyBlocks2"}) Click(block + "/Portrait");
  Click("ChooseReport");
  Click("EnemyBlocks2/SocialActionButton");
  // The names in the order of the clicks: the invitation to the second enemy, the own portrait,
  // the first enemy, the second one as already invited, and the report.
  EXPECT_THAT(s_opened, ElementsAre("InviteSent", "own profile", "Bot", "InvitedBot", "report"));

  Click("PlayerStatisticsButton");
  ClickText(TranslateWith("Social/ENEMY", 2));
  // The invitation was sent from the result page, so the statistics have to share its state; the
  // end of the test checks the opposite direction with the first enemy.
  Expect("InvitedToFriends");
  ClickText(TranslateWith("Social/ENEMY", 1));
  Click("AddToFriendsButton");
  Expect("InvitedToFriends");
  Close();
  Click("ReturnButton");
  Click("ChooseFriend");
  Expect("EnemyBlocks1", "Invited");
}

TEST_F(GameOverJourney, WhoWasInvitedFromHisProfileIsNotOfferedToBeInvited) {
  Start({.player = "veteran"});
  StartBattle(BattleMode::PvpMode2X2, "ThreeBridges");
  Win();
  Click("ChooseFriend");
  // Invites through the profile window and waits until that window has gone, so the next click
  // can't land on it.
  const auto invite = [this](const std::string& portrait) {
    Click(portrait);
    Click("FriendsProfileUIWindow/AddToFriendsButton");
    Click("WarningPopup/AcceptButton");
    Close();
    ExpectGone("FriendsProfileUIWindow");
  };
  invite("EnemyBlocks1/Portrait");
  Expect("EnemyBlocks1", "Invited");
  Click("PlayerStatisticsButton");
  ClickText(TranslateWith("Social/ENEMY", 2));
  Expect("AddToFriendsButton");
  invite("PlayerBlockView/Portrait");
  Expect("InvitedToFriends");
  Close();
  Click("ReturnButton");
  // The second enemy was invited from the statistics, and the result page has to show it when the
  // player returns.
  Expect("EnemyBlocks2", "Invited");
}

}  // namespace
}  // namespace game::game_over
