// What the whole game takes of the machine. Unless it says otherwise times are those that the main thread works, so
// that a busy machine changes little; the graphics driver takes the pictures and does nothing with them.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <optional>
#include <thread>
#include <vector>

#include "battle/views/view_helpers.h"
#include "client/testing/battle_journey.h"
#include "client/testing/program.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/input/mouse.h"
#include "platform/lockstep/transform.h"
#include "platform/picture/window.h"
#include "platform/speakers/speakers.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/picture.h"
#include "simulation/squads/map_points.h"
#include "simulation/squads/recruitment.h"
#include "simulation/testing/heal_all.h"
#include "ui/windows/ui_service.h"

#include <SDL_syswm.h>  // last: it brings macros like None

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr std::chrono::nanoseconds kFrame = std::chrono::nanoseconds(1s) / 60;
constexpr int kUnits = 300;
constexpr int kPlayers = 4;
constexpr const char* kSquads[] = {"usa_infantry", "germany_infantry", "usa_infantry", "germany_infantry",
                                   "germany_tank"};

double Milliseconds(clockid_t clock) {
  timespec time{};
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

double MegabytesInUse() {
  const auto heap = mallinfo2();
  return static_cast<double>(heap.uordblks + heap.hblkhd) / 1e6;
}

class Player final : public BattleJourney {
 public:
  explicit Player(bool hasWindow = true) {
    setenv("GALLIUM_NOOP", "1", 0);
    Start({.player = "veteran", .checksScreens = false, .endsInMenu = false});
    if (!hasWindow) return;
    _window = Window::Open("Benchmark", 1920, 1080);
    Speakers::KeepOpen().Forget();
    while (TopWindow() != kMenu) Frame();
  }
  ~Player() override { TearDown(); }

  double untilDrawing = 0;  // the part of the last frame
  int drawnFrames = 0;

  // As the program runs it. Returns how long the main thread has worked.
  double Frame() {
    const auto before = Milliseconds(CLOCK_THREAD_CPUTIME_ID);
    if (_window) _window->HandleEvents();
    FrameLoop::RunFrame(kFrame);
    untilDrawing = Milliseconds(CLOCK_THREAD_CPUTIME_ID) - before;
    if (_window)
      drawnFrames += _window->Draw();
    else
      std::this_thread::sleep_for(1ms);
    return Milliseconds(CLOCK_THREAD_CPUTIME_ID) - before;
  }

  // As window managers do it.
  static void Minimise() {
    SDL_SysWMinfo system;
    SDL_VERSION(&system.version);
    SDL_GetWindowWMInfo(SDL_GetWindowFromID(1), &system);
    XUnmapWindow(system.info.x11.display, system.info.x11.window);
  }

  // Four armies that fight on and on. Bots can't count more than so many squads, so the player gets the rest.
  void FillBattle() {
    constexpr int kSquadsOfBots = 14;
    StartBattle(battle::BattleMode::PvpMode2X2, "ThreeBridges");
    Until([] { return views::IsInBattleState(BattleJourney::Frame()); }, "the fight");
    for (int i = 0; HealAll() < kUnits; ++i) {
      const lockstep::PlayerRef player(i < kSquadsOfBots * kPlayers ? i % kPlayers : 0);
      const auto spawn = simulation::TryGetSpawnPoint(Stage(), player, simulation::SpawnPointType::DefaultSoldier);
      const auto place = Stage().Get<lockstep::Transform3D>(spawn)->position;
      simulation::InstantiateUnitSquad(
          Stage(), {lockstep::AssetIdOf(Format("Battle/Units/{0}/Squad", kSquads[i / kPlayers % std::size(kSquads)]))},
          {.player = player, .position = place, .destination = place});
    }
  }

  // The player selects all that he has and takes hold of the ground.
  void BeginDragging() {
    Click("Select/Available", 2);
    Mouse::Move({960, 240});
    Mouse::Press(PointerButton::Middle);
  }
  // The camera follows the pointer around.
  static void Drag(int frame) {
    const auto angle = static_cast<float>(frame) / 40;
    Mouse::Move({960 + 300 * std::sin(angle), 340 - 100 * std::cos(angle)});
  }

  static int HealAll() { return simulation::HealAll(Stage()); }

 private:
  void TestBody() override {}

  std::unique_ptr<Window> _window;
};

// The real time from the program's start until the main menu is there, with the data of an earlier run. In a window the
// ten seconds of the intro count, too.
void SecondStart(benchmark::State& state, const std::string& options) {
  const SharedBackend backend("returning");  // an account of some age, whose player isn't asked whether he is new
  const TemporaryFolder data;
  const auto start = [&](const std::string& with) {
    std::filesystem::remove(data.Path() / "logs.log");  // which tells of the run before
    const auto before = Milliseconds(CLOCK_MONOTONIC);
    Program program("--unset=GALLIUM_NOOP", with + backend.Option(), data.Path());
    if (!program.Logs(Format("{0}, START", kMenu))) throw InvalidOperationException(program.Log());
    return (Milliseconds(CLOCK_MONOTONIC) - before) / 1e3;
  };
  start("--headless ");  // answers by itself what a new player is asked
  for (auto _ : state) state.SetIterationTime(start(options));
}
BENCHMARK_CAPTURE(SecondStart, Headless, "--headless ")->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SecondStart, InWindow, "")->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);

// From the click until the new screen is seen, and the longest frame until it has come to rest.
void OpenScreen(benchmark::State& state, const std::string& button) {
  Player player;
  for (int i = 0; i < 60; ++i) player.Frame();  // The menu comes to rest before anybody has found the button.
  for (auto _ : state) {
    player.Hover(button);
    Mouse::Press();
    Mouse::Release();
    double work = 0, longest = 0;
    std::optional<double> untilSeen;
    while (!untilSeen || UIService::IsBusy()) {
      const auto frame = player.Frame();
      work += frame;
      longest = std::max(longest, frame);
      if (!untilSeen && player.TopWindow() != kMenu) untilSeen = work;
    }
    state.SetIterationTime(*untilSeen / 1e3);
    state.counters["longest_frame"] = longest;
  }
}
const bool s_areScreensThere = [] {
  for (const std::string button :
       {"BattleButton",       "TroopsButton",      "ShopButton",         "DrawButton",           "EventsButton",
        "GachaButton",        "BattlePassButton",  "RatingRoadButton",   "NewbieMarathonButton", "LeaderboardStatus",
        "DailyRewardsBanner", "RearSupportBanner", "SubscriptionButton", "CustomPopupBanner",    "OffersBanner/Offer1",
        "AvatarButton",       "FriendsButton",     "LeaderboardButton",  "HeaderTickets",        "HeaderCoins",
        "HeaderTokens",       "SettingsButton"})
    benchmark::RegisterBenchmark(("OpenScreen/" + button).c_str(), OpenScreen, button)
        ->Iterations(1)
        ->UseManualTime()
        ->Unit(benchmark::kMillisecond);
  return true;
}();

// The idle driver takes new memory for whatever it is given, which is a good part of the drawing.
void FullBattleFrame(benchmark::State& state) {
  Player player;
  player.FillBattle();
  for (int i = 0; i < 200; ++i, Player::HealAll()) player.Frame();
  player.BeginDragging();
  std::vector<double> frames, undrawn;
  double units = 0;
  for (auto _ : state) {
    Player::Drag(static_cast<int>(frames.size()));
    frames.push_back(player.Frame());
    undrawn.push_back(player.untilDrawing);
    state.SetIterationTime(frames.back() / 1e3);
    units += Player::HealAll();
  }
  for (const auto& [name, all] : {std::pair("", &frames), {"_without_drawing", &undrawn}}) {
    std::ranges::sort(*all);
    state.counters[std::string("half") + name] = (*all)[all->size() / 2];
    state.counters[std::string("99_of_100") + name] = (*all)[all->size() * 99 / 100];
  }
  state.counters["units"] = {units, benchmark::Counter::kAvgIterations};
  state.counters["quads"] = static_cast<double>(UIPicture::Vertices().size()) / 4;
}
BENCHMARK(FullBattleFrame)->Iterations(1000)->UseManualTime()->Unit(benchmark::kMillisecond);

// Without a window, and so without the driver; the stand-in for the backend is in it.
void MemoryOfBattles(benchmark::State& state) {
  Player player(false);
  int battles = 0;
  for (auto _ : state) {
    player.FillBattle();
    for (int i = 0; i < 300; ++i, Player::HealAll()) player.Frame();
    state.counters["MB_in_battle"] = MegabytesInUse();
    player.LeaveBattle();
    for (int i = 0; i < 60; ++i) player.Frame();
    if (++battles == 2) state.counters["MB_after_2"] = MegabytesInUse();
    state.counters["MB_after_all"] = MegabytesInUse();
  }
}
BENCHMARK(MemoryOfBattles)->Iterations(20)->Unit(benchmark::kSecond);

// The part of a core that the whole process takes, and how many frames it draws, where nothing moves.
void StillScreen(benchmark::State& state, bool isMinimised) {
  Player player;
  if (isMinimised)
    Player::Minimise();
  else
    player.Click("SettingsButton");
  for (int i = 0; i < 600; ++i) player.Frame();  // until it has come to rest
  const auto begin = Milliseconds(CLOCK_MONOTONIC);
  const auto work = Milliseconds(CLOCK_PROCESS_CPUTIME_ID);
  const int drawn = player.drawnFrames;
  for (auto _ : state) player.Frame();
  state.counters["percent_of_a_core"] =
      100 * (Milliseconds(CLOCK_PROCESS_CPUTIME_ID) - work) / (Milliseconds(CLOCK_MONOTONIC) - begin);
  state.counters["drawn"] = player.drawnFrames - drawn;
}
BENCHMARK_CAPTURE(StillScreen, Settings, false)->Iterations(300)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(StillScreen, Minimised, true)->Iterations(300)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game
