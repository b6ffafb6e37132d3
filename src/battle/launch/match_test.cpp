// Battles against people: how they begin, what becomes of them when a player goes or a line breaks, and what remains.
#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/region_latency.h"
#include "battle/hud/troops_list.h"
#include "battle/launch/battle_mode_launcher.h"
#include "battle/launch/session_replay_load_controller.h"
#include "battle/online/battle_room.h"
#include "battle/online/relay_access.h"
#include "battle/online/session_realtime_connector.h"
#include "battle/plates/ui_squad_shield_item.h"
#include "battle/session/battle_unload_tools.h"
#include "client/testing/keep_result.h"
#include "client/testing/online_journey.h"
#include "client/testing/partner.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/input/mouse.h"
#include "platform/lockstep/culling_system.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/scenes.h"
#include "platform/scene/transform.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/screen.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/matchmaking/matchmaking.proto.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/events.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_player.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/unit.h"
#include "ui/popups/something_went_wrong.h"

namespace game::launch {
namespace {

using namespace std::chrono_literals;
using battle::BattleMode;
using lockstep::PlayerRef;
using lockstep::SessionRunner;
using LastStep = OnlinePerson::LastStep;
using simulation::RuntimePlayer;
using ::testing::HasSubstr;
using ::testing::SizeIs;

// Gives the tests the player's own hands, that is keys, mouse and cards, and views of the battle
// from any participant's frame. Frame() is the player's and exists only while he has a session, so
// what happens while he's away is read from an OnlinePerson.
class MatchTest : public OnlineJourney {
 protected:
  // Counts the seats whose record has a bot play from the start. A seat without a record counts as
  // none, and a bot who stands in for an absent player isn't meant here.
  static int CountBots() {
    int bots = 0;
    for (int i = 0; i < Frame().PlayerCount(); ++i)
      if (const auto* const player = Frame().PlayerData<RuntimePlayer>(PlayerRef(i)))
        bots += player->activateBot ? 1 : 0;
    return bots;
  }

  // Takes the frame as a parameter, because the player it asks about may have lost his own. The
  // entity alone proves nothing: it has to be marked as a bot as well.
  static bool IsBotPlayingFor(const lockstep::Frame& frame, PlayerRef player) {
    const auto* const bot = frame.Get<simulation::Bot>(simulation::TryGetBotRef(frame, player));
    return bot && bot->isBot;
  }

  // Caught up means less than five frames behind: with the other at 1000 the player has to be at
  // 996 or later. IsOnline comes first, so his frame isn't read before he has a battle again.
  void UntilCaughtUp(const OnlinePerson& other) {
    Until([&] { return IsOnline() && other.IsFighting() && Frame().Number() + 5 > other.Frame().Number(); },
          "the way back into the battle");
  }

  // In the order of their keys.
  static std::vector<lockstep::EntityRef> Row() {
    std::vector<lockstep::EntityRef> squads;
    for (const auto& item : Scenes::FindComponent<hud::UITroopsList>()->SquadItems())
      if (item->Squad()) squads.push_back(item->Squad()->Entity());
    return squads;
  }

  // Waits until the card can be paid for, as a click before that would bring no squad. The row is
  // counted before the click, or a quick recruit would be missed.
  void Recruit() {
    const auto before = Row().size();
    Expect("usa_infantry/AvailableNotSelected");
    Click("usa_infantry/Card");
    Until([=] { return Row().size() > before; }, "the recruit");
  }

  // The pause lets the selection reach the screen before the order is given. Without a shield
  // there the order would go to nobody.
  void OrderFirstSquad() {
    Press(Key::Digit1);
    Wait(200ms);
    EXPECT_FALSE(Scenes::FindComponents<plates::UISquadShieldItem>().empty());
    OrderSelectedSquad();
  }

  // Orders whatever is selected at the moment, so a caller can use it to prove that a selection
  // has survived.
  static void OrderSelectedSquad() {
    Mouse::Move(Screen::Size() * 0.5f + Vector2{0, 150});
    Mouse::Press(PointerButton::Secondary);
    Mouse::Release(PointerButton::Secondary);
  }

  // What a player does to a squad, and sees while he does it.
  void ExpectWorkingHud() {
    // Counted before the order, so the wait ends with this very command and not with an older one.
    const auto moves = Commands<simulation::MoveCommand>().size();
    OrderFirstSquad();
    Until([&] { return Commands<simulation::MoveCommand>().size() > moves; }, "the order's way");

    const auto middle = Screen::Size() * 0.5f;
    Mouse::Move(middle);
    Mouse::Press();
    // Pulls the rectangle in several steps, with time between them for the HUD to see a drag. On a
    // screen of 1000 by 800 the pointer goes from (500, 400) to (300, 240).
    for (const float part : {0.8f, 0.7f, 0.6f}) {
      Wait(80ms);
      Mouse::Move(middle * part);
    }
    Expect("SelectionRect");
    Mouse::Release();
    ExpectGone("SelectionRect");
    Mouse::Leave();
  }
};

// Lets people with different habits meet the player. Each case ends either in a battle on the
// relay with a certain number of bots or, with a reason in the log, in one against bots alone.
// Then it's lost, and the objects left in the lobby are counted.
TEST_F(MatchTest, EveryMatchBecomesABattleAndLeavesNothingBehind) {
  using enum LastStep;
  // Goes once the room is full, which is before anybody fights.
  const auto leavesEarly = [](OnlinePerson& person) {
    if (person.client.CurrentRoom()->players.size() == 4) person.Leave();
  };
  // Static and constexpr, so the lambdas below can use it without capturing it.
  static constexpr auto leavesSeat = [](OnlinePerson& person) {
    if (person.HasSeat()) person.Leave();
  };
  // The steps at which the others stop decide most cases: who stops before Fight holds the battle
  // up at that point. The number of bots is checked only where the issue is empty.
  const struct {
    const char* name;
    BattleMode mode;
    std::vector<LastStep> others;
    int bots;           // in the room's battle
    const char* issue;  // why there is a battle against bots instead
    std::function<void(OnlinePerson&)> changeFirst;
  } cases[] = {
      {"four people", BattleMode::PvpMode2X2, {Fight, Fight, Fight}, 0, ""},
      {"three, and the player seats the bot", BattleMode::PvpMode2X2, {Fight, Fight}, 1, ""},
      {"three, and another one seats the bot",
       BattleMode::PvpMode2X2,
       {Fight, Fight},
       1,
       "",
       [](OnlinePerson& person) { person.comesFirst = true; }},
      {"the master leaves before the start",
       BattleMode::PvpMode2X2,
       {Fight, Fight, Fight},
       1,
       "",
       [&](OnlinePerson& person) {
         person.comesFirst = true;
         person.habit = leavesEarly;
       }},
      {"one of three goes as soon as he has his seat",
       BattleMode::PvpMode2X2,
       {Fight, Fight},
       1,
       "",
       [this](OnlinePerson& person) {
         // Set before the meeting, and the habit below takes it back as soon as its owner has
         // left. Otherwise the delay would slow all later cases.
         Weather.delay = 200ms;  // The player hears of both at once.
         person.habit = [this](OnlinePerson& sitter) {
           // A habit runs again and again, so it has to wait for its moment itself.
           if (!sitter.IsFighting()) return;
           sitter.Leave();
           Weather.delay = {};
         };
       }},
      {"one of four goes before he has sent his army",
       BattleMode::PvpMode2X2,
       {Fight, Fight, Fight},
       0,
       "",
       [](OnlinePerson& person) { person.habit = leavesSeat; }},
      {"the master goes before he has sent his army and his bot's",
       BattleMode::PvpMode2X2,
       {Fight, Fight},
       1,
       "",
       [](OnlinePerson& person) {
         // Coming first makes him the master, so the army of the bot is missing as well as his
         // own.
         person.comesFirst = true;
         person.habit = leavesSeat;
       }},
      {"the opponent goes before he has sent his army",
       BattleMode::PvpMode1X1,
       {Fight},
       0,
       "",
       [](OnlinePerson& person) { person.habit = leavesSeat; }},
      {"one of four falls silent as soon as he has loaded",
       BattleMode::PvpMode2X2,
       {Load, Fight, Fight},
       1,
       "",
       [](OnlinePerson& person) {
         // Only his own line is cut, and he doesn't say goodbye. The others have to notice the
         // silence and go on with a bot in his place.
         person.habit = [](OnlinePerson& loader) {
           if (online::PlayerExtensions::IsLoaded(*loader.client.LocalPlayer())) loader.weather.isCut = true;
         };
       }},
      {"one of four never loads", BattleMode::PvpMode2X2, {Publish, Fight, Fight}, 0, "NotAllPlayersLoaded"},
      {"the opponent doesn't come", BattleMode::PvpMode1X1, {Search}, 0, "NotConnectToRoom"},
      {"the named master comes and brings nothing", BattleMode::PvpMode1X1, {Join}, 0, "LoadedPlayersLessThen2"},
      {"the opponent is an impostor",
       BattleMode::PvpMode1X1,
       {Fight},
       0,
       "NotAllPlayersConnectedToRoom",
       [](OnlinePerson& person) { person.comesFirst = person.forgesIdentity = true; }},
      {"the opponent never loads", BattleMode::PvpMode1X1, {Publish}, 0, "LoadedPlayersLessThen2"},
      {"the master never starts",
       BattleMode::PvpMode1X1,
       {Load},
       0,
       "BattleDidntStartInTimeout",
       [](OnlinePerson& person) { person.comesFirst = true; }},
      {"the master forges the battle",
       BattleMode::PvpMode1X1,
       {Fight},
       0,
       "ActiveRunnerIsEmpty",
       [](OnlinePerson& person) { person.comesFirst = person.forgesSetup = true; }},
      {"two people", BattleMode::PvpMode1X1, {Fight}, 0, ""},
  };
  StartClient();
  // A set keeps only different counts, so a leak that grows with the battles would add one entry
  // per case.
  std::set<std::size_t> left;
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    std::vector<OnlinePerson*> people;
    for (const auto lastStep : one.others) {
      people.push_back(&AddPerson(one.mode));
      people.back()->lastStep = lastStep;
    }
    // Has to come before Meet, since some changes concern the order of entering the room. Each
    // case has at least one other person, so there is a first.
    if (one.changeFirst) one.changeFirst(*people[0]);
    // The log goes on through all cases, so only what follows this length belongs to the present
    // one.
    const auto logged = Log().size();
    Meet(one.mode);
    EXPECT_EQ(IsOnline(), !*one.issue) << Log().substr(logged);
    if (*one.issue) {
      // The launch writes its reason behind these words when it turns to a battle against bots.
      EXPECT_THAT(Log().substr(logged), HasSubstr(Format("against bots: {0}", one.issue)));
    } else {
      EXPECT_EQ(CountBots(), one.bots);
      // Gives the simulations time to drift apart, if they do, before their checksums are
      // compared.
      Until([] { return Frame().Number() > 130; }, "the first seconds");
      ExpectEqualChecksums();
    }
    Lose();
    ExpectLobby();
    EXPECT_TRUE(KeepResult::Result->isDefeat);
    // The others would otherwise still be about when the next case looks for opponents.
    SendEverybodyAway();
    Wait(3s);
    left.insert(Scenes::FindComponents<Transform>(true).size());
  }
  EXPECT_THAT(left, SizeIs(testing::Le(2u)));  // The first battle loads what stays.
}

// Lets the opponent lie in two ways. A forged record in the battle's setup has to send the player
// to a battle against bots, while a forged profile gives way to what the backend knows, and the
// battle takes place.
TEST_F(MatchTest, WhatAnOpponentSaysOfHimselfHarmsNobody) {
  const struct {
    const char* name;
    std::function<void(battle::RoomPlayerProfile&)> profile;
    std::function<void(RuntimePlayer&)> record;
  } cases[] = {
      {"a name that is no text", {}, [](RuntimePlayer& player) { player.name = "\xFF\xFE"; }},
      {"an army two hundred times as strong", {}, [](RuntimePlayer& player) { player.modifiers[0].health = 200; }},
      {"a rating that costs the other more", {}, [](RuntimePlayer& player) { player.rating += 1000; }},
      {"the player's own id", {}, [](RuntimePlayer& player) { player.id = MetaServer::Profile()->Id(); }},
      {"the player's own team", {}, [](RuntimePlayer& player) { player.team = 3 - player.team; }},
      {"a profile that the backend knows better",
       [](battle::RoomPlayerProfile& profile) {
         // Far beyond what the checks below allow: a name of 9000 letters where fewer than 100 are
         // accepted.
         profile.name = std::string(9000, 'W');
         profile.cardSubLevels[0] = 99;
         profile.rating = 1;
       },
       {}},
  };
  StartClient();
  AllowError("isn't what his profile gives");
  AllowError("There is no team");
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    auto& opponent = AddPerson(BattleMode::PvpMode1X1);
    // An empty function forges nothing, so each case tries exactly one of the two lies.
    opponent.forgesProfile = one.profile;
    opponent.forgesRecord = one.record;
    const auto logged = Log().size();
    Meet(BattleMode::PvpMode1X1);
    EXPECT_EQ(IsOnline(), !one.record) << Log().substr(logged);
    Until([] { return Frame().Number() > 60; }, "the first seconds");
    // Looks at all records of whichever battle came about, so a forged value is also found if it
    // has slipped into the one against bots.
    for (int i = 0; i < Frame().PlayerCount(); ++i) {
      const auto* const player = Frame().PlayerData<RuntimePlayer>(PlayerRef(i));
      ASSERT_TRUE(player);
      // Well above an honest modifier and well below the forged 200.
      EXPECT_LT(player->modifiers[0].health, 10);
      EXPECT_LT(player->name.size(), 100u);
    }
    Lose();
    ExpectLobby();
    SendEverybodyAway();
    Wait(3s);
  }
}

// The relay's master is whoever enters first, which milliseconds decide.
TEST_F(MatchTest, TheBotsAreTheNamedMastersWhoeverComesFirst) {
  // Players and bots also have to agree where buildings have no levels of their own.
  StartClient({.player = "veteran", .config = R"({"featureFlags": {"building_cards_meta": {"isEnabled": false}}})"});
  for (const bool isPlayerNamed : {true, false}) {
    SCOPED_TRACE(isPlayerNamed);
    auto& other = AddPerson(BattleMode::PvpMode2X2);
    // In the first pass the other enters the relay first but searches last, so the relay's master
    // and the named master are different people. In the second the other is the named one.
    other.comesFirst = other.searchesLast = isPlayerNamed;
    // The name is a mark that shows whose bots took the seats: they carry it only if the other was
    // allowed to bring them.
    if (!isPlayerNamed) other.forgesBots = [](auto& bot) { bot.name = "Hannibal"; };
    Meet(BattleMode::PvpMode2X2);
    ASSERT_TRUE(IsOnline()) << Log();
    Until([] { return Frame().Number() > 60; }, "the first seconds");
    // Two people on four seats leave two for bots.
    EXPECT_EQ(CountBots(), 2);
    for (int i = 0; i < Frame().PlayerCount(); ++i)
      if (const auto& player = *Frame().PlayerData<RuntimePlayer>(PlayerRef(i)); player.activateBot)
        EXPECT_EQ(player.name == "Hannibal", !isPlayerNamed);
    Lose();
    ExpectLobby();
    SendEverybodyAway();
    Wait(3s);
  }
}

// The master brings the bot for the fourth seat and tries to spoil him. Either the others refuse
// the battle and the player meets bots alone, or the relay sends the master away and the battle
// goes on.
TEST_F(MatchTest, TheMasterCantSpoilTheBotsOfOthers) {
  const struct {
    const char* name;
    void (*change)(OnlinePerson& master);
    const char* issue;
  } cases[] = {
      {"bots without cards", [](auto& master) { master.forgesBots = [](auto& bot) { bot.ClearCards(); }; },
       "NotAllPlayersConnectedToRoom"},
      {"a bot who never acts",
       [](auto& master) { master.forgesRecord = [](auto& record) { record.activateBot = false; }; },
       "BattleDidntStartInTimeout"},
      {"a bot who gives up",
       [](auto& master) {
         // Waits for frame 60, so that the battle is under way, and stops once a reason for his
         // dismissal has arrived.
         master.habit = [](auto& person) {
           if (person.IsFighting() && person.Frame().Number() > 60 && person.client.GoodbyeReason().empty())
             person.SendAsBot(simulation::SurrenderCommand());
         };
       },
       ""},
  };
  StartClient();
  AllowError("isn't what his profile gives");
  for (const auto& [name, change, issue] : cases) {
    SCOPED_TRACE(name);
    auto& master = AddPerson(BattleMode::PvpMode2X2);
    // The third person is honest. With the master and the player that makes three, so one seat is
    // the bot's.
    AddPerson(BattleMode::PvpMode2X2);
    master.comesFirst = true;
    change(master);
    const auto logged = Log().size();
    Meet(BattleMode::PvpMode2X2);
    EXPECT_EQ(IsOnline(), !*issue) << Log().substr(logged);
    // For the case without an issue this holds for any log, because every text contains the empty
    // one.
    EXPECT_THAT(Log().substr(logged), HasSubstr(issue));
    // Far enough behind frame 60, at which the surrender in the bot's name begins, for its
    // consequences to show.
    Until([] { return Frame().Number() > 200; }, "the first seconds");
    if (!*issue) EXPECT_THAT(master.client.GoodbyeReason(), HasSubstr("Bots take no orders"));
    // A surrender that counted would have changed the state, so the bot's side must still be
    // fighting.
    EXPECT_EQ(Frame().Globals<simulation::Globals>().gameState, simulation::GameState::Battle);
    Lose();
    ExpectLobby();
    SendEverybodyAway();
    Wait(3s);
  }
}

// Plays one battle through ever longer losses of the line: a gap that nobody notices, one with a
// window, one in which a bot takes over, one for everybody at once, and one after the room was
// closed. The steps share the battle and its count of commands, so their order matters.
TEST_F(MatchTest, ABattleOutlastsLostConnections) {
  StartClient();
  auto& first = AddPerson(BattleMode::PvpMode2X2);
  auto& second = AddPerson(BattleMode::PvpMode2X2);
  auto& third = AddPerson(BattleMode::PvpMode2X2);
  first.comesFirst = true;
  Meet(BattleMode::PvpMode2X2);
  // Kept for later, because there's no game to ask while the player is away.
  const auto me = Game().LocalPlayers().front();
  Until([] { return Frame().Number() > 60; }, "the first seconds");
  ExpectWorkingHud();

  // A short gap isn't noticed, and what is ordered meanwhile is done.
  const auto runner = SessionRunner::Default();
  const auto moves = Commands<simulation::MoveCommand>().size();
  Weather.isCut = true;
  Wait(1s);
  // The confirmed frames stand still without inputs, while the prediction runs on. That's why
  // orders can still be given.
  EXPECT_GT(Game().PredictedFrame().Number(), Frame().Number() + 15);
  OrderFirstSquad();
  Wait(2s);
  Weather.isCut = false;
  UntilCaughtUp(second);
  // Exactly one more: the order given in the gap was neither lost nor sent twice.
  EXPECT_EQ(Commands<simulation::MoveCommand>().size(), moves + 1);
  // The same runner as before the gap means that the session was never rebuilt.
  EXPECT_EQ(SessionRunner::Default(), runner);
  EXPECT_FALSE(Find("ReconnectUIWindowCritical"));

  // A recruit takes the number that a lost squad had in the battle.
  Recruit();
  const auto before = Row().size();
  // Selects the first squad, then presses Delete twice to lose it.
  for (const auto key : {Key::Digit1, Key::Delete, Key::Delete}) Press(key);
  Until([&] { return Row().size() < before; }, "the loss");
  Recruit();
  Click("Select/Available");
  // The order of the squads and the names on their shields are kept here and have to be the same
  // after the player has come back to a new session.
  const auto row = Row();
  const auto names = Texts("SquadShields/Name");

  // So is what was ordered before a longer one showed, once the player is back, and his squad still listens to him.
  Weather.isCut = true;
  // Ordered before the window appears, so it's still on its way when the session is given up.
  OrderFirstSquad();
  Until([this] { return Find("ReconnectUIWindowCritical") != nullptr; }, "the window");
  Weather.isCut = false;
  UntilCaughtUp(second);
  Until([&] { return Commands<simulation::MoveCommand>().size() == moves + 2; }, "the order's way");
  ExpectGone("ReconnectUIWindowCritical");
  // Gives the order without selecting anything again, so it arrives only if the selection has
  // survived the return.
  OrderSelectedSquad();
  Until([&] { return Commands<simulation::MoveCommand>().size() == moves + 3; }, "the next order's way");
  EXPECT_EQ(Row(), row);
  Click("Select/Available");
  EXPECT_THAT(Texts("SquadShields/Name"), ::testing::UnorderedElementsAreArray(names));

  // A bot plays for a player who is away for longer.
  Weather.isCut = true;
  Until([this] { return Find("ReconnectUIWindowCritical") != nullptr; }, "the window");
  Picture("match_reconnect");
  // The session is gone once the window is there, so from here on only the frame of another person
  // can tell what happens in the battle.
  EXPECT_FALSE(SessionRunner::Default());
  EXPECT_FALSE(IsBotPlayingFor(second.Frame(), me));
  // Right after the loss there's no bot yet. After a minute there has to be one.
  Wait(60s);
  EXPECT_TRUE(IsBotPlayingFor(second.Frame(), me));
  Weather.isCut = false;
  UntilCaughtUp(second);
  ExpectGone("ReconnectUIWindowCritical");
  // He may still play for a moment after the return, so this waits and doesn't check at once.
  Until([&] { return !IsBotPlayingFor(Frame(), me); }, "the bot to go");
  ExpectWorkingHud();

  // The room's master goes for good, and everybody else loses his line at once.
  first.Leave();
  Wait(15s);
  // All lines are cut together, so for a while nobody who remains in the battle has a connection
  // to its room.
  Weather.isCut = second.weather.isCut = third.weather.isCut = true;
  Wait(30s);
  Weather.isCut = second.weather.isCut = third.weather.isCut = false;
  UntilCaughtUp(second);
  UntilCaughtUp(third);

  // An ally who gives up closes the room, but not for those who fight on. Seats follow the order of entering.
  const bool isSecondAlly = simulation::ArePlayersInSameTeam(Frame(), me, second.Seat());
  auto& ally = isSecondAlly ? second : third;
  // The first person is gone and can't be the ally that is needed below, so the test stops here if
  // the seats have fallen otherwise.
  ASSERT_TRUE(simulation::ArePlayersInSameTeam(Frame(), me, ally.Seat()));
  // Closed and hidden, the room takes no new players. The player, who loses his line a little
  // later, still has to get back to his seat.
  ally.client.SetRoomOptions({.maxPlayers = 4, .isOpen = false, .isVisible = false});
  ally.Send(simulation::SurrenderCommand());
  // Lets the room's options and the surrender get through before their sender goes.
  Wait(1s);
  ally.Leave();
  Weather.isCut = true;
  Wait(20s);
  Weather.isCut = false;
  UntilCaughtUp(isSecondAlly ? third : second);
  Wait(4s);
  ExpectEqualChecksums();

  // The whole battle can be watched again.
  const auto recording = Record();
  // Rounded down to a full 60, for which a checksum is expected: frame 7265 gives 7260.
  const auto last = Frame().Number() / 60 * 60;
  const auto checksum = Game().ChecksumAt(last);
  ASSERT_TRUE(checksum);
  // Only after the recording and its checksum were taken, which come from the running game.
  LeaveBattle();
  const auto controller = GameObject::Create("Replay")->AddComponent<RTSGameReplayController>();
  for (const float speed : {4.0f, 1.0f}) {
    controller->SetSimulationSpeedMultiplier(speed);
    const auto replay = SessionReplayLoadController::StartReplayGameInternal(recording);
    Until([&] { return Frame().Number() >= last; }, "the recording's end");
    EXPECT_EQ(Game().ChecksumAt(last), checksum);
    // Ends this replay's session before the next one starts.
    replay->Shutdown();
  }
}

// Cuts the line, places soldiers just inside the corners of the picture and checks that they
// aren't culled while the simulation runs on predictions.
TEST_F(MatchTest, WhatThePictureShowsMovesOnWhileInputsAreLate) {
  StartClient();
  AddPerson(BattleMode::PvpMode1X1);
  Meet(BattleMode::PvpMode1X1);
  Until([] { return Frame().Number() > 60; }, "the first seconds");
  const auto camera = camera::HomeCameraController::Instance();
  camera->LookAt({}, true, true);
  Wait(100ms);
  Weather.isCut = true;
  // The corners read below come from this projection, so it has to follow the camera's move.
  camera->ProjectFrustumOnGround();
  std::vector<lockstep::EntityRef> atCorners;
  // Takes the first four soldiers, one for each corner: the number already placed is the next
  // corner's index.
  for (auto [soldier, unit, transform] : Stage().Filter<simulation::Unit, lockstep::Transform3D>()) {
    const auto corner = static_cast<int>(atCorners.size());
    if (corner == 4) break;
    // Three percent of the way from a corner to the opposite one, which is 2 for corner 0 and 3
    // for corner 1. The soldier stands inside the picture, but only just.
    const auto place =
        Lerp(camera->GetProjectedOnGroundCorner(corner), camera->GetProjectedOnGroundCorner((corner + 2) % 4), 0.03f);
    transform.position = lockstep::ToFPVector3(place);
    atCorners.push_back(soldier);
  }
  // With fewer soldiers some corners would go unchecked without anybody noticing.
  ASSERT_THAT(atCorners, SizeIs(4));
  Until([] { return Game().PredictedFrame().Number() > Frame().Number() + 3; }, "the late inputs");
  const auto& culling = lockstep::CullingSystem::Of(Frame());
  for (const auto soldier : atCorners) EXPECT_FALSE(culling.IsCulled(soldier)) << soldier.index;
}

// Confirms the surrender while the line is cut. Both the surrender and the lost connection could
// count as a defeat, and only one may.
TEST_F(MatchTest, WhoGivesUpWithoutALineHasGivenUpOnce) {
  StartClient();
  AddPerson(BattleMode::PvpMode1X1);
  Meet(BattleMode::PvpMode1X1);
  Until([] { return Frame().Number() > 60; }, "the first seconds");
  const int lost = MetaServer::Profile()->gameInfo->battlesLost;
  Press(Key::F10);
  Click("SurrenderButton");
  // Shows that the question is open before the line goes, so only the answer falls into the gap.
  Hover("ConfirmButton");
  Weather.isCut = true;
  Wait(3s);
  Click("ConfirmButton");
  Until([] { return !SessionRunner::Default(); }, "the end of the line");
  Weather.isCut = false;
  Until([] { return KeepResult::Result != nullptr; }, "the result");
  EXPECT_TRUE(KeepResult::Result->isDefeat);
  ExpectLobby();
  // Time for a second defeat to be booked, if there is one.
  Wait(1s);
  EXPECT_EQ(MetaServer::Profile()->gameInfo->battlesLost, lost + 1);
}

// The player gives up in both passes. His ally fights on in the first and has surrendered before
// him in the second, and only then has the other team won.
TEST_F(MatchTest, NobodyHasWonWhileThePlayersAllyFightsOn) {
  StartClient({.player = "veteran"}, true);
  for (const bool fightsOn : {true, false}) {
    SCOPED_TRACE(fightsOn);
    std::vector<OnlinePerson*> others;
    for (int i = 0; i < 3; ++i) others.push_back(&AddPerson(BattleMode::PvpMode2X2));
    Meet(BattleMode::PvpMode2X2);
    Until([] { return Frame().Number() > 60; }, "the first seconds");
    const auto isAlly = [me = Game().LocalPlayers().front()](const auto* other) {
      return simulation::ArePlayersInSameTeam(Frame(), me, other->Seat());
    };
    // Sent a second ahead of the player's own surrender, so his is the one that ends the battle
    // for the team.
    if (!fightsOn) (*std::ranges::find_if(others, isAlly))->Send(simulation::SurrenderCommand());
    Wait(1s);
    Press(Key::F10);
    Click("SurrenderButton");
    Click("ConfirmButton");
    Expect("ResultPage", "You have surrendered");
    Expect("EnemyBlocks2");
    EXPECT_EQ(Find("Winner") == nullptr, fightsOn);
    if (fightsOn) Picture("GivenUpAlone");
    ExpectLobby();
    SendEverybodyAway();
    Wait(3s);
  }
}

// The player surrenders in both passes, but in the second his opponent has gone before. Then
// neither a winner nor a streak may appear, and the enemy's rating is shown instead.
TEST_F(MatchTest, WhoHasLeftIsNotShownAsTheWinner) {
  StartClient({.player = "veteran"}, true);
  const auto rating = std::to_string(MetaServer::Profile()->CurrentRating());  // of every new player here
  for (const bool hasLeft : {false, true}) {
    SCOPED_TRACE(hasLeft);
    auto& opponent = AddPerson(BattleMode::PvpMode1X1);
    Meet(BattleMode::PvpMode1X1);
    Until([] { return Frame().Number() > 60; }, "the first seconds");
    if (hasLeft) opponent.Leave();
    Wait(1s);
    Game().SendCommand(simulation::SurrenderCommand());
    Expect("ResultPage", "You have surrendered");
    Expect("Enemies");
    EXPECT_EQ(Find("Winner") == nullptr, hasLeft);
    EXPECT_EQ(Find("WinStreak") == nullptr, hasLeft);
    EXPECT_EQ(std::ranges::count(Texts("Enemies"), rating) > 0, hasLeft);
    ExpectLobby();
    SendEverybodyAway();
    Wait(3s);
  }
}

TEST_F(MatchTest, WhoWinsAtOnceSeesHisVictoryForAsLongAsHeLikes) {
  StartClient({.player = "veteran"}, true);
  AllowError("statistics is null");  // There was nothing to count yet.
  auto& opponent = AddPerson(BattleMode::PvpMode1X1);
  opponent.comesFirst = true;
  // Surrenders as soon as he fights, and as the master he's the first to do so. The battle may be
  // over within its first frames, so the test doesn't wait for a later one.
  opponent.habit = [](OnlinePerson& person) {
    if (person.IsFighting()) person.Send(simulation::SurrenderCommand());
  };
  Meet(BattleMode::PvpMode1X1);
  Expect("ResultPage", "The enemy has surrendered");
  EXPECT_TRUE(IsOnline());  // The end of a battle against bots would close the result.
  ExpectLobby();
}

// Leaves the battle through the window for a lost connection and looks at the rating. It falls if
// only the player's line was cut, and stays if the opponent lost the relay too.
TEST_F(MatchTest, GivingUpCostsRatingUnlessEverybodyHasLostTheRelay) {
  const struct {
    const char* name;
    bool isOthersLineCut;
    bool comesTooLate;  // in place of giving up
    bool isDefeat;
    BattleMode mode = BattleMode::PvpMode1X1;
  } cases[] = {
      {"alone", false, false, true},
      {"alone, in a tournament", false, false, true, BattleMode::CommunityTournaments},
      {"alone, in a ranked battle", false, false, true, BattleMode::RankedMatches},
      {"alone, in an event's battle", false, false, true, BattleMode::WhatIf},
      {"alone, in two against two", false, false, true, BattleMode::PvpMode2X2},
      {"after his place is gone", false, true, true},
      {"together", true, false, false},
      {"together, after their places are gone", true, true, false},
  };
  StartClient();
  AllowError("ReturnToMetaAfterReconnectFailed");
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    auto& opponent = AddPerson(one.mode);
    Meet(one.mode);
    Until([] { return Frame().Number() > 60; }, "the first seconds");
    const int rating = MetaServer::Profile()->CurrentRating();
    Weather.isCut = true;
    opponent.weather.isCut = one.isOthersLineCut;
    // The cut line alone stands for a relay out of reach. Together with a missing network it
    // brings up the choice between trying again and leaving.
    HasNetwork = false;
    Until([this] { return Find("RetryButton") != nullptr; }, "the choice");
    HasNetwork = true;
    // Turns the relay's clock on by more than it keeps a place: the loop includes 0, so 10 seconds
    // would make eleven steps.
    if (one.comesTooLate)
      for (auto time = relay::RelayServer::kPlaceIsKept; time >= 0s; time -= 1s) Relay.Advance(1s);
    // Whoever comes too late needs his line back, so that his attempt reaches the relay and finds
    // the place gone. Whoever gives up does so without a line.
    Weather.isCut = !one.comesTooLate;
    Click(one.comesTooLate ? "RetryButton" : "ExitButton");
    ClickText(SomethingWentWrongPayload(SomethingWentWrongSeverity::GameplayDisconnect).ButtonText);
    ExpectLobby();
    // Compares with the rating from before the loss, which the lambda has copied.
    const auto hasLost = [=] { return MetaServer::Profile()->CurrentRating() < rating; };
    if (one.isDefeat) {
      Until(hasLost, "the defeat");
    } else {
      // That nothing happens can't be waited for, so a defeat gets a second to arrive before the
      // check.
      Wait(1s);
      EXPECT_FALSE(hasLost());
    }
    // The next case has to start with a working line.
    Weather.isCut = false;
    SendEverybodyAway();
  }
}

TEST_F(MatchTest, WhoLosesHisLineWhileLoadingIsWaitedFor) {
  StartClient();
  auto& opponent = AddPerson(BattleMode::PvpMode1X1);
  // Holds the opponent back before he loads, so the battle can't begin until the habit below lets
  // him go on.
  opponent.lastStep = LastStep::Publish;
  int left = 600;  // steps of the relay without a line, once everything is loaded
  // Runs with each step of the relay and so serves as the clock. The line is cut as soon as the
  // battle's scene exists, and stays cut for 600 steps after loading.
  opponent.habit = [&](OnlinePerson& person) {
    if (!Scenes::Find(session::kBattleScene)) return;
    if (Log().find("set is loaded") != std::string::npos) --left;
    // The count stays at 600 until the log reports the loading, so the line is also cut during
    // that time.
    Weather.isCut = left > 0;
    const auto isThere = [](const auto& entry) { return !entry.second.isInactive; };
    // Lets the opponent go on only once the line is back and the room lists nobody as inactive, so
    // the player has really returned.
    if (left < 0 && std::ranges::all_of(person.client.CurrentRoom()->players, isThere))
      person.lastStep = LastStep::Fight;
  };
  Meet(BattleMode::PvpMode1X1);
  EXPECT_TRUE(IsOnline());
}

TEST_F(MatchTest, EveryRegionIsPingedAndItsRoomsAreFoundThere) {
  using Region = protomodel::matchmaking::MatchmakingRegion;
  StartClient();
  // Two names that the game knows, one of them in capitals, and two that it doesn't, with an
  // address for US alone.
  Relay.Server.SetRegions({{"eu"}, {"US", "far.example"}, {"mars"}, {"moon"}});
  online::PingRegions(*GlobalServices::Get<Resolver>());
  const auto measured = [](Region region) {
    return GlobalServices::Get<battle::ISessionRegionLatencyRetriever>()->GetLatencyByRegions().Find(
               static_cast<std::int32_t>(region)) != nullptr;
  };
  Until([&] { return measured(Region::EU) && measured(Region::US) && measured(Region::None); }, "the pings");

  auto room = online::RoomProfileConfig::For("me", "", BattleMode::PvpMode1X1);
  // "us" has to find the server's "US" and its address. A region that isn't listed, or none at
  // all, gives an empty address.
  for (const auto& [region, relay] : {std::pair{"us", "far.example"}, {"jp", ""}, {"", ""}}) {
    room.MatchmakingRegion = region;
    online::MakeRelayClient(room)->Connect();
    EXPECT_EQ(LastRelay, relay) << region;
  }
}

TEST_F(MatchTest, WhoHasMissedTheListOfRegionsAsksForItBeforeHeConnects) {
  // Cut before the client starts, so its first request for the regions is lost. The six seconds
  // let that attempt pass.
  Weather.isCut = true;
  StartClient();
  Wait(6s);
  Weather.isCut = false;
  Relay.Server.SetRegions({{"eu", "far.example"}});
  AddPerson(BattleMode::PvpMode1X1);
  Meet(BattleMode::PvpMode1X1);
  EXPECT_TRUE(IsOnline());
  // This address stands only in the list, so it shows that the list was fetched after all.
  EXPECT_EQ(LastRelay, "far.example");
}

TEST_F(MatchTest, ASearchThatFindsNobodyEndsInTheLobbyWithAWord) {
  using enum SomethingWentWrongSeverity;
  // Searches for one second and admits no bots, so the search has to end without an opponent.
  constexpr auto kNobody = R"({"values": [{"searchTime": {"searchSeconds": 1}, "botsEnabled": false}]})";
  StartClient(
      {.player = "veteran", .config = Format(R"({{"matchmakingByMode": {{"5": {0}, "6": {0}, "7": {0}}}}})", kNobody)});
  for (const auto& [mode, severity] : {std::pair(BattleMode::CommunityTournaments, TournamentsCannotFindOpponent),
                                       {BattleMode::RankedMatches, RankedMatchesCannotFindOpponent}}) {
    // Starts the launcher directly, because no battle will come of it and the popup has to be
    // answered while the launch is still under way.
    const auto launch = New<BattleModeLauncher>(mode)->Start(MetaServer::Profile(), MetaServer::Config());
    const SomethingWentWrongPayload apology(severity);
    Expect("UIWidgetPopupSomethingWentWrong", apology.Text);
    ClickText(apology.ButtonText);
    Until([&] { return launch.IsDone(); }, "the launch's end");
    ExpectLobby();
  }
}

// The leader's search ends in two ways: in the first pass nobody does anything and the time runs
// out, in the second the partner leaves the team.
TEST_F(MatchTest, ALeaderWhoseTimeIsUpOrWhoseFriendLeavesGoesToTheLobby) {
  StartClient();
  const Partner partner(Settings());
  const std::string id = MetaServer::Profile()->Id();
  const int battles = MetaServer::Profile()->gameInfo->battlesStarted;
  // Asks the backend anew at each call, so it can be used to wait for a change.
  const auto team = [&] { return partner.Ask(calls::GetLobbyInfo)->lobby; };
  for (const bool hasTime : {false, true}) {
    SCOPED_TRACE(hasTime);
    const auto invitation = MetaServer::SendTeamInvite(partner.Id, {});
    // The partner can accept only an invitation that has been sent.
    Until([&] { return invitation.IsDone(); }, "the invitation");
    partner.Ask(calls::ApplyTeamInvite, id, id, {});
    partner.Ask(calls::ChangeLobbyMemberStatus, protomodel::lobbymember::LobbyMemberStatus::Ready);
    if (!hasTime) Click("Continue"), Click("Continue");  // The first hub explains the team's signals.
    Click("ReadyButton");
    Until([&] { return team()->status == protomodel::lobby::LobbyStatus::Searching; }, "the search");
    if (hasTime) partner.Ask(calls::RemoveLobbyMember, partner.Id);
    Until([&] { return !team(); }, "the team's end");
    ExpectLobby();
    // No battle may have been counted as started, however the search ended.
    EXPECT_EQ(MetaServer::Profile()->gameInfo->battlesStarted, battles);
  }
}

TEST_F(MatchTest, WhoIsSentAwayGoesToTheLobby) {
  StartClient();
  AllowError("ReturnToMetaAfterReconnectFailed");
  for (const bool isAtOnce : {true, false}) {
    AddPerson(BattleMode::PvpMode1X1);
    Meet(BattleMode::PvpMode1X1);
    if (!isAtOnce) {
      Until([] { return Frame().Number() > 60; }, "the first seconds");
      Press(Key::F10);  // which doesn't hold him there
      Expect("BattleMenuUIWindow");
    }
    // Far more orders at once than the relay puts up with, so it sends the player away.
    for (int i = 0; i < 300; ++i) Game().SendCommand(simulation::MoveCommand());
    ClickText(SomethingWentWrongPayload(SomethingWentWrongSeverity::GameplayDisconnect).ButtonText);
    ExpectLobby();
    EXPECT_FALSE(SessionRunner::Default());
    Wait(1s);
    EXPECT_TRUE(Sound::Exists("event:/MUSIC/Usa"));
    SendEverybodyAway();
  }
}

// The player is sent away at the moment when the online battle begins. The launch isn't finished
// then, so it can still turn to a battle against bots, and no apology is needed.
TEST_F(MatchTest, WhoIsSentAwayAsTheBattleBeginsFightsBots) {
  using StateChanged = simulation::EventOnGameStateChanged;
  StartClient();
  AddPerson(BattleMode::PvpMode1X1);
  // Subscribed before the meeting, or the change to Battle would be missed.
  const auto flood = SessionRunner::Events()->Subscribe<StateChanged>([](const StateChanged& event) {
    // The battle against bots raises the same event. Without the question for IsOnline the flood
    // would hit that one as well.
    if (event.gameState == simulation::GameState::Battle && IsOnline())
      for (int i = 0; i < 300; ++i) Game().SendCommand(simulation::MoveCommand());
  });
  Meet(BattleMode::PvpMode1X1);
  EXPECT_FALSE(IsOnline());
  // The battle against bots has to be still there after a while, not just begun.
  Wait(3s);
  EXPECT_TRUE(Scenes::Find(session::kBattleScene));
  EXPECT_TRUE(SessionRunner::Default());
}

}  // namespace
}  // namespace game::launch
