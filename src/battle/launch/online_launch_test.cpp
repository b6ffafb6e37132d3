/*
 * Fights real online battles between several clients and compares what they saw. The test's own
 * process is one client; a Guest spawns this executable again to run DISABLED_Guest as another,
 * and the two sides leave each other files in a shared folder. Fight takes a client from the
 * search or custom room through the given script back to the lobby and gathers its Report, which
 * the tests hold against the guests' reports. Guests must be invited before Search, which sends
 * them off. Cable cuts the connection of its own process through static flags that StartClient
 * resets.
 */
#include <gmock/gmock.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <list>
#include <map>
#include <set>
#include <thread>

#include "backend/backend.h"
#include "battle/contracts/team_signals.h"
#include "battle/launch/battle_mode_launcher.h"
#include "battle/online/battle_room.h"
#include "battle/online/relay_access.h"
#include "battle/online/session_realtime_connector.h"
#include "client/testing/battle_journey.h"
#include "client/testing/keep_result.h"
#include "net/settings/server_settings.h"
#include "platform/core/json.h"
#include "platform/storage/files.h"
#include "platform/testing/temporary_folder.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game::launch {
namespace {

using namespace std::chrono_literals;
using battle::BattleMode;
using lockstep::SessionRunner;
using Clock = std::chrono::steady_clock;

// The real relay, behind a cable that a test can pull.
class Cable final : public Implements<online::IRelayAccess> {
 public:
  // Static, because the container makes the Cable and open lines read the flag on each call, so a
  // test can pull it in the middle of a battle.
  static inline bool IsPulled = false;
  static inline bool HasNetwork = true;

  explicit Cable(std::shared_ptr<ServerSettings> settings) : _settings(std::move(settings)) {}
  std::shared_ptr<relay::IRelayLine> OpenLine(const relay::Region&) override {
    return std::make_unique<Line>(relay::OpenUdpLine(_settings->RelayHost(), _settings->RelayPort()));
  }
  bool IsNetworkEnabled() const override { return HasNetwork; }

 private:
  struct Line final : relay::IRelayLine {
    explicit Line(std::unique_ptr<IRelayLine> line) : real(std::move(line)) {}
    // Messages still go out while the cable is pulled. What cuts the client off is that it
    // receives nothing and sees the line as dead.
    void Send(std::string message, relay::Delivery delivery) override { real->Send(std::move(message), delivery); }
    std::vector<std::string> TakeReceived() override {
      return IsPulled ? std::vector<std::string>() : real->TakeReceived();
    }
    bool IsDead() const override { return IsPulled || real->IsDead(); }
    std::unique_ptr<IRelayLine> real;
  };

  const std::shared_ptr<ServerSettings> _settings;
};

// The report of one device about a battle.
struct Report {
  std::vector<std::uint64_t> checksums;  // of every 60th tick
  int signals = 0;
  int ratingChange = 0;
  bool isDefeat = false;

  // The guest's ToJson and the host's FromJson both go by these names, so a field left out here
  // would reach the host with its default value.
  void Visit(Fields& fields) {
    fields("checksums", checksums);
    fields("signals", signals);
    fields("ratingChange", ratingChange);
    fields("isDefeat", isDefeat);
  }
};

// The device that hears of the end first may miss the last ticks.
void ExpectSameBattle(const Report& own, const Report& other) {
  // Either list may be the longer one. Lengths of 8 and 9 pass and the first 8 entries are
  // compared; 8 and 10 fail, since one missed checksum is all that is allowed.
  const auto common = std::min(own.checksums.size(), other.checksums.size());
  EXPECT_LE(std::max(own.checksums.size(), other.checksums.size()), common + 1);
  EXPECT_TRUE(std::equal(own.checksums.begin(), own.checksums.begin() + common, other.checksums.begin()));
}

// This program once more, as another client with data of its own. The two talk through files.
class Guest {
 public:
  // The notes have to lie in the folder before the spawn, because the guest reads them as soon as
  // it runs. An empty room makes it wait for Search instead of joining by id.
  Guest(const ServerSettings& settings, BattleMode mode, const std::string& room) {
    ReplaceFile(_notes.Path() / "room", room);
    ReplaceFile(_notes.Path() / "settings", ToJson(settings));
    ReplaceFile(_notes.Path() / "mode", ToString(mode));
    // Set in this process and inherited through environ. The next guest may overwrite it, as a
    // running one has its own copy.
    setenv("GAME_GUEST_FOLDER", _notes.Path().c_str(), 1);
    for (const char* const name : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"})
      unsetenv(name);  // The guest's one test would fall to another shard.
    const char* arguments[] = {"guest", "--gtest_filter=OnlineTest.DISABLED_Guest", "--gtest_also_run_disabled_tests",
                               "--gtest_brief=1", nullptr};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);  // The relay couldn't start anew on its port.
    const int error = posix_spawn(&_process, "/proc/self/exe", &files, nullptr, const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&files);
    // The destructor doesn't run when the constructor throws, so Kill never meets the process id
    // 0, which would stand for this whole process group.
    if (error != 0) throw InvalidOperationException("Another client can't be started.");
  }
  Guest(const Guest&) = delete;
  // It gets a moment to remove its data.
  ~Guest() {
    for (const auto end = Clock::now() + 8s; Clock::now() < end; std::this_thread::sleep_for(50ms))
      if (waitpid(_process, nullptr, WNOHANG) != 0) return;
    Kill();
    waitpid(_process, nullptr, 0);
  }

  bool IsReady() const { return exists(_notes.Path() / "ready"); }
  void Search() const { ReplaceFile(_notes.Path() / "search", ""); }
  bool IsFighting() const { return exists(_notes.Path() / "fight"); }
  std::string Id() const { return ReadFile(_notes.Path() / "ready"); }  // his player's
  void Surrender() const { ReplaceFile(_notes.Path() / "surrender", ""); }
  // The process id stays taken until the destructor's waitpid, so a guest killed by a test can't
  // be mistaken for a newer process.
  void Kill() const { kill(_process, SIGKILL); }
  bool HasReport() const { return exists(_notes.Path() / "report"); }
  Report GetReport() const { return FromJson<Report>(ReadFile(_notes.Path() / "report")); }

 private:
  const TemporaryFolder _notes;
  pid_t _process = 0;
};

class OnlineTest : public BattleJourney {
 protected:
  void StartClient(std::shared_ptr<ServerSettings> otherBackend = nullptr) {
    Cable::IsPulled = false;
    Cable::HasNetwork = true;
    KeepResult::Result = nullptr;
    Start({.player = "veteran", .services = [otherBackend](ContainerBuilder& builder) {
             RegisterController<KeepResult>(builder);
             builder.Register<Cable>(Lifetime::Singleton).AsImplementedInterfaces();
             if (otherBackend) builder.RegisterInstance(otherBackend);
           }});
    // Keeps seats from going to bots while guests still start; Search drops the limit to 0 where
    // bots are wanted.
    StandIn().SetLongestSearch(2min);
  }

  // The relay goes by the real clock, so the client has to as well.
  void LiveUntil(const std::function<bool()>& isSo, const std::string& what) {
    const auto end = Clock::now() + 6min;
    for (auto last = Clock::now(); !isSo(); std::this_thread::sleep_for(15ms)) {
      if (last > end) throw TimeoutException("Waited in vain for " + what + "\n" + Log());
      const auto now = Clock::now();
      // A frame gets the real time since the last one, at most 200ms: after a stall of 3s the game
      // moves on by 200ms instead of leaping.
      FrameLoop::RunFrame(std::min<Clock::duration>(now - std::exchange(last, now), 200ms));
    }
  }

  // The guests begin now too: on a busy machine they would give up while others still start. Empty seats may be given
  // to bots once all have begun.
  void Search(BattleMode mode, bool withBots = false) {
    for (const auto& guest : _guests) guest.Search();
    const auto launch = New<BattleModeLauncher>(mode)->Start(MetaServer::Profile(), MetaServer::Config());
    if (withBots) {
      const auto isSearching = [this](const std::string& id) { return StandIn().IsSearching(id); };
      // All clients must be searching before the limit falls to 0. In a 2X2 with one guest, two
      // seats then go to bots; earlier, the guest's seat could have gone as well.
      LiveUntil(
          [&] {
            return isSearching(MetaServer::Profile()->Id()) && std::ranges::all_of(_guests, isSearching, &Guest::Id);
          },
          "the search");
      StandIn().SetLongestSearch(0ms);
    }
    LiveUntil([&] { return launch.IsDone(); }, "the battle's beginning");
    launch.Result();
  }

  void OpenCustomMatches(const std::string& choice) {
    Click("BattleButton");
    Click("Training/Available");
    Click(choice);
  }

  void JoinRoom(const std::string& id) {
    OpenCustomMatches("FindGameButton");
    Click("RoomIdInput");
    Type(id);
    Click("SubmitButton");
  }

  // The ready button appears once the host has clicked NextStepButton, and host and guest both
  // pass here. A listener on OnGameOverStateRequested is the sign that the battle is running.
  void GetReady() {
    LiveUntil([this] { return Find("ReadyButton") != nullptr; }, "the host's next step");
    Click("ReadyButton");
    LiveUntil(
        [] { return GlobalServices::Get<ILegacyStateSwitcherObserver>()->OnGameOverStateRequested.HasHandlers(); },
        "the battle's beginning");
  }

  // Custom matches must already be in their room; other modes start their search here. The script
  // has to bring about the end or leave it to another client, since the method waits for a result
  // or the popup of a lost battle.
  Report Fight(BattleMode mode, const std::function<void()>& script) {
    Report report;
    // Read before the battle, to be set against the rating in the lobby: 1000 before and 980 after
    // give a ratingChange of -20.
    const int rating = MetaServer::Profile()->CurrentRating();
    // Subscribed before the battle begins, so that the first checksum isn't missed. Ticks without
    // a checksum add nothing.
    const auto ticks = SessionRunner::Events()->simulated.Subscribe([&](lockstep::Session& game) {
      if (const auto checksum = game.ChecksumAt(game.VerifiedFrame().Number())) report.checksums.push_back(*checksum);
    });
    battle::BattleModeExtension::IsCustomMatch(mode) ? GetReady() : Search(mode);
    EXPECT_TRUE(Game().IsOnline()) << Log();
    const auto signals = BattleServices::Get<battle::ITeamSignalizationService>()->OnSignalReceived.Subscribe(
        [&](const auto&...) { ++report.signals; });
    script();
    bool isLost = false;  // for everybody
    LiveUntil([&] { return KeepResult::Result || (isLost = Find("UIWidgetPopupSomethingWentWrong") != nullptr); },
              "the end");
    if (isLost) {
      AllowError("ReturnToMetaAfterReconnectFailed");
      ClickText(SomethingWentWrongPayload(SomethingWentWrongSeverity::GameplayDisconnect).ButtonText);
    }
    ExpectLobby();
    // The check of isLost comes first because Result is null after a lost battle. Such a battle
    // counts as no defeat.
    report.isDefeat = !isLost && KeepResult::Result->isDefeat;
    report.ratingChange = MetaServer::Profile()->CurrentRating() - rating;
    return report;
  }

  // The relay passes it on to the whole team, the sender included.
  void SendSignal() {
    const auto signals = BattleServices::Get<battle::ITeamSignalizationService>();
    bool hasArrived = false;
    // Subscribed before sending, so that the echo can't slip by. The subscription in Fight counts
    // the same echo, so the sender reports 1 signal.
    const auto arrival = signals->OnSignalReceived.Subscribe([&](const auto&...) { hasArrived = true; });
    signals->SendSignal(SignalType::Attack, {1, 2}, {});
    LiveUntil([&] { return hasArrived; }, "the signal's way");
  }

  Guest& InviteGuest(BattleMode mode, const std::string& room = {}) {
    auto& guest = _guests.emplace_back(Settings(), mode, room);
    LiveUntil([&] { return guest.IsReady(); }, "another client");
    return guest;
  }
  Report ReportOf(const Guest& guest) {
    LiveUntil([&] { return guest.HasReport(); }, "another client's report");
    return guest.GetReport();
  }

 private:
  // A list, because the tests keep references and pointers to guests while more are added, and a
  // Guest can't be copied or moved.
  std::list<Guest> _guests;
};

// The other clients of the next tests.
TEST_F(OnlineTest, DISABLED_Guest) {
  const std::filesystem::path folder = std::getenv("GAME_GUEST_FOLDER");
  StartClient(ServerSettings::Load(folder / "settings"));
  ReplaceFile(folder / "ready", MetaServer::Profile()->Id());
  const auto mode = ParseEnum<BattleMode>(ReadFile(folder / "mode")).value();
  if (const auto room = ReadFile(folder / "room"); !room.empty())
    JoinRoom(room);
  else
    LiveUntil([&] { return exists(folder / "search"); }, "the others");
  const auto report = Fight(mode, [&] {
    ReplaceFile(folder / "fight", "");
    // The battle can end by a result, by being closed, or by the host's order. Lose follows just
    // in the last case, as the others leave no battle to lose.
    LiveUntil([&] { return KeepResult::Result || !IsBattleOpen() || exists(folder / "surrender"); }, "the end");
    if (!KeepResult::Result && IsBattleOpen()) Lose();
  });
  ReplaceFile(folder / "report", ToJson(report));
}

TEST_F(OnlineTest, TwoClientsFightOneBattleAcrossALostConnection) {
  StartClient();
  const auto& guest = InviteGuest(BattleMode::PvpMode1X1);

  const auto own = Fight(BattleMode::PvpMode1X1, [this] {
    LiveUntil([] { return Frame().Number() > 60; }, "the players' arrival");
    SendSignal();
    LiveUntil([] { return Frame().Number() > 130; }, "the first seconds");

    // For long enough that a bot takes over.
    Cable::IsPulled = true;
    LiveUntil([end = Clock::now() + 12s] { return Clock::now() > end; }, "time to pass");
    LiveUntil([this] { return !SessionRunner::Default() && Find("ReconnectUIWindowCritical"); },
              "the loss of the connection");
    Cable::IsPulled = false;
    LiveUntil([] { return SessionRunner::Default() && Frame().Number() > 490; }, "the return");
    LiveUntil([this] { return !Find("ReconnectUIWindowCritical"); }, "the window to go");
    Lose();
  });

  const auto other = ReportOf(guest);
  // Checksums come at ticks 60, 120 and so on up to 480, the eighth, which the wait for tick 490
  // has passed.
  EXPECT_GE(own.checksums.size(), 8u);
  ExpectSameBattle(own, other);
  EXPECT_TRUE(own.isDefeat);
  EXPECT_FALSE(other.isDefeat);
  EXPECT_LT(own.ratingChange, 0);
  EXPECT_GT(other.ratingChange, 0);
  EXPECT_EQ(own.signals, 1);
  // In a 1X1 the guest is on the other team, and signals go to the sender's team.
  EXPECT_EQ(other.signals, 0);
}

TEST_F(OnlineTest, ARelayThatStartsAnewCostsNobodyRating) {
  StartClient();
  const auto& guest = InviteGuest(BattleMode::RankedMatches);
  const auto ratings = [this, ids = {std::string(MetaServer::Profile()->Id()), guest.Id()}] {
    std::vector<int> all;
    for (const auto& id : ids)
      StandIn().EditProfile(id, [&](Profile& profile) { all.push_back(profile.CurrentRating()); });
    return all;
  };
  const auto before = ratings();
  Fight(BattleMode::RankedMatches, [&] {
    LiveUntil([&] { return guest.IsFighting() && Frame().Number() > 130; }, "the first seconds");
    RestartBackend();
  });
  // The report itself isn't needed. Waiting for it makes sure that the guest is back in the lobby
  // before the ratings are compared.
  ReportOf(guest);
  EXPECT_EQ(ratings(), before);
  Restart();
  EXPECT_EQ(ratings(), before);
}

TEST_F(OnlineTest, TwoAlliesMeetBotsAndOneOfThemIsCutOffForGood) {
  StartClient();
  const auto& guest = InviteGuest(BattleMode::PvpMode2X2);
  Search(BattleMode::PvpMode2X2, true);
  ASSERT_TRUE(Game().IsOnline()) << Log();
  // The battle doesn't wait for an ally whose machine is slow, and he would miss the signal.
  LiveUntil([&] { return guest.IsFighting() && Frame().Number() > 120; }, "the first seconds and the ally");
  SendSignal();
  LiveUntil([] { return Frame().Number() > 180; }, "the third checksum");
  // Taken now because the session is gone after the cut. The ally's entry at index 2 belongs to
  // the same tick: 60, 120, 180.
  const auto checksum = Game().ChecksumAt(180);

  AllowError("ReturnToMetaAfterReconnectFailed");
  Cable::IsPulled = true;
  Cable::HasNetwork = false;
  Click("RetryButton");
  ExpectGone("RetryButton");
  Click("ExitButton");
  ExpectLobby();
  ClickText(SomethingWentWrongPayload(SomethingWentWrongSeverity::GameplayDisconnect).ButtonText);

  guest.Surrender();
  const auto ally = ReportOf(guest);
  EXPECT_EQ(ally.checksums.at(2), checksum);
  EXPECT_EQ(ally.signals, 1);
}

TEST_F(OnlineTest, FourClientsFightOneBattleAndOneOfThemIsKilled) {
  StartClient();
  std::map<std::string, const Guest*> guests;  // by their players' ids
  while (guests.size() < 3) {
    const auto& guest = InviteGuest(BattleMode::PvpMode2X2);
    guests[guest.Id()] = &guest;
  }
  std::string killed;
  std::set<std::string> losers;
  const auto own = Fight(BattleMode::PvpMode2X2, [&] {
    LiveUntil([] { return Frame().Number() > 130; }, "the first seconds");
    const auto connector = BattleServices::Get<online::SessionRealtimeConnector>();
    // A copy, so it keeps the players as they were at the beginning, while the wait below asks the
    // connector for the current room.
    const auto room = *connector->Room();
    ASSERT_EQ(room.players.size(), 4u);

    // The room's master, unless that is this client.
    const auto master = guests.find(room.players.at(room.master).userId);
    // If this client is the master, find gives end and the guest with the smallest id is killed
    // instead.
    killed = (master == guests.end() ? guests.begin() : master)->first;
    guests.at(killed)->Kill();
    const auto isGone = [&](const auto& entry) { return entry.second.userId == killed && entry.second.isInactive; };
    LiveUntil([&] { return std::ranges::any_of(connector->Room()->players, isGone); }, "the relay's notice");
    // Tick 310 lies past the fifth checksum, at 300, so the comparison covers ticks after the kill
    // as well.
    LiveUntil([] { return Frame().Number() > 310; }, "the others to fight on");

    // The killed player's team is to win with one member gone, so the losers are the two on the
    // other team, and both of them give up.
    for (const auto& [actor, player] : room.players)
      if (online::PlayerExtensions::GetPlayerTeam(room, player.userId) !=
          online::PlayerExtensions::GetPlayerTeam(room, killed))
        losers.insert(player.userId);
    for (const auto& [id, guest] : guests)
      if (losers.contains(id)) guest->Surrender();
    if (losers.contains(MetaServer::Profile()->Id())) Lose();
  });

  EXPECT_EQ(losers.size(), 2u);
  EXPECT_EQ(own.isDefeat, losers.contains(MetaServer::Profile()->Id()));
  for (const auto& [id, guest] : guests) {
    if (id == killed) continue;
    const auto other = ReportOf(*guest);
    EXPECT_EQ(other.isDefeat, losers.contains(id));
    const auto common = std::min(own.checksums.size(), other.checksums.size());  // Who surrenders doesn't see the rest.
    EXPECT_GE(common, 4u);
    EXPECT_TRUE(std::equal(own.checksums.begin(), own.checksums.begin() + static_cast<std::ptrdiff_t>(common),
                           other.checksums.begin()));
  }
}

TEST_F(OnlineTest, AFriendJoinsACustomRoomByItsId) {
  StartClient();
  const auto room = [this] {
    const auto texts = Texts("RoomIdText");
    return texts.empty() ? "" : texts[0];
  };
  OpenCustomMatches("OneVsOneButton");
  LiveUntil([&] { return !room().empty(); }, "the room");
  const auto& guest = InviteGuest(BattleMode::CustomMatch1X1, room());
  LiveUntil([this] { return Find("NextStepButton") != nullptr; }, "a full room");
  Click("NextStepButton");
  const auto own = Fight(BattleMode::CustomMatch1X1, [&] {
    Cable::IsPulled = true;
    LiveUntil([] { return !SessionRunner::Default(); }, "the loss of the connection");
    Cable::IsPulled = false;
    LiveUntil([] { return SessionRunner::Default() && Frame().Number() > 190; }, "the return");
    guest.Surrender();
  });
  const auto other = ReportOf(guest);
  ExpectSameBattle(own, other);
  EXPECT_FALSE(own.isDefeat);
  EXPECT_TRUE(other.isDefeat);
  EXPECT_EQ(own.ratingChange, 0);

  // A second room, under an unknown id.
  JoinRoom("12345");
  // Joining an id that nobody opened makes a new room with this client as its host, which
  // ChangeMapButton shows.
  LiveUntil([&] { return room() == "12345" && Find("ChangeMapButton"); }, "the second room");
  Close();
  ClickText("Leave");
  ExpectGone("RoomIdText");
}

}  // namespace
}  // namespace game::launch
