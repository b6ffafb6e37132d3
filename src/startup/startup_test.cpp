/*
 * Runs the start-up sequence, the intro, the loading screen art and the reading of metrics
 * credentials on real scenes and files, with fakes for the backend and some services. The fixture
 * sets up the global state these share and clears it afterwards. Time moves only when a test asks
 * for it: Frames drives the loop until a condition holds, and Finish does so for one task and
 * returns its result. The noted fakes write into s_calls, which the sequence test compares with
 * the expected order, and the call named by s_failing fails.
 */
#include <gmock/gmock.h>

#include <thread>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "net/testing/fake_rpc_client.h"
#include "platform/device/application.h"
#include "platform/scene/scenes.h"
#include "platform/storage/files.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/label.h"
#include "protomodel/runtime/json.h"
#include "services/app/end_to_end_tests.h"
#include "services/scenes/remote_assets_initialization.h"
#include "services/scenes/remote_assets_shadow_loader.h"
#include "simulation/scenario/need.h"
#include "startup/init.h"
#include "startup/loading_screen_art.h"
#include "telemetry/metrics/metrics_queue.h"
#include "ui/popups/critical_popups.h"
#include "ui/routes/lobby_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

class SilentLog final : public Implements<ILogManager, ILogger> {
 public:
  std::shared_ptr<ILogger> GetLogger(const std::string&) override { return SharedOf<ILogger>(this); }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }
  bool IsEnabled(LogLevel) const override { return false; }
  void Log(LogLevel, const std::string&, const std::exception_ptr&) override {}
};

class StartupTest : public ::testing::Test {
 protected:
  StartupTest() {
    LogManager::SetImplementation(New<SilentLog>());
    RegisterClientClasses();
    Assets::UseFolder(Application::ContentFolder());
    PlayerPrefs::SetInt("PrefsToSAccepted", 1);
  }
  // The sequence test has already taken these steps after its last case, so each of them has to
  // bear being repeated.
  ~StartupTest() override {
    GlobalServices::Reset();
    Scenes::Clear();
    FrameLoop::Shutdown();
  }

  // Frames until then, and how many it took.
  static int Frames(const std::function<bool()>& isOver, std::chrono::milliseconds length = 16ms) {
    const auto latest = std::chrono::steady_clock::now() + 2min;  // in real time: files are read beside the frames
    int count = 0;
    // The condition is asked before each frame, so one that holds already gives 0, and one that
    // holds after three frames has been asked four times. The click in the intro test counts on
    // this.
    for (; !isOver(); ++count) {
      if (std::chrono::steady_clock::now() > latest) throw TimeoutException("It takes too long.");
      FrameLoop::RunFrame(length);
      std::this_thread::yield();
    }
    return count;
  }
  // Result is read only once the task is done and rethrows its failure, which the EXPECT_THROW
  // further down relies on.
  template <class T>
  static auto Finish(const Task<T>& task) {
    Frames([&] { return task.IsDone(); });
    return task.Result();
  }
};

Task<Ref<GameObject>> LoadFirstScene() {
  const auto loading = Assets::LoadScene("Scenes/Init", "Init");
  co_return co_await loading;
}

// Global because the container creates the noted services, which know nothing of the test. Each
// case sets both anew before its scene loads.
std::vector<std::string> s_calls;
std::string s_failing;

// Notes the call before the first suspension, so a step that fails is in the list too. The failure
// comes a frame later, out of the task and not out of the call. The name is taken by value because
// the coroutine outlives the caller's temporary.
Task<> Note(std::string call) {
  s_calls.push_back(call);
  co_await NextFrame();
  if (call == s_failing) throw Exception("no answer");
}

template <class Service>
class Noted final : public Implements<Service> {
 public:
  Task<> Initialize() override { return Note(Type::Of<Service>().Name()); }
};

class NotedPreload final : public Implements<IRemoteAssetsNotBlockingShadowLoader> {
 public:
  Task<> ShadowPreloadAssets() override { return Note("preload"); }
};

// Its own start and the events sent through it go into the same list as the other steps, so the
// cases can check that clientAppLoadingTime follows the lobby.
class NotedMetrics final : public Implements<IAnalyticTechStream> {
 public:
  Task<> Initialize() override { return Note("metrics"); }

 private:
  void SendEvent(MetricEvent metric) override {
    // Time flies in tests, and requests beside the start end at any time.
    const bool isByChance = metric.name == "clientAppLoadingTimeOvertime" || metric.name == "sendLogs" ||
                            metric.name == "clientServerRequests";
    if (!isByChance) s_calls.push_back(metric.name);
  }
};

class NotedLobby final : public Implements<IRootLobbyState> {
 public:
  // The condition never holds, so only the token ends this state, and the start counts as a
  // running game until then.
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    s_calls.push_back("lobby");
    co_await WaitUntil([] { return false; }, token);
    co_return StateMachineInstruction::Exit;
  }
};

TEST_F(StartupTest, GoesToTheFirstStateOrSaysWhereItFails) {
  const struct {
    std::string failing;
    std::string error;
    std::vector<std::string> calls;
  } cases[] = {
      {"",
       "",
       {"metrics", "IEndToEndTestsInitialization", "IRemoteAssetsInitialization", "lobby", "clientAppLoadingTime"}},
      {"IEndToEndTestsInitialization",  // isn't awaited
       "",
       {"metrics", "IEndToEndTestsInitialization", "IRemoteAssetsInitialization", "lobby", "clientAppLoadingTime"}},
      {"metrics", "Start-up has failed at the step \"technical metrics\": no answer", {"metrics"}},
      {"IRemoteAssetsInitialization",  // nor is this
       "",
       {"metrics", "IEndToEndTestsInitialization", "IRemoteAssetsInitialization", "lobby", "clientAppLoadingTime"}},
  };
  for (const auto& [failing, error, calls] : cases) {
    s_failing = failing;
    s_calls.clear();
    const auto scene = Finish(LoadFirstScene());
    ContainerBuilder builder;
    scene->GetComponentInChildren<ServiceStarter>()->Configure(builder, std::make_shared<ServerSettings>());
    const auto backend = New<FakeRpcClient>();
    // With FirstBattle completed in the profile that the login brings, the cases expect the lobby
    // as the first state.
    auto& profile = backend->login.response->profile.Set();
    profile.info.Set();
    profile.clientInfo.Set().completedTutorials = {static_cast<int>(simulation::TutorialId::FirstBattle)};
    backend->login.response->configPartial.Set();
    builder.RegisterInstance<IRpcClient>(backend);
    builder.Register<NotedMetrics>(Lifetime::Singleton).AsImplementedInterfaces();
    builder.Register<Noted<IEndToEndTestsInitialization>>(Lifetime::Singleton).AsImplementedInterfaces();
    builder.Register<Noted<IRemoteAssetsInitialization>>(Lifetime::Singleton).AsImplementedInterfaces();
    builder.Register<NotedPreload>(Lifetime::Singleton).AsImplementedInterfaces();
    RegisterController<NotedLobby>(builder);
    const auto services = builder.Build();

    CancellationTokenSource end;
    const FirstScene parts{scene->GetComponentInChildren<AudioInitializer>(),
                           scene->GetComponentInChildren<IntroView>(),
                           scene->GetComponentInChildren<UIServiceCritical>()};
    const auto run =
        RunStartup(services, parts, New<LoadingFunnelCollectingData>(LoadingFunnelStage::BuildContainer), end.Token());
    const auto stage = services->Resolve<ILoadingStage>();
    // A start that fails ends the task; one that succeeds only sets the stage, as its task lasts
    // as long as the game. Waiting for just one of the two would run into the time limit in the
    // other cases.
    Frames([&] { return run.IsDone() || stage->IsStartupOver; });
    end.Cancel();
    Frames([&] { return run.IsDone(); });
    // Cancellation is the expected end of a start that succeeded. A failed one was over before the
    // cancellation and keeps its own error.
    EXPECT_EQ(IsCausedByCancellation(run.Error()), error.empty());
    EXPECT_THAT(MessageOf(run.Error()), HasSubstr(error));
    // The game doesn't wait for the preload, which may come later.
    EXPECT_EQ(std::erase(s_calls, "preload"), error.empty() && failing != "IRemoteAssetsInitialization");
    // The preload was counted and taken out just before, so the rest has to match in order and
    // number.
    EXPECT_EQ(s_calls, calls);
    if (!error.empty()) {  // however early it was
      CancellationTokenSource leaving;
      const auto explanation = ExplainFailure(run.Error(), leaving.Token());
      const auto popup = [] { return Scenes::FindComponent<FailedStartPopup>(); };
      Frames([&] { return popup() && popup()->Shown().value_or(false); });
      EXPECT_EQ(popup()->GetComponentsInChildren<Button>().size(), 2);
      leaving.Cancel();
      Frames([&] { return explanation.IsDone(); });
    }

    // Frames end before the services go, so that no waiting coroutine is continued with disposed
    // services.
    FrameLoop::Shutdown();
    services->Dispose();
    GlobalServices::Reset();
    Scenes::Clear();
  }
}

TEST_F(StartupTest, TheIntroEndsInAnyCase) {
  const struct {
    std::string name;
    bool hasFilm;
    bool isEnabled;  // otherwise it never gets ready
    int skipAfter;   // tenths of a second
    // Counted in frames of 100ms, so 102 is a little over ten seconds and 50 is five.
    int end;
    int sounds;
  } cases[] = {{"whole", true, true, 0, 102, 1},
               {"later start", true, true, 0, 102, 1},
               {"skipped", true, true, 20, 20, 1},
               {"missing", false, true, 0, 2, 0},
               {"never ready", true, false, 0, 50, 0}};
  int sounds = 0;
  const auto starts = Sound::Starts().Subscribe([&](const auto&...) { ++sounds; });
  // The second case repeats the first with a newly loaded scene, so an intro that has been played
  // before must run in full again.
  for (const auto& [name, hasFilm, isEnabled, skipAfter, end, expectedSounds] : cases) {
    const auto scene = Finish(LoadFirstScene());
    const auto view = scene->GetComponentInChildren<IntroView>();
    const auto player = view->GetComponentInChildren<VideoPlayer>();
    if (!hasFilm) player->SetClip(nullptr);
    player->SetEnabled(isEnabled);
    view->PrepareAndPlay();
    const auto wait = view->WaitUntilEnd();
    int frame = 0;
    const auto taken = Frames(
        [&] {
          while (IsWorkingInBackground()) std::this_thread::yield();  // a picture for each frame
          // Frames asks before each frame, so with skipAfter 20 the click comes at the 21st
          // question, after 20 frames or two seconds. With 0 the button is left alone.
          if (skipAfter && frame++ == skipAfter) view->GetComponentInChildren<Button>()->Clicked.Raise();
          return wait.IsDone();
        },
        100ms);
    EXPECT_NEAR(taken, end, 3) << name;
    // The exchange also sets the count back to zero for the next case.
    EXPECT_EQ(std::exchange(sounds, 0), expectedSounds) << name;
    Finish(view->HideView());
    EXPECT_FALSE(view->GetGameObject()->IsActive());
    Scenes::Clear();
  }
}

class Flags final : public Implements<IFeatureFlags> {
 public:
  explicit Flags(bool areOn) : _areOn(areOn) {}
  bool IsActive(const std::string&) override { return _areOn; }
  std::vector<std::string> GetActiveFlagIds() override { return {}; }

 private:
  bool _areOn;
};

// Two steps are checked in each case: GetSpriteAsync shows what an earlier start has stored, and
// PreloadAsync then stores the configured address for the next one. A newly configured picture is
// therefore not shown at once.
TEST_F(StartupTest, TheLoadingScreenShowsWhatAnEarlierStartHasFound) {
  const TemporaryFolder folder;
  const std::string local = "Init/MainLoadingScreenSpriteLocal.png";
  const std::string key = "MainLoadingScreen_SpriteAdress";
  create_directory(folder.Path() / "Init");
  // Both files hold the same picture, and the sprite's name, taken from the file, tells which one
  // was loaded. Gone.png is deliberately never created, while Damaged.png exists but can't be read
  // as a picture.
  for (const auto* const name : {local.c_str(), "New.png"})
    copy_file(Application::ContentFolder() / local, folder.Path() / name);
  ReplaceFile(folder.Path() / "Damaged.png", "no picture");
  Assets::UseFolder(folder.Path());
  // The preferences move into the temporary folder before the loop, whose DeleteAll then touches
  // only this file.
  PlayerPrefs::Open(folder.Path() / "preferences.json");

  const struct {
    bool isOn;
    std::string stored, configured, shown, storedAfter;
  } cases[] = {
      {false, "", "New.png", "MainLoadingScreenSpriteLocal", ""},
      {true, "", "New.png", "MainLoadingScreenSpriteLocal", "New.png"},
      {true, "New.png", "", "New", "New.png"},
      {true, "Gone.png", "Gone.png", "MainLoadingScreenSpriteLocal", "Gone.png"},
      {true, "Damaged.png", "New.png", "MainLoadingScreenSpriteLocal", "New.png"},
  };
  for (const auto& [isOn, stored, configured, shown, storedAfter] : cases) {
    PlayerPrefs::DeleteAll();
    if (!stored.empty()) PlayerPrefs::SetString(key, stored);
    // Doubled braces are literal ones for Format, so "New.png" gives {"common":
    // {"loadingScreenSpriteAddress": "New.png"}}.
    const auto config = std::make_shared<protomodel::config::Config>(protomodel::FromJson<protomodel::config::Config>(
        Format(R"({{"common": {{"loadingScreenSpriteAddress": "{0}"}}}})", configured)));
    const auto art = New<MainLoadingScreenSpriteProvider>(
        New<AddressedAssetProvider>(nullptr), [&] { return config; }, New<Flags>(isOn));
    EXPECT_EQ(Finish(art->GetSpriteAsync({}))->Name(), shown) << stored;
    Finish(art->PreloadAsync({}));
    // With the flag off nothing is stored, and an empty configured address leaves the stored
    // "New.png" as it is.
    EXPECT_EQ(PlayerPrefs::GetString(key), storedAfter) << stored;
  }
}

TEST_F(StartupTest, CredentialsForMetricsNeedTheirKey) {
  const TemporaryFolder folder;
  create_directories(folder.Path() / "Assets/Configs");
  // The length is given because the key holds the bytes 0 to 31, of which the first is a zero. The
  // file's contents belong to this key: change one without the other and the expected letters no
  // longer come out.
  std::string key(32, '\0');
  for (std::size_t i = 0; i < key.size(); ++i) key[i] = static_cast<char>(i);
  ReplaceFile(folder.Path() / "Assets/Configs/pubsub.bytes",
              key.substr(0, 16) + "\xe9\x8b\x50\xda\xff\xee\x0c\x8e\x52\x7b\xba\x78\x59\xe8\x37\x13");
  Assets::UseFolder(folder.Path());
  ContainerBuilder builder;
  builder.RegisterInstance<IAssetProvider>(New<AddressedAssetProvider>(nullptr));
  // LoadMetricsCredentials is given nothing but the key, so the asset provider has to be in the
  // global services before the call.
  GlobalServices::Initialize(builder.Build());
  EXPECT_THAT(Finish(LoadMetricsCredentials(key)), ElementsAre('a', 'b', 'c'));
  EXPECT_THROW(Finish(LoadMetricsCredentials(std::string(32, 'x'))), FormatException);
}

}  // namespace
}  // namespace game
