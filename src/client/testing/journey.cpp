#include "client/testing/journey.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iostream>
#include <map>
#include <nlohmann/json.hpp>
#include <optional>
#include <random>
#include <set>
#include <thread>

#include "backend/backend.h"
#include "client/testing/number_from.h"
#include "client/testing/seen_objects.h"
#include "features/lobby/feature_control/feature_control_system.h"
#include "features/login/first_answers.h"
#include "framework/locators/global_services.h"
#include "framework/testing/test_log.h"
#include "framework/time/time_service.h"
#include "net/testing/kept_port.h"
#include "net/transport/rpc_transport.h"
#include "platform/core/json.h"
#include "platform/core/json_document.h"
#include "platform/core/posts.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/device/stand_in_phone.h"
#include "platform/graphics/texture.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/localisation/localisation.h"
#include "platform/picture/window.h"
#include "platform/scene/scenes.h"
#include "platform/screen_check/screen_check.h"
#include "platform/storage/files.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/background.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/input_field.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/picture.h"
#include "platform/ui/pointer.h"
#include "platform/ui/screen.h"
#include "startup/init.h"
#include "ui/popups/loading_screen.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto kFrame = 40ms;
constexpr auto kLongestGoodbye = 20s;
constexpr int kChecksOfAScreen = 20;

// A journey may end while a land is still being painted, and what the painter uses is destroyed when main returns.
class LastWork final : public ::testing::EmptyTestEventListener {
  void OnTestProgramEnd(const ::testing::UnitTest&) override { FinishBackgroundWork(); }
};

[[maybe_unused]] const bool s_finishesWork = [] {
  ::testing::UnitTest::GetInstance()->listeners().Append(new LastWork);
  return true;
}();

bool IsAwaitingBackend() {
  std::shared_ptr<IRpcClient> client;
  if (!GlobalServices::TryGet(client)) return false;
  const auto* const transport = dynamic_cast<const RpcTransport*>(client.get());
  return transport && transport->IsAwaitingBackend();
}

// The client's clock is far faster than the threads that answer its calls and read its files. While they work it all
// but stops, because each frame waits as long as those before it, or until one of them has something for it. So a busy
// machine, too, answers within a journey's pauses.
void LetAnswersCome() {
  constexpr auto kLongestAnswer = 1s;  // what takes longer is kept back on purpose
  static std::optional<Clock::time_point> s_waitingSince;
  if (!IsAwaitingBackend() && !IsWorkingInBackground()) return s_waitingSince.reset();
  const auto now = Clock::now();
  if (!s_waitingSince) s_waitingSince = now;
  const auto waited = now - *s_waitingSince;
  if (waited >= kLongestAnswer) return;
  std::this_thread::sleep_for(waited / 8);  // Many posts that aren't the answer would let the clock run on.
  detail::WaitForPost(waited);
}

std::minstd_rand s_chance;

// Uneven frames last from 1/240 to 1/4 s, and on average as long as even ones. None is longer than the rest of a wait,
// so that a double click stays one.
std::chrono::nanoseconds ChooseFrame(std::minstd_rand& chance, std::chrono::nanoseconds rest = 1s) {
  static const bool areUneven = std::getenv("GAME_UNEVEN_FRAMES");
  if (!areUneven) return kFrame;
  const double part = std::uniform_real_distribution<>()(chance);
  return std::min(std::chrono::duration_cast<std::chrono::nanoseconds>(std::pow(60, part * part) / 240 * 1s), rest);
}

// Frames follow each other at once while the wait is young. The longer it lasts, the more time they leave to the
// threads that read files, so that the client's timeouts don't run out on a busy machine. There frames take long
// themselves, and the pauses grow with them. None outlasts what it waits for.
class Pace {
 public:
  void RunFrame() {
    const auto start = Clock::now();
    FrameLoop::RunFrame(ChooseFrame(_chance));
    const auto grown = std::min<Clock::duration>((Clock::now() - start) * std::min(_frames, 50) / 25, kFrame);
    detail::WaitForPost(std::max<Clock::duration>(grown, std::min<Clock::duration>(_frames * 20us, 10ms)));
    ++_frames;
    LetAnswersCome();
  }

 private:
  int _frames = 0;
  std::minstd_rand _chance{s_chance()};  // How many frames a step takes changes nothing for the next.
};

bool RunUntil(const std::function<bool()>& isSo, Clock::duration limit, Pace& pace) {
  for (const auto end = Clock::now() + limit; !isSo(); pace.RunFrame())
    if (Clock::now() > end) return false;
  return true;
}

bool IsPastLoading() {
  std::shared_ptr<ILoadingStage> stage;
  if (!GlobalServices::TryGet(stage) || !stage->IsStartupOver) return false;
  return !UIServiceCritical::Get<LoadingScreenMainUIWindowCritical>()->Shown().value_or(true) && !UIService::IsBusy();
}

// A copy of the stand-in's content with one more file, which is read last. What is null there is in no other either.
std::filesystem::path ContentWith(const std::string& config, const std::filesystem::path& folder) {
  if (config.empty()) return GameContentFolder();
  std::filesystem::copy(GameContentFolder(), folder,
                        std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
  const auto added = ParseJson(config);
  for (const auto& file : std::filesystem::directory_iterator(folder)) {
    if (file.path().extension() != ".json") continue;
    auto content = ParseJson(ReadFile(file.path()));
    for (const auto& [section, value] : added.items())
      if (value.is_null() && content.erase(section) > 0) ReplaceFile(file.path(), content.dump());
  }
  ReplaceFile(folder / "~journey.json", config);
  return folder;
}

std::shared_ptr<ServerSettings> SettingsFor(const Backend& backend, bool usesWebSocket) {
  return std::make_shared<ServerSettings>(FromJson<ServerSettings>(
      Format(R"({{"_version": 1, "_cdnBaseUrl": "http://127.0.0.1:{0}/configs", "_localGrpcUrl": "127.0.0.1:{1}",
                  "_localUrl": "ws://127.0.0.1:{0}", "_masterLocalUrl": "http://127.0.0.1:{0}/status",
                  "_pingDelaySeconds": 60, "_relayPort": {2},
                  "_connection": {{"useGrpc": {3}, "callTimeoutInSeconds": 40}}}})",
             backend.WebPort(), backend.GrpcPort(), backend.RelayPort(), usesWebSocket ? "false" : "true")));
}

// Answers as the client's own feature control does, but has no popup to show.
class WithoutPopups final : public Implements<IFeatureControlSystem> {
 public:
  explicit WithoutPopups(std::shared_ptr<lobby::FeatureControlSystem> features) : _features(std::move(features)) {}

  void Initialize() override { _features->Initialize(); }
  InstructionPtr TryGetStateToRun() override { return nullptr; }
  void UpdateLastPopupShowTime() override {}
  // The exchange of jokers would follow every reveal.
  bool IsFeatureOpen(const std::string& featureName) override {
    return featureName != FeatureNames::jokers && _features->IsFeatureOpen(featureName);
  }

 private:
  const std::shared_ptr<IFeatureControlSystem> _features;
};

const char* PictureFolder() { return std::getenv("GAME_PICTURE_FOLDER"); }

std::string LanguageOf(const std::string& wanted) {
  const auto* const usual = std::getenv("GAME_LANGUAGE");
  return !wanted.empty() ? wanted : usual ? usual : "English";
}

// The English texts by those that the client shows in their place. It is empty while the client speaks English.
std::multimap<std::string, std::string> EnglishTexts() {
  std::multimap<std::string, std::string> texts;
  if (Localisation::Language() == "English") return texts;
  const auto english = Application::ContentFolder() / "Localisation/English";
  for (const auto& file : std::filesystem::directory_iterator(english))
    for (const auto& [term, text] : FromJson<std::map<std::string, std::string>>(ReadFile(file.path())))
      texts.emplace(Translate(file.path().stem().string() + "/" + term, false), text);
  return texts;
}

Ref<GameObject> ClickableAt(Vector2 point) {
  const auto objects = UIPicture::ObjectsAt(point);
  for (auto at = objects.empty() ? nullptr : objects.front()->GetTransform(); at; at = at->Parent())
    if (at->GetComponent<IPointerClickHandler>()) return at->GetGameObject();
  return nullptr;
}

// What has come where he has just clicked a player looks at first. A click at once would be the second half of a double
// click, which presses nothing new.
class LastClick {
 public:
  void Press(PointerButton button = PointerButton::Primary) {
    _point = Mouse::Position();
    _control = ClickableAt(_point);
    _time = GameTime::SinceStart();
    Mouse::Press(button);
    Mouse::Release(button);
  }
  bool IsNews(Vector2 point) const {
    constexpr auto kLook = 350ms;
    constexpr float kNear = 100;
    if (!_time || GameTime::SinceStart() - *_time > kLook) return false;
    const auto now = ClickableAt(_point);
    return now != _control && (Length(point - _point) < kNear || now == ClickableAt(point));
  }

 private:
  std::optional<GameTime::Duration> _time;
  Vector2 _point;
  Ref<GameObject> _control;
};

void MoveClock(std::chrono::seconds ahead) {
  DeviceClock::Replace([ahead] { return DeviceClock::UtcNow() + ahead; });
}

// Each window that is seen, with its texts.
std::string DescribeScreen() {
  std::string seen;
  for (const auto& window : SeenWindows())
    seen += Format("{0}: {1}\n", window->Name(), Join(SeenTexts(*window), " | "));
  return seen;
}

}  // namespace

struct Journey::Run {
  Options options;
  Subscription phone = options.isPhone ? StandInPhone::Use() : Subscription();
  std::optional<TemporaryFolder> ownFolder;
  const std::filesystem::path folder = options.data.empty() ? ownFolder.emplace().Path() : options.data;
  std::chrono::seconds clockShift{};
  std::optional<Backend> backend;
  // The ports stay over a restart: credentials belong to the backend that has issued them, and a client that runs on
  // knows no others.
  const KeptPort grpcPort, webPort;
  int relayPort = 0;
  std::shared_ptr<ServerSettings> settings;
  CancellationTokenSource end;
  Task<> client;
  std::unique_ptr<Window> window;  // only for pictures
  std::multimap<std::string, std::string> englishTexts;
  std::set<std::string> checkedScreens;
  std::vector<std::string> allowedErrors;
  std::vector<std::string> openedLinks;
  LastClick lastClick;
  Subscription links =
      Application::UrlOpenings().Subscribe([this](const std::string& url) { openedLinks.push_back(url); });
};

Journey::Journey() = default;

Journey::~Journey() { DeviceClock::Replace({}); }

void Journey::TearDown() { End(); }

void Journey::Start(Options options) {
  End();
  TestLog::Install().Clear();
  s_chance.seed(NumberFrom("GAME_UNEVEN_FRAMES", 1));
  _run = std::make_unique<Run>(std::move(options));
  if (PictureFolder()) _run->window = Window::OpenHidden();
  Assets::UseFolder(Application::ContentFolder());
  Localisation::SetLanguage(LanguageOf(_run->options.language));
  _run->englishTexts = EnglishTexts();
  StartClient();
}

void Journey::Restart(std::chrono::seconds later) {
  StopClient();
  _run->clockShift += later;
  MoveClock(_run->clockShift);
  StartClient();
}

// The client follows a sudden change of its device's clock only when the backend tells the same.
void Journey::Pass(std::chrono::seconds time) {
  MoveClock(_run->clockShift += time);
  GlobalServices::Get<ITimeService>()->SynchronizeWithServerResponseTime(ToEpochMilli(DeviceClock::UtcNow()));
}

void Journey::StartBackend() {
  auto& run = *_run;
  const auto& folder = run.folder;
  run.backend.emplace(Backend::Options{.players = folder / "players",
                                       .content = ContentWith(run.options.config, folder / "content"),
                                       .grpcPort = run.grpcPort.Number(),
                                       .webPort = run.webPort.Number(),
                                       .relayPort = run.relayPort,
                                       .searchTime = 30ms,
                                       .newPlayers = run.options.player,
                                       .hasOtherHabits = run.options.hasOtherBackend});
  run.relayPort = run.backend->RelayPort();
}

void Journey::RestartBackend() {
  _run->backend.reset();
  StartBackend();
}

void Journey::RestartBackend(const std::string& config) {
  _run->options.config = config;
  RestartBackend();
}

void Journey::StartClient() {
  auto& run = *_run;
  StartBackend();
  run.settings = SettingsFor(*run.backend, run.options.usesWebSocket || std::getenv("GAME_WEBSOCKET"));

  Screen::SetSize(run.options.isPhone ? Vector2{2340, 1080} : Vector2{1920, 1080});
  constexpr float kDesktopDpi = 96;
  Touches::SetDpi(run.options.isPhone ? Screen::Size().x / StandInPhone::kWidth : kDesktopDpi);
  Application::SetPersistentDataFolder(run.folder / "client");
  PlayerPrefs::Open(Application::PersistentDataFolder() / "preferences.json");
  run.end = CancellationTokenSource();
  run.client = RunClient(run.settings, run.end.Token(), [options = run.options](ContainerBuilder& builder) {
    if (!options.hasPopups) builder.Register<WithoutPopups>(Lifetime::Singleton).AsImplementedInterfaces();
    if (options.answersFirstQuestions) login::RegisterFirstAnswers(builder);
    if (options.services) options.services(builder);
  });
  if (!run.options.answersFirstQuestions) return;
  Until([&] { return run.client.IsDone() || IsPastLoading(); }, "the first screen");
  if (run.client.IsDone()) run.client.Result();
}

// As the program does at its end.
void Journey::StopClient() {
  if (!_run->backend) return;
  _run->end.Cancel();
  // Nearly in real time: on the fast clock the last save would time out before a busy machine has answered it.
  for (const auto end = Clock::now() + kLongestGoodbye; !_run->client.IsDone() && Clock::now() < end;) {
    FrameLoop::RunFrame(3ms);
    std::this_thread::sleep_for(2ms);
  }
  FrameLoop::Shutdown();
  static_cast<void>(std::exchange(_run->client, {}).Error());
  Mouse::Leave();
  Application::Quit();
  Scenes::Clear();
  FrameLoop::Shutdown();
  _run->backend->ForgetClients();
  _run->backend.reset();
}

void Journey::End() {
  if (!_run) return;
  if (_run->options.endsInMenu && !HasFailure()) {
    constexpr int kMostScreens = 8;
    // The offer of a mission lies over the menu, and over no other window.
    const auto isInMenu = [&] { return TopWindow() == kMenu || Find("MissionHubElement"); };
    for (int i = 0; i < kMostScreens; ++i) {
      Pace pace;
      if (RunUntil(isInMenu, i * 300ms + 100ms, pace)) break;
      Close();
    }
    EXPECT_TRUE(isInMenu()) << "The close key leads to " << TopWindow() << " and not to the main menu.";
  }
  StopClient();
  for (const auto& error : Errors()) ADD_FAILURE() << "Error in the log: " << error;
  _run = nullptr;
  DeviceClock::Replace({});
}

void Journey::Until(const std::function<bool()>& isSo, const std::string& what) {
  // A step that brings an error has failed anyway, and gets less patience.
  const auto earlierErrors = Errors().size();
  // In real time, because the machine may be slow and busy.
  constexpr int kUsualPatience = 300;
  constexpr int kQuietRounds = 3;
  constexpr int kRoundsAfterError = 10;
  int rounds = 0;
  Pace pace;
  for (const auto end = Clock::now() + std::chrono::seconds(NumberFrom("GAME_PATIENCE", kUsualPatience));
       Clock::now() < end;) {
    if (RunUntil(isSo, 3s, pace)) return;
    ++rounds;
    if (rounds >= kRoundsAfterError && Errors().size() > earlierErrors) break;
    if (rounds == kQuietRounds)
      std::cout << Format("Still waiting for {0}. On the screen:\n{1}", what, DescribeScreen()) << std::flush;
  }
  constexpr std::size_t kEndOfLog = 2500;
  const auto log = Log();
  auto seen = DescribeScreen();
  if (UIService::IsBusy()) seen += "A window is still opening or closing.\n";
  Picture("failure");
  throw TimeoutException(Format("Waited in vain for {0}.\n\nOn the screen:\n{1}\nThe log ends with:\n{2}", what, seen,
                                log.substr(log.size() - std::min(log.size(), kEndOfLog))));
}

void Journey::Wait(std::chrono::milliseconds gameTime) {
  for (std::chrono::nanoseconds left = gameTime, frame; left > 0ms; left -= frame) {
    frame = ChooseFrame(s_chance, left);
    FrameLoop::RunFrame(frame);
    LetAnswersCome();
  }
}

// Moves the pointer onto the first of the objects that is free and has stood still for a frame.
void Journey::Aim(const std::function<std::vector<Ref<GameObject>>()>& candidates, const std::string& what) {
  std::optional<Vector2> last;
  const auto isAtRest = [&] {
    const auto objects = candidates();
    std::optional<Vector2> point;
    for (auto object = objects.begin(); object != objects.end() && !point; ++object) point = FreePointOf(*object);
    if (!point && !objects.empty()) ScrollTo(objects.front());
    return std::exchange(last, point) == point && point && !UIService::IsBusy() && !_run->lastClick.IsNews(*point);
  };
  Until(isAtRest, what + " to be free for the pointer");
  CheckNewScreen();
  Until(isAtRest, what + " to be free for the pointer");
  Mouse::Move(*last);
}

void Journey::Hover(const std::string& name) {
  Aim([&] { return SeenObjects(name); }, name);
}

void Journey::Click(const std::string& name, int times) {
  Hover(name);
  while (times-- > 0) _run->lastClick.Press();
  Wait(kFrame);
}

void Journey::Click(const std::string& name, PointerButton button) {
  Hover(name);
  _run->lastClick.Press(button);
  Wait(kFrame);
}

void Journey::HoverText(const std::string& text) {
  const auto find = [&] {
    auto objects = SeenObjectsWithText(text);
    for (const auto& [shown, english] : _run->englishTexts)
      if (english == text) std::ranges::move(SeenObjectsWithText(shown), std::back_inserter(objects));
    return objects;
  };
  Aim(find, Format("the text \"{0}\"", text));
}

void Journey::ClickText(const std::string& text) {
  HoverText(text);
  _run->lastClick.Press();
  Wait(kFrame);
}

void Journey::Press(Key key) {
  Until([] { return !UIService::IsBusy(); }, "the windows to come to rest");
  Wait(kFrame);
  Keyboard::Press(key);
  Wait(kFrame);
  Keyboard::Release(key);
}

void Journey::Close() { Press(Key::Escape); }

void Journey::Type(const std::string& text) {
  Until(&TextInput::IsWanted, "a field that is being edited");
  TextInput::Type(text);
  Wait(kFrame);
}

Ref<GameObject> Journey::Expect(const std::string& name) {
  Until([&] { return Find(name) && !UIService::IsBusy(); }, name);
  const auto object = Find(name);
  CheckNewScreen();
  return object;
}

void Journey::Expect(const std::string& name, const std::string& text) {
  constexpr auto kLongEnoughToRead = 500ms;  // What flashes up isn't shown.
  std::optional<GameTime::Duration> seenSince;
  const auto isRead = [&] {
    const auto now = GameTime::SinceStart();
    if (std::ranges::count(Texts(name), text) == 0 || UIService::IsBusy())
      seenSince.reset();
    else if (!seenSince)
      seenSince = now;
    return seenSince && now - *seenSince >= kLongEnoughToRead;
  };
  Until(isRead, Format("{0} to show \"{1}\"", name, text));
  CheckNewScreen();
}

void Journey::ExpectGone(const std::string& name) {
  Until([&] { return !Find(name); }, name + " to go");
}

void Journey::ExpectMenu() {
  Expect(kMenu);
  Until(&HearsRequests, "the menu to hear requests");
}

bool Journey::HearsRequests() {
  return GlobalServices::Get<ILegacyStateSwitcherObserver>()->OnStateRequested.HasHandlers();
}

Ref<GameObject> Journey::Find(const std::string& name) const {
  const auto objects = SeenObjects(name);
  return objects.empty() ? nullptr : objects.front();
}

std::vector<std::string> Journey::Texts(const std::string& name) const {
  std::vector<std::string> texts;
  for (const auto& object : SeenObjects(name))
    for (auto& shown : SeenTexts(*object)) {
      const auto [begin, end] = _run->englishTexts.equal_range(shown);
      for (auto i = begin; i != end; ++i) texts.push_back(i->second);
      if (begin == end) texts.push_back(std::move(shown));
    }
  return texts;
}

std::string Journey::TopWindow() const {
  const auto windows = SeenWindows();
  return windows.empty() ? "" : windows.front()->Name();
}

void Journey::CheckNewScreen() {
  if (_run->options.checksScreens && _run->checkedScreens.insert(TopWindow()).second) CheckScreen();
}

// Pictures may still be on their way and texts on their move, so only the faults that stay count.
void Journey::CheckScreen() {
  const auto window = TopWindow();
  if (window.empty()) return;
  std::vector<std::string> faults;
  for (int attempt = 0; attempt < kChecksOfAScreen && TopWindow() == window; ++attempt) {
    faults = game::CheckScreen(SeenWindows().front());
    if (faults.empty()) break;
    std::this_thread::sleep_for(attempt * 50ms);
    Wait(320ms);
  }
  if (TopWindow() != window) return;
  for (const auto& fault : faults) ADD_FAILURE() << window << ": " << fault;
  Picture(window);
}

void Journey::Picture(const std::string& name) {
  if (!_run->window) return;
  for (const auto end = Clock::now() + 300ms; Clock::now() < end; std::this_thread::sleep_for(20ms)) Wait(kFrame);
  const auto file = std::filesystem::path(PictureFolder()) / (name + (_run->options.isPhone ? "_phone.png" : ".png"));
  std::filesystem::create_directories(file.parent_path());
  ReplaceFile(file, Screen::Capture()->ToPng());
}

void Journey::AllowError(const std::string& part) { _run->allowedErrors.push_back(part); }

std::string Journey::Log() const { return TestLog::Install().Text(); }

std::vector<std::string> Journey::Errors() const {
  auto errors = TestLog::Install().Errors();
  for (const auto& part : _run->allowedErrors)
    std::erase_if(errors, [&](const auto& error) { return error.find(part) != error.npos; });
  return errors;
}

const std::vector<std::string>& Journey::OpenedLinks() const { return _run->openedLinks; }

Backend& Journey::StandIn() { return _run->backend.value(); }

const ServerSettings& Journey::Settings() const { return *_run->settings; }

}  // namespace game
