/*
 * Plays relay clients against the relay, first in simulated time and then over UDP sockets. The
 * RelayTest fixture owns a memory relay and a deque of players; Run moves the relay's clock in
 * small steps and services every client after each, so time passes for them only inside Run. Tests
 * that need a running match call Fight, which leaves Anna with seats 0 and 1 and Boris with seat
 * 2, and then compare Story, a client's record turned into text. The UDP tests use the real clock
 * and poll for their conditions, some through a Cable that drops packets. The getaddrinfo at the
 * end replaces the system's for the whole process.
 */
#include <dlfcn.h>
#include <enet/enet.h>
#include <gmock/gmock.h>
#include <netdb.h>
#include <poll.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <deque>
#include <thread>

#include "backend/relay/udp_relay.h"
#include "backend/testing/memory_relay.h"
#include "net/relay/match_room.h"
#include "net/relay/relay_client.h"
#include "net/relay/udp_peer.h"
#include "platform/core/format.h"
#include "platform/core/subscription.h"

namespace game::relay {
namespace {

using namespace std::chrono_literals;
using lockstep::InputKind;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::UnorderedElementsAre;
using Time = MemoryRelay::Time;

// The getaddrinfo at the end knows these names. The first keeps its caller waiting for kSlowAnswer
// and then fails; the second yields two loopback addresses.
constexpr auto kSlowName = "slow.example";
constexpr auto kSlowAnswer = 2s;
constexpr auto kNameOfTwoMachines = "two.example";  // of which the second one is this

// It finds a secret for any id, so a made-up user is accepted as soon as his proof is made with
// the same secret.
std::optional<std::string> SecretOf(const std::string& userId) { return "secret of " + userId; }

// The owner is whose secret makes the proof. When he differs from userId, as in IdentityOf("anna",
// "boris"), the relay checks against "secret of anna" and finds a proof made with "secret of
// boris".
RelayClient::Identity IdentityOf(const std::string& userId, const std::string& owner, std::string version = "1") {
  return {userId, std::move(version),
          [owner](std::string_view challenge) { return ProofOf(*SecretOf(owner), challenge); }};
}

// Counts what comes from the relay.
class MeteredLine final : public IRelayLine {
 public:
  // The counter belongs to the Player and is only referred to here, so it has to outlive the line.
  // A new line after a reconnection goes on adding to the same total.
  MeteredLine(std::shared_ptr<IRelayLine> line, std::size_t& bytes) : _line(std::move(line)), _bytes(bytes) {}
  void Send(std::string message, Delivery delivery) override { _line->Send(std::move(message), delivery); }
  std::vector<std::string> TakeReceived() override {
    auto received = _line->TakeReceived();
    // Bytes count when the client takes them, so a player who isn't serviced hears nothing.
    for (const auto& message : received) _bytes += message.size();
    return received;
  }
  bool IsDead() const override { return _line->IsDead(); }

 private:
  const std::shared_ptr<IRelayLine> _line;
  std::size_t& _bytes;
};

// The client's opener and both subscriptions hold this object's address, so a Player must not
// move. The fixture therefore builds each one in place in a deque, where later additions leave it
// where it is.
struct Player {
  Player(MemoryRelay& relay, RelayClient::Identity identity)
      : client([this, open = relay.Opener(weather)] { return std::make_shared<MeteredLine>(open(), heardBytes); },
               std::move(identity)) {
    // Neither value is ever reset, so refusal and cause tell of the last failure, even after a
    // later success.
    subscriptions.push_back(client.JoinRoomFailed.Subscribe([this](JoinCode code) { refusal = code; }));
    subscriptions.push_back(client.Disconnected.Subscribe([this](DisconnectCause why) { cause = why; }));
  }

  // The seat is an index among this client's own seats, not the number in the battle. In a Fight,
  // Anna's index 1 is her bot in seat 1, and Boris's index 0 is seat 2.
  void Send(InputKind kind, const std::string& text, std::size_t seat = 0) const {
    battle->Send({0, battle->LocalPlayers().at(seat), kind, 0, {text.begin(), text.end()}});
  }

  // The battle as far as this client knows it.
  std::vector<std::string> Story() const {
    // Each input becomes its seat, its kind and its content, such as "0 PlayerData tanks". An
    // input without content keeps the space after its kind, which is why the tests expect "2
    // Disconnected " with a space at the end.
    std::vector<std::string> story;
    for (const auto& input : battle->Record().inputs)
      story.push_back(
          Format("{0} {1} {2}", input.player.Index(), input.kind, std::string(input.bytes.begin(), input.bytes.end())));
    return story;
  }

  // The weather and the counter stand before the client because its opener uses them, and members
  // are built in this order. The subscriptions come last, so that they end before the client does.
  MemoryRelay::Weather weather;
  std::size_t heardBytes = 0;
  RelayClient client;
  std::shared_ptr<RelayInputSource> battle;
  std::optional<JoinCode> refusal;
  std::optional<DisconnectCause> cause;
  std::vector<Subscription> subscriptions;
};

class RelayTest : public ::testing::Test {
 protected:
  // The callback runs after the relay and all clients have made a step. A duration that isn't a
  // multiple of 5 ms is rounded up: 66 ms takes 14 steps, which is 70 ms.
  void Run(Time duration, const std::function<void()>& eachStep = [] {}) {
    for (const auto end = _relay.Now() + duration; _relay.Now() < end; eachStep()) {
      _relay.Advance(5ms);
      for (auto& player : _players) player.client.Service(_relay.Now());
    }
  }

  Player& Connect(RelayClient::Identity identity) {
    // The reference stays valid while more players connect, because a deque doesn't move its
    // elements when it grows at the end.
    auto& player = _players.emplace_back(_relay, std::move(identity));
    player.client.Connect();
    // Long enough for the challenge, the hello and the welcome over a line with the default
    // weather; the tests enter rooms right after this.
    Run(50ms);
    return player;
  }
  Player& Connect(const std::string& userId) { return Connect(IdentityOf(userId, userId)); }

  // Anna and Boris, with their setup records in. Between them sits Anna's bot, because Carl doesn't come in time.
  std::pair<Player&, Player&> Fight(const std::string& borisRecord = "guns") {
    // The gathering time of 30 seconds starts here. Carl is invited but never enters, so the relay
    // waits for him until it has passed.
    _relay.Server.OpenRoom("match", {"anna", "boris", "carl"}, {{"map", "Coastlane"}});
    auto& anna = Connect("anna");
    // Anna enters first and so becomes actor 1 and master. Later tests rely on both.
    anna.client.RejoinRoom("match");
    auto& boris = Connect("boris");
    boris.client.JoinRoom("match");
    Run(50ms);
    // Boris asks first, yet the battle takes its setup from the master's request, so 'A' counts
    // and not 'B'.
    boris.battle = boris.client.JoinBattle({3, {'B'}});
    anna.battle = anna.client.JoinBattle({3, {'A'}});
    // Three times 50 ms have passed since the room was opened, so this ends at 29.15 seconds,
    // before the battle may begin. The next second reaches 30.15 and starts it.
    Run(29s);
    EXPECT_FALSE(anna.battle->HasStarted());
    Run(1s);
    // Only the records of seats 0 and 2 are sent. The bot's seat 1 stays without one.
    anna.Send(InputKind::PlayerData, "tanks");
    boris.Send(InputKind::PlayerData, borisRecord);
    Run(100ms);
    return {anna, boris};
  }

  // Declared before the players, so that it is destroyed after them and their lines.
  MemoryRelay _relay{&SecretOf};
  std::deque<Player> _players;
};

TEST_F(RelayTest, ARoomAdmitsOnlyWhomItShould) {
  // A matchmade room with its battle under way, to which only Anna, Boris and Carl are invited.
  const auto [anna, boris] = Fight();
  auto& host = Connect("host");
  host.client.CreateRoom("full", {.maxPlayers = 1});
  Connect("hermit").client.CreateRoom("closed", {.isOpen = false});
  const struct {
    RelayClient::Identity identity;
    bool (RelayClient::*enter)(std::string);
    std::string room;
    // No value means that the entry must succeed.
    std::optional<JoinCode> refusal;
  } cases[] = {
      {IdentityOf("dora", "dora"), &RelayClient::JoinRoom, "match", JoinCode::NoSuchRoom},
      {IdentityOf("dora", "dora"), &RelayClient::JoinRoom, "nowhere", JoinCode::NoSuchRoom},
      {IdentityOf("dora", "dora"), &RelayClient::JoinRoom, "full", JoinCode::RoomFull},
      {IdentityOf("dora", "dora"), &RelayClient::JoinRoom, "closed", JoinCode::RoomClosed},
      {IdentityOf("dora", "dora"), &RelayClient::RejoinRoom, "full", JoinCode::NotAmongInactive},
      {IdentityOf("carl", "carl", "2"), &RelayClient::JoinRoom, "match", JoinCode::OtherVersion},
      {IdentityOf("boris", "boris"), &RelayClient::JoinRoom, "match", JoinCode::AlreadyActive},
      {IdentityOf("boris", "boris"), &RelayClient::RejoinRoom, "match", std::nullopt},
  };
  // The cases build on each other and their players stay connected. The last two depend on Boris
  // still being active from Fight: a plain join is then refused, while a rejoin takes over his
  // place.
  for (const auto& [identity, enter, room, refusal] : cases) {
    auto& player = Connect(identity);
    (player.client.*enter)(room);
    Run(50ms);
    EXPECT_EQ(player.refusal, refusal) << identity.userId << " in " << room;
    EXPECT_EQ(player.client.CurrentRoom() == nullptr, refusal.has_value());
  }
  EXPECT_EQ(boris.cause, DisconnectCause::ByDisconnectMessage);  // His rejoin has replaced this connection.
  // Anna's name with Boris's secret fails at the hello, before any room is involved. The real Anna
  // keeps her line and remains the master.
  EXPECT_EQ(Connect(IdentityOf("anna", "boris")).cause, DisconnectCause::ByDisconnectMessage);
  EXPECT_TRUE(anna.client.IsMaster());
}

TEST_F(RelayTest, ACustomRoomSharesItsPropertiesAndOutlastsItsHost) {
  auto& guest = Connect("guest");
  // The made-up entry tells an empty list that has arrived from no list at all.
  std::vector<std::string> rooms{"none yet"};
  const auto listing = guest.client.RoomListUpdated.Subscribe([&](const auto& names) { rooms = names; });
  guest.client.JoinLobby();
  auto& host = Connect("host");
  EXPECT_THAT(rooms, ElementsAre());
  const auto creating =
      host.client.CreatedRoom.Subscribe([&] { host.client.SetRoomProperties({{"mode", 3}, {"map", "A"}}); });
  host.client.JoinOrCreateRoom("1234");
  Run(1s);  // So often the list is sent.
  EXPECT_THAT(rooms, ElementsAre("1234"));

  guest.client.JoinRoom("1234");
  Run(50ms);
  // Neither the host's properties nor the room's options are the guest's to change here. The relay
  // ignores both requests without sending him away, since he might have been the master a moment
  // before.
  guest.client.SetPlayerProperties(host.client.LocalPlayer()->actor, {{"removed", true}});
  guest.client.SetRoomOptions({.isOpen = false});
  Run(50ms);
  EXPECT_TRUE(host.client.LocalPlayer()->properties.empty());
  EXPECT_TRUE(host.client.CurrentRoom()->options.isOpen);
  // The master of a custom room may change another's properties, and an empty value removes a key,
  // so of the room's two properties only "mode" is left below.
  host.client.SetPlayerProperties(guest.client.LocalPlayer()->actor, {{"ready", true}});
  host.client.SetRoomProperties({{"map", {}}});
  host.client.Disconnect();
  Run(50ms);
  EXPECT_EQ(guest.client.CurrentRoom()->properties, (RelayProperties{{"mode", 3}}));
  EXPECT_EQ(guest.client.LocalPlayer()->properties.at("ready").AsBool(), true);
  EXPECT_TRUE(guest.client.IsMaster());
  // No battle has started in this custom room, so the host's place isn't kept although he merely
  // disconnected.
  EXPECT_EQ(guest.client.CurrentRoom()->players.size(), 1);

  // He asks to keep his place, but without a battle that has no effect. The room is empty and goes
  // with the next update.
  guest.client.LeaveRoom(true);
  Run(50ms);
  EXPECT_EQ(_relay.Server.RoomCount(), 0);
}

TEST_F(RelayTest, NobodyKeepsOrTriesManyRooms) {
  auto& guest = Connect("guest");
  for (int i = 0; i < 30; ++i) {
    guest.client.CreateRoom(std::to_string(i));
    Run(50ms);
    // A battle for one begins at once, since a custom room waits for no invited players. From then
    // on leaving with true does keep the place, and so the room.
    guest.client.JoinBattle({1, {}});
    Run(50ms);
    guest.client.LeaveRoom(true);
    Run(50ms);
    // Entering the next room gives up the place in the last one, which is then empty and swept. At
    // most the newest room is left.
    EXPECT_LE(_relay.Server.RoomCount(), 1U);
  }
  // The 30 names are tried within 4.5 seconds, and each is new to the relay, so each costs one of
  // the player's tries.
  EXPECT_THAT(guest.client.GoodbyeReason(), HasSubstr("Too many rooms"));
}

// A line counts as silent after five seconds, so that nobody can come back more often.
TEST_F(RelayTest, WhoseLineBreaksAgainAndAgainIsLetBackEachTime) {
  const auto [anna, boris] = Fight();
  for (int i = 0; i < 60; ++i) {
    boris.weather.isCut = true;
    // Just longer than the silence after which the relay gives a line up, so every round is a true
    // departure and return. Each return spends from the member's allowance for asking seats, which
    // has to refill at this pace.
    Run(kLongestSilence + 50ms);
    boris.weather.isCut = false;
    ASSERT_TRUE(boris.client.ReconnectAndRejoin()) << i;
    Run(20ms);
    boris.battle = boris.client.JoinBattle({3, {'B'}});
    Run(20ms);
    ASSERT_TRUE(boris.battle && boris.battle->HasStarted()) << i << boris.client.GoodbyeReason();
  }
}

TEST_F(RelayTest, OrdersArriveSoonOnceAndInOrderOverABadLine) {
  const auto [anna, boris] = Fight();
  EXPECT_THAT(boris.battle->Start().setup, ElementsAre('A'));
  // Both lines are bad, and an order has to cross both. With a loss of 5% on each, 1 - 0.95 * 0.95
  // or nearly one order in ten is lost at its first sending.
  anna.weather = boris.weather = {.delay = 40ms, .jitter = 20ms, .loss = 0.05};
  auto expected = anna.Story();
  std::vector<Time> delays;
  for (int i = 0; i < 300; ++i) {
    anna.Send(InputKind::Command, std::to_string(i));
    expected.push_back(Format("0 Command {0}", i));
    const auto sent = _relay.Now();
    Run(485ms, [&] {
      const auto& record = boris.battle->Record();
      // Notes the delay once for each order, at the first step where Boris has all expected inputs
      // and his clock has reached the tick of the last one. An order that doesn't arrive within
      // its 485 ms leaves no entry, nor do those after it, so the count of 300 below catches it.
      if (std::ssize(delays) == i && record.inputs.size() == expected.size() &&
          record.inputs.back().tick <= record.lastTick)
        delays.push_back(_relay.Now() - sent);
    });
  }
  EXPECT_EQ(anna.Story(), expected);
  EXPECT_EQ(boris.Story(), expected);
  ASSERT_EQ(delays.size(), 300);
  std::ranges::sort(delays);
  // With 300 sorted delays, index 296 leaves room for three slower ones, which is 1%.
  EXPECT_LT(delays[296], 220ms);  // Without the repeats one in ten would wait for the reliable channel.
}

TEST_F(RelayTest, OrdersThatABreakHasSwallowedActAfterASoonReturn) {
  const auto [anna, boris] = Fight();
  auto expected = anna.Story();
  const struct {
    Time absence;  // after the line was given up
    bool isHeard;  // whether the relay still hears what the player can't know to be heard
    bool actsAll;
  } cases[] = {{2s, false, true}, {2s, true, true}, {2s, false, true}, {20s, false, false}};
  int number = 0;
  for (const auto& [absence, isHeard, actsAll] : cases) {
    SCOPED_TRACE(expected.size());
    // Each call sends the next number and, if it should act, adds it to what is expected. In the
    // last case 13 is sent before the cut, 14 and 15 during it and 16 after the return; only 13
    // and 16 are to act.
    const auto give = [&, &sender = boris](bool acts) {
      sender.Send(InputKind::Command, std::to_string(++number));
      if (acts) expected.push_back(Format("2 Command {0}", number));
    };
    give(true);
    // After 5 ms the order may have reached the relay while no answer has reached Boris. He then
    // sends it again after his return, and it still has to act only once.
    Run(isHeard ? 5ms : 500ms);
    boris.weather.isCut = true;
    give(actsAll);
    Run(1s);
    give(actsAll);
    Run(5s);
    EXPECT_EQ(boris.cause, DisconnectCause::ClientTimeout);
    Run(absence);
    boris.weather.isCut = false;
    ASSERT_TRUE(boris.client.ReconnectAndRejoin());
    Run(50ms);
    boris.battle = boris.client.JoinBattle({3, {}});
    Run(500ms);
    give(true);
    Run(500ms);
    auto story = anna.Story();
    // The shortened word matches both "Connected" and "Disconnected". Only the order of the
    // commands matters here; the full stories are compared between the two clients below.
    std::erase_if(story, [](const auto& input) { return input.find("onnected") != input.npos; });
    EXPECT_EQ(story, expected);
    EXPECT_EQ(boris.Story(), anna.Story());
  }
}

// A bot has led his troops meanwhile.
TEST_F(RelayTest, AnOrderIsForgottenThoughTheLineBreaksAgainOnTheWayBack) {
  const auto [anna, boris] = Fight();
  const auto expected = anna.Story();
  boris.weather.isCut = true;
  boris.Send(InputKind::Command, "old");
  for (int i = 0; i < 3; ++i) {
    // From the second round on, this cut falls right after JoinBattle, before another step has
    // run. Each absence is about six seconds, short enough for an order to act in the test above,
    // but together they exceed 18, and the order's whole age has to count.
    boris.weather.isCut = true;
    Run(6s);
    EXPECT_EQ(boris.client.State(), ClientState::Disconnected);
    boris.weather.isCut = false;
    ASSERT_TRUE(boris.client.ReconnectAndRejoin());
    Run(50ms);
    boris.battle = boris.client.JoinBattle({3, {}});
  }
  Run(500ms);
  auto story = anna.Story();
  std::erase_if(story, [](const auto& input) { return input.find("onnected") != input.npos; });
  EXPECT_EQ(story, expected);
}

TEST_F(RelayTest, APlayerComesBackToTheWholeBattle) {
  const auto [anna, boris] = Fight();
  boris.weather.isCut = true;
  // Shorter than the silence that ends a line, so neither side gives the connection up.
  Run(3s);
  boris.weather.isCut = false;
  Run(1s);
  EXPECT_FALSE(boris.cause);

  boris.weather.isCut = true;
  // 100 orders of 1000 bytes in 60 seconds make 100,000 bytes of history, well within the 300
  // seconds for which Boris's place is kept.
  for (int i = 0; i < 100; ++i) {  // The history grows beyond one message.
    anna.Send(InputKind::Command, std::string(1000, 'x'));
    Run(600ms);
  }
  EXPECT_EQ(boris.cause, DisconnectCause::ClientTimeout);
  boris.Send(InputKind::Command, "into nothing");
  EXPECT_THAT(anna.Story(), Contains("2 Disconnected "));

  anna.client.SetRoomOptions({.maxPlayers = 1, .isOpen = false});  // which the backend's rooms ignore
  boris.weather.isCut = false;
  ASSERT_TRUE(boris.client.ReconnectAndRejoin());
  Run(50ms);
  boris.battle = boris.client.JoinBattle({3, {}});
  Run(50ms);
  // He already has a record in this battle. The story below ends with "guns" again, so a returning
  // player can't exchange his army.
  boris.Send(InputKind::PlayerData, "another army");
  Run(200ms);
  const auto story = boris.Story();
  EXPECT_EQ(story, anna.Story());
  EXPECT_THAT(std::span(story).last(2), ElementsAre("2 Connected ", "2 PlayerData guns"));

  // While no client is there the clock stands, and after five minutes the room is gone.
  const auto tick = anna.battle->LastTick();
  anna.client.Disconnect();
  boris.client.Disconnect();
  // With both away the room has no master, and the relay doesn't advance its battle. One minute is
  // also less than the time for which places are kept.
  Run(60s);
  anna.client.ReconnectAndRejoin();
  Run(50ms);
  anna.battle = anna.client.JoinBattle({3, {}});
  Run(100ms);
  EXPECT_NEAR(anna.battle->LastTick(), tick, 5);
  // Her own seat and that of the bot are still hers after the return.
  EXPECT_EQ(anna.battle->LocalPlayers().size(), 2);
  anna.client.Disconnect();
  // One second more than places are kept. Boris left even earlier, so nobody is left in the room,
  // and a room whose battle has begun isn't held open for the invited.
  Run(301s);
  EXPECT_EQ(_relay.Server.RoomCount(), 0);
}

// Boris, who has a bot, goes as soon as they have their seats.
TEST_F(RelayTest, WhoStaysSendsTheRecordsOfWhoHasGoneWithoutThem) {
  _relay.Server.OpenRoom("match", {"anna", "boris", "carl"}, {});
  auto& boris = Connect("boris");
  auto& anna = Connect("anna");
  auto& carl = Connect("carl");
  // Boris enters first and is master, so he gets seat 0 and the bot seat 1. Anna and Carl follow
  // in the order of their arrival with seats 2 and 3.
  for (auto* const player : {&boris, &anna, &carl}) {
    player->client.JoinRoom("match");
    Run(50ms);
    player->battle = player->client.JoinBattle({4, {}});
  }
  Run(50ms);
  const auto send = [](const Player& sender, int seat, const std::string& record) {
    sender.battle->Send({0, lockstep::PlayerRef(seat), InputKind::PlayerData, 0, {record.begin(), record.end()}});
  };
  // Seat 0 isn't forsaken while Boris is there, and seat 4 doesn't exist. Both records are dropped
  // without a penalty, because an honest client may send one for a player who has just returned.
  send(anna, 0, "too early");
  send(anna, 4, "nobody's");
  Run(50ms);
  boris.client.Disconnect();
  Run(100ms);
  // Anna and Carl both send records for both seats. Anna's come first, so "guns" counts and
  // "tanks" is ignored.
  for (const int seat : {0, 1}) {
    send(anna, seat, "guns");
    send(carl, seat, "tanks");
  }
  Run(200ms);
  EXPECT_THAT(anna.Story(),
              UnorderedElementsAre("0 Disconnected ", "1 Disconnected ", "0 PlayerData guns", "1 PlayerData guns"));
  EXPECT_EQ(carl.Story(), anna.Story());
}

// A line is known to be broken only after a while. Who is gone by then has no seat to lose.
TEST_F(RelayTest, NobodyIsSeatedWhoseLineHasBroken) {
  std::vector<std::string> seated;
  // Tells of both taking a seat and a battle's failure are collected, so the empty list below
  // rules out either.
  _relay.Server.TellBattles([&](const auto& userId, const auto&, bool) { seated.push_back(userId); });
  _relay.Server.OpenRoom("match", {"anna", "boris"}, {});
  auto& anna = Connect("anna");
  auto& boris = Connect("boris");
  for (auto* const player : {&boris, &anna}) {
    player->client.JoinRoom("match");
    Run(50ms);
  }
  anna.client.JoinBattle({2, {}});  // Boris is still loading.
  Run(50ms);
  boris.weather.isCut = true;
  // Boris is given up about 250 ms before Anna. She then becomes master with her request still
  // open, although she has been silent for nearly five seconds herself, and this must not begin
  // the battle.
  Run(250ms);
  anna.weather.isCut = true;
  Run(20s);
  EXPECT_THAT(seated, ElementsAre());
}

TEST_F(RelayTest, FastFingersMayLeadAnArmy) {
  const auto [anna, boris] = Fight();
  constexpr std::size_t kOrderToAll = 311;  // 32 squads, which an army has where it may be twice as large
  // The allowance for orders has to bear 900 * 311, about 280,000 bytes, in roughly a minute.
  for (int i = 0; i < 900; ++i) {
    boris.Send(InputKind::Command, std::string(kOrderToAll, 'x'));
    Run(66ms);
  }
  EXPECT_EQ(boris.client.GoodbyeReason(), "");
}

// The parameter is a part of the expected goodbye and what Boris does to earn it.
class HostileMemberTest : public RelayTest,
                          public ::testing::WithParamInterface<std::pair<const char*, void (*)(Player&)>> {};

TEST_P(HostileMemberTest, IsSentAwayWhileTheOthersPlayOn) {
  const auto [anna, boris] = Fight();
  GetParam().second(boris);
  Run(200ms);
  EXPECT_THAT(boris.client.GoodbyeReason(), HasSubstr(GetParam().first));
  // The battle has to go on for Anna with Boris gone, and the map has to be the one the backend
  // has set.
  anna.Send(InputKind::Command, "on");
  Run(200ms);
  EXPECT_EQ(anna.Story().back(), "0 Command on");
  EXPECT_EQ(anna.client.CurrentRoom()->properties.at("map"), RelayValue("Coastlane"));
}

const std::pair<const char*, void (*)(Player&)> kAttacks[] = {
    {"Too many orders",
     [](Player& player) {
       // All within one step, so the allowance has no time to refill.
       for (int i = 0; i < 200; ++i) player.Send(InputKind::Command, "x");
     }},
    {"Too many events",
     [](Player& player) {
       for (int i = 0; i < 11; ++i) player.client.RaiseEvent(1, true);
     }},
    {"order is too large", [](Player& player) { player.Send(InputKind::Command, std::string(1025, 'x')); }},
    {"seat is another",
     [](Player& player) { player.battle->Send({0, lockstep::PlayerRef(0), InputKind::Command, 0, {}}); }},
    {"the backend's", [](Player& player) { player.client.SetRoomProperties({{"map", "Mine"}}); }},
    {"the backend's", [](Player& player) { player.client.SetRoomProperties({{"PROFILE:boris", "a giant"}}); }},
    {"the backend's", [](Player& player) { player.client.SetRoomProperties({{"TEAM-INDEX:nobody", 1}}); }},
    {"another player's", [](Player& player) { player.client.SetPlayerProperties(1, {{"profile", 0}}); }},
    {"too many properties",
     [](Player& player) {
       // A single value of 50,000 bytes is already more than the 32 KiB that one player may add to
       // a room.
       for (int i = 0; i < 6; ++i) player.client.SetRoomProperties({{std::to_string(i), std::string(50'000, 'x')}});
     }},
    {"too many properties",
     [](Player& player) {
       // One more than the 64 properties that a player may add. The bytes are far below their
       // limit here.
       for (int i = 0; i < 65; ++i) player.client.SetRoomProperties({{std::to_string(i), true}});
     }},
};
INSTANTIATE_TEST_SUITE_P(Attacks, HostileMemberTest, ::testing::ValuesIn(kAttacks));

// In a custom room and then in a match, each over and over again for a minute. The other player's line may be slow.
class FloodTest : public RelayTest, public ::testing::WithParamInterface<std::pair<const char*, void (*)(Player&)>> {};

TEST_P(FloodTest, ReachesNobodyElse) {
  // Over 60 seconds this is 10,000 bytes a second for the victim, with the ordinary traffic of the
  // room and the battle included.
  constexpr std::size_t kMostBytes = 600'000;
  const auto suffer = [&](const Player& victim, Player& attacker, const std::string& room) {
    const auto before = victim.heardBytes;
    // Connecting and joining are repeated after every 5 ms step, so a player who is sent away
    // comes back as soon as he can. The limits have to hold by user and room, not by connection.
    Run(60s, [&] {
      auto& client = attacker.client;
      client.Connect();
      client.JoinRoom(room);
      if (client.CurrentRoom()) GetParam().second(attacker);
    });
    EXPECT_LT(victim.heardBytes - before, kMostBytes) << room;
    EXPECT_FALSE(victim.cause);
  };
  auto& guest = Connect("guest");
  guest.client.CreateRoom("1234");  // and so is its master
  Run(50ms);
  auto& host = Connect("host");
  host.client.JoinRoom("1234");
  Run(50ms);
  suffer(host, guest, "1234");
  // The record is nearly as large as the relay takes, so the Records flood would be costly for
  // Anna if it were counted by the size of what Boris sends.
  const auto [anna, boris] = Fight(std::string(8'000, 'x'));
  suffer(anna, boris, "match");
  // What Boris has added must not use up Anna's share: her 20,000 bytes are within her own 32 KiB.
  anna.client.SetRoomProperties({{"bots", std::string(20'000, 'x')}});
  Run(50ms);
  ASSERT_TRUE(anna.client.CurrentRoom());
  EXPECT_TRUE(anna.client.CurrentRoom()->properties.contains("bots"));
}

void SetOwn(Player& player, const std::string& key, std::size_t size) {
  player.client.SetPlayerProperties(player.client.LocalPlayer()->actor, {{key, std::string(size, 'x')}});
}

const std::pair<const char*, void (*)(Player&)> kFloods[] = {
    {"LargeProperties",
     [](Player& player) {
       // Each value is over the limit for a member's properties. What could still reach the others
       // is the news of his coming and going, and the relay charges him for each entry.
       for (int i = 0; i < 16; ++i) SetOwn(player, std::to_string(i), 60'000);
       player.client.Disconnect();
     }},
    {"PropertiesOfEachStay",
     [](Player& player) {
       // This value is allowed. Leaving without keeping the place drops the member with his
       // properties, so their size limit starts anew with each stay, while the room's quota for
       // his user id lasts.
       SetOwn(player, "x", 30'000);
       player.client.LeaveRoom(false);
     }},
    {"Events",
     [](Player& player) {
       // Ten events of 8,000 bytes are 80,000 for each visit, with each event just below the size
       // limit.
       for (int i = 0; i < 10; ++i) player.client.RaiseEvent(1, std::string(8'000, 'x'));
       player.client.Disconnect();
     }},
    {"Additions",
     [](Player& player) {
       const auto& known = player.client.CurrentRoom()->properties;
       // The key is the number of properties known so far, so a new one follows as soon as the
       // last has come back from the relay.
       player.client.SetRoomProperties({{std::to_string(known.size()), true}});
     }},
    {"Records",
     [](Player& player) {
       static std::int32_t s_tick = 0;
       player.battle = player.client.JoinBattle({3, {}});
       const auto tick = player.battle->LastTick();
       // Sends one record for each new tick instead of each step; the static variable keeps the
       // last tick between calls. The content is empty, but the others may get the seat's first
       // record again.
       if (player.battle->HasStarted() && std::exchange(s_tick, tick) != tick) player.Send(InputKind::PlayerData, "");
     }},
};
// The first half of each pair becomes part of the test's name, so it has to be unique and without
// spaces.
INSTANTIATE_TEST_SUITE_P(Floods, FloodTest, ::testing::ValuesIn(kFloods),
                         [](const auto& flood) { return flood.param.first; });

TEST_F(RelayTest, TheMasterDecidesNeitherForOthersNorForHisBots) {
  const auto [anna, boris] = Fight();
  EXPECT_THAT(boris.battle->Players(), ElementsAre("anna", "", "boris"));
  anna.client.SetRoomProperties({{"bots", 1}});
  Run(50ms);
  // In a match a room property can be set once. The second value is ignored without a penalty, and
  // all go on reading 1.
  anna.client.SetRoomProperties({{"bots", 2}});
  Run(50ms);
  EXPECT_EQ(boris.client.CurrentRoom()->properties.at("bots"), RelayValue(1));
  // Index 1 is the bot's seat. A client may send a bot's record, but a command only for his own
  // first seat.
  anna.Send(InputKind::Command, "surrender", 1);
  Run(50ms);
  EXPECT_THAT(anna.client.GoodbyeReason(), HasSubstr("Bots take no orders"));
  EXPECT_THAT(boris.Story(), Contains("0 Disconnected "));

  _relay.Server.OpenRoom("next", {"carl", "dora"}, {});
  auto& carl = Connect("carl");
  auto& dora = Connect("dora");
  for (auto* const player : {&carl, &dora}) player->client.JoinRoom("next");
  Run(50ms);
  // Dora isn't the master, so her request waits. Carl then asks for one seat with two players
  // present and is sent away; Dora becomes master, and her waiting request begins the battle with
  // a bot in the second seat.
  dora.battle = dora.client.JoinBattle({2, {}});
  carl.client.JoinBattle({1, {}});
  Run(50ms);
  EXPECT_THAT(carl.client.GoodbyeReason(), HasSubstr("no seat for everybody"));
  EXPECT_THAT(dora.battle->Players(), ElementsAre("dora", ""));
}

TEST_F(RelayTest, WhoComesAfterAllSeatsAreTakenIsSentAway) {
  Fight();
  auto& carl = Connect("carl");
  carl.client.JoinRoom("match");
  Run(50ms);
  // Carl is invited and may enter, but the battle began after 30 seconds with a bot in the third
  // seat. He learns this only when he asks for a seat.
  carl.client.JoinBattle({3, {}});
  Run(50ms);
  EXPECT_THAT(carl.client.GoodbyeReason(), HasSubstr("without this player"));
}

TEST(UdpRelayTest, CarriesABattleOverRealSockets) {
  // With port 0 the system picks a free one, so tests can run side by side. The optional lets the
  // relay end below while both clients live on.
  std::optional<UdpRelay> relay(std::in_place, 0, &SecretOf);
  relay->Post([](RelayServer& server) { server.OpenRoom("match", {"anna", "boris"}, {}); });
  const auto open = [port = relay->Port()] { return OpenUdpLine("127.0.0.1", port); };
  RelayClient anna(open, IdentityOf("anna", "anna"));
  RelayClient boris(open, IdentityOf("boris", "boris"));
  // Services both clients about every millisecond until the condition holds, and gives false after
  // two minutes. A condition may also act: JoinRoom is called again until it is accepted.
  const auto waitFor = [&](const std::function<bool()>& isSo) {
    for (const auto end = std::chrono::steady_clock::now() + 2min; !isSo(); std::this_thread::sleep_for(1ms)) {
      const auto now = std::chrono::steady_clock::now();
      if (now > end) return false;
      anna.Service(now.time_since_epoch());
      boris.Service(now.time_since_epoch());
    }
    return true;
  };
  for (auto* const client : {&anna, &boris}) {
    client->Connect();
    ASSERT_TRUE(waitFor([&] { return client->JoinRoom("match"); }));
    ASSERT_TRUE(waitFor([&] { return client->CurrentRoom() != nullptr; }));
  }
  const auto first = anna.JoinBattle({2, {}});
  const auto second = boris.JoinBattle({2, {}});
  ASSERT_TRUE(waitFor([&] { return first->HasStarted() && second->HasStarted(); }));
  // A record of 5,000 bytes is larger than one packet on common networks, so it has to be split
  // and put together again.
  first->Send({0, first->LocalPlayers().at(0), InputKind::PlayerData, 0, std::vector<std::uint8_t>(5000, 7)});
  ASSERT_TRUE(waitFor([&] { return !second->Record().inputs.empty(); }));
  EXPECT_EQ(second->InputsOf(second->Record().inputs[0].tick)->front().bytes.size(), 5000);

  anna.Disconnect();  // It reaches the relay without another call of hers.
  EXPECT_TRUE(waitFor([&] { return boris.IsMaster(); }));

  relay.reset();
  EXPECT_TRUE(waitFor([&] { return !boris.IsConnected(); }));
  EXPECT_THAT(boris.GoodbyeReason(), HasSubstr("ended"));
}

// One client's way to the relay, which can be cut. It carries no larger packets than IPv6 asks of any network, and
// drops others without a word, as many tunnels do.
class Cable {
 public:
  // The outside socket faces the client and the inside one the relay. The client's address is
  // learnt from his packets, and answers go to the latest sender. The wait of 1 ms bounds how long
  // a request to stop goes unnoticed.
  explicit Cable(int relayPort)
      : _outside(Open(0)), _inside(Open(0)), _thread([this, relayPort](const std::stop_token& end) {
          const auto relay = AddressOf(relayPort);
          sockaddr_in client{};
          while (!end.stop_requested()) {
            pollfd ends[] = {{_outside, POLLIN, 0}, {_inside, POLLIN, 0}};
            poll(ends, 2, 1);
            if (ends[0].revents != 0) Pass(_outside, _inside, relay, &client);
            if (ends[1].revents != 0) Pass(_inside, _outside, client, nullptr);
          }
        }) {}
  ~Cable() {
    // Assigning an empty thread asks the old one to stop and waits for it, so the sockets are
    // closed only when nobody uses them.
    _thread = {};
    close(_outside);
    close(_inside);
  }

  int Port() const {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(_outside, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
  }

  std::atomic<bool> isCut = false;

 private:
  // 1280 bytes less 40 for the IPv6 header and 8 for UDP leave 1232.
  static constexpr int kLargestPacket = 1280 - 40 - 8;  // without its headers

  static sockaddr_in AddressOf(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
  }

  static int Open(int port) {
    const int end = socket(AF_INET, SOCK_DGRAM, 0);
    const auto address = AddressOf(port);
    EXPECT_EQ(bind(end, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    return end;
  }

  void Pass(int from, int to, const sockaddr_in& receiver, sockaddr_in* sender) const {
    // Large enough for any UDP packet, so the length is the true one and isn't cut to the buffer.
    // A packet that isn't passed on is read all the same; otherwise poll would report it again at
    // once.
    std::array<char, 1 << 16> bytes;
    socklen_t size = sizeof(sockaddr_in);
    const auto length =
        recvfrom(from, bytes.data(), bytes.size(), 0, reinterpret_cast<sockaddr*>(sender), sender ? &size : nullptr);
    if (length > 0 && length <= kLargestPacket && !isCut)
      sendto(to, bytes.data(), static_cast<std::size_t>(length), 0, reinterpret_cast<const sockaddr*>(&receiver),
             sizeof receiver);
  }

  // Both sockets have to be open before the thread starts, so they stand before it.
  const int _outside;
  const int _inside;
  std::jthread _thread;
};

TEST(UdpRelayTest, AGapInTheLineCostsNoMoreThanItself) {
  UdpRelay relay(0, &SecretOf);
  Cable cable(relay.Port());
  RelayClient anna([&] { return OpenUdpLine("127.0.0.1", cable.Port()); }, IdentityOf("anna", "anna"));
  // Returns how long the condition took to come true, or a little more than the longest wait if it
  // didn't.
  const auto waitFor = [&](const std::function<bool()>& isSo, Time longest = 1min) {
    const auto start = std::chrono::steady_clock::now();
    for (auto now = start; !isSo(); std::this_thread::sleep_for(1ms)) {
      now = std::chrono::steady_clock::now();
      if (now - start > longest) break;
      anna.Service(now.time_since_epoch());
    }
    return std::chrono::steady_clock::now() - start;
  };
  anna.Connect();
  waitFor([&] { return anna.JoinOrCreateRoom("room"); });
  waitFor([&] { return anna.CurrentRoom() != nullptr; });
  const auto isHeard = [&](const char* key, int value) {
    return [&anna, key, value] {
      const auto* const room = anna.CurrentRoom();
      return room && ValueOf(room->properties, key) == RelayValue(value);
    };
  };
  std::array<Time, 5> late;
  for (int i = 0; i < std::ssize(late); ++i) {
    ASSERT_TRUE(anna.SetRoomProperties({{"line", i}}));
    // Shows that the line works again before the next cut.
    waitFor(isHeard("line", i));
    cable.isCut = true;
    ASSERT_TRUE(anna.SetRoomProperties({{"gap", i}}));
    // The condition never holds, so this just keeps the client serviced for 700 ms while the
    // change is lost.
    waitFor([] { return false; }, 700ms);
    cable.isCut = false;
    late[i] = waitFor(isHeard("gap", i));
  }
  std::ranges::sort(late);
  // The middle one of five times, measured from the moment the line is whole again.
  EXPECT_LT(late[2], 300ms);  // A busy machine may hold up one or the other.
}

TEST(UdpRelayTest, LargeMessagesPassANarrowLineBothWays) {
  const ENetAddress here{.host = htonl(INADDR_LOOPBACK)};
  const auto relay = MakeUdpHost(&here, 1);
  const Cable cable(relay->address.port);
  const auto line = OpenUdpLine("127.0.0.1", cable.Port());
  const std::string message(5000, 'm');
  // 5,000 bytes don't fit into the cable's 1232, so the message arrives only if both sides split
  // it small enough.
  line->Send(message, Delivery::Reliable);
  std::vector<std::string> received;
  for (ENetEvent event; received.empty() && enet_host_service(relay.get(), &event, 10'000) > 0;
       received = line->TakeReceived()) {
    if (event.type != ENET_EVENT_TYPE_RECEIVE) continue;
    const UdpPacket packet(event.packet, &enet_packet_destroy);
    // Sends the message back, so that the way to the client is tested as well. Empty messages are
    // left out.
    if (packet->dataLength > 0) SendPacket(*event.peer, MakePacket(BytesOf(*packet), Delivery::Reliable));
  }
  ASSERT_EQ(received.size(), 1);
  EXPECT_EQ(received[0].size(), message.size());
}

TEST(UdpRelayTest, ALineEndsAtOnceWhileItsRelayIsStillLookedUp) {
  const auto start = std::chrono::steady_clock::now();
  // The line is dropped at the end of this statement, while the lookup still sleeps for two
  // seconds. Ending it must not wait for the answer.
  OpenUdpLine(kSlowName, 1);
  EXPECT_LT(std::chrono::steady_clock::now() - start, kSlowAnswer / 2);
}

TEST(UdpRelayTest, IsReachedWhenTheFirstAddressOfItsNameIsDead) {
  UdpRelay relay(0, &SecretOf);
  const auto line = OpenUdpLine(kNameOfTwoMachines, relay.Port());
  std::vector<std::string> received;
  while ((received = line->TakeReceived()).empty() && !line->IsDead()) std::this_thread::sleep_for(1ms);
  EXPECT_FALSE(received.empty());  // The relay speaks first.
}

TEST(UdpRelayTest, NobodyElseCanConnectToALine) {
  const ENetAddress here{.host = htonl(INADDR_LOOPBACK)};
  const auto relay = MakeUdpHost(&here, 1);
  const auto line = OpenUdpLine(kNameOfTwoMachines, relay->address.port);
  ENetEvent event;
  // Waits until the line has connected, which tells its address in the event's peer.
  ASSERT_GT(enet_host_service(relay.get(), &event, 60'000), 0);
  const auto stranger = MakeUdpHost(nullptr, 1);
  enet_host_connect(stranger.get(), &event.peer->address, kChannels, 0);
  // No event within half a second means that the stranger's attempt was not accepted.
  EXPECT_EQ(enet_host_service(stranger.get(), &event, 500), 0);
}

}  // namespace
}  // namespace game::relay

// The tests' own name server.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  // A definition in the program comes before the C library's, so every lookup in this process
  // passes through here. RTLD_NEXT finds the library's own function, which is looked up once.
  static const auto s_real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  if (name && name == std::string_view(game::relay::kSlowName)) {
    std::this_thread::sleep_for(game::relay::kSlowAnswer);
    return EAI_NONAME;
  }
  // A lookup without a name is valid too and must not be compared, so it goes straight to the real
  // function.
  if (!name || name != std::string_view(game::relay::kNameOfTwoMachines)) return s_real(name, service, hints, found);
  const int error = s_real("127.0.0.2", service, hints, found);
  // The second result is hung behind the first entry of the first one, so the caller sees one list
  // in this order.
  return error ? error : s_real("127.0.0.1", service, hints, &(*found)->ai_next);
}
