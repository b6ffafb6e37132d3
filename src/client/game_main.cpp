// The client. Runs until the game ends, the window is closed or the process is asked to end.
//
//   game [--headless] [--phone] [--data FOLDER] [--player NAME | --backend HOST:PORT]
//
// With --headless there is no window, and with --phone the client runs as it does on a phone.
// The player's data, credentials among them, lie in the folder; without one every backend and every starting player
// that is named has its own. Where no backend is named, one runs on this machine.
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <thread>

#include "client/local_backend.h"
#include "client/terminal.h"
#include "features/login/first_answers.h"
#include "framework/logging/file_log_manager.h"
#include "net/auth/keyring.h"
#include "net/settings/distance.h"
#include "platform/assets/drawn_pictures.h"
#include "platform/core/call_safely.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/device/memory_watch.h"
#include "platform/device/stand_in_phone.h"
#include "platform/picture/window.h"
#include "platform/scene/scenes.h"
#include "platform/speakers/speakers.h"
#include "platform/storage/files.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "startup/init.h"
#include "telemetry/collector/collector.h"
#include "telemetry/crashes/crash_reporter.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr Clock::duration kFrameDuration = Clock::duration(1s) / 60;
constexpr Clock::duration kLoadingFrame = 1ms;
constexpr int kLoadingPerPicture = 4;  // so many times as long as drawing takes
constexpr auto kLongestLoading = 8s;   // after that the client waits for the player or the network
constexpr auto kLongestGoodbye = 3s;

volatile std::sig_atomic_t s_isAskedToEnd = 0;

const LoggerOf<class Client> s_log;

struct Address {
  std::string host;
  int port = 0;
};

struct Options {
  bool isHeadless = false;
  bool isPhone = false;
  std::string data;
  std::string player;
  std::optional<Address> backend;
};

std::optional<Address> ParseAddress(std::string_view text) {
  const auto colon = text.rfind(':');
  if (colon == std::string_view::npos || colon == 0) return {};
  Address address{std::string(text.substr(0, colon))};
  const auto isOfHostName = [](unsigned char letter) { return std::isalnum(letter) || letter == '.' || letter == '-'; };
  if (!std::ranges::all_of(address.host, isOfHostName) || address.host.starts_with('.')) return {};
  const auto* const end = text.data() + text.size();
  const auto [rest, error] = std::from_chars(text.data() + colon + 1, end, address.port);
  return error == std::errc() && rest == end && address.port > 0 && address.port < 65535 ? std::optional(address)
                                                                                         : std::nullopt;
}

// Nullopt when they make no sense.
std::optional<Options> ParseOptions(std::span<char*> arguments) {
  Options options;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::string_view name = arguments[i];
    if (name == "--headless" || name == "--phone") {
      (name == "--phone" ? options.isPhone : options.isHeadless) = true;
      continue;
    }
    const std::string_view value = ++i < arguments.size() ? arguments[i] : "";
    if (name == "--data" && !value.empty() && !value.starts_with("--"))
      options.data = value;
    else if (name == "--player" && !value.empty())
      options.player = value;
    else if (const auto address = ParseAddress(value); name == "--backend" && address)
      options.backend = address;
    else
      return {};
  }
  if (options.backend && !options.player.empty()) return {};
  return options;
}

// Machines of a private network get new addresses now and then. Accounts are kept by who the backend is, so the folder
// that was used last there does for any of them.
std::filesystem::path DataFolderFor(const Address& backend) {
  const auto folders = Application::PersistentDataFolder() / "Backends";
  auto own = folders / Format("{0}:{1}", backend.host, backend.port);
  if (exists(own) || !exists(folders) || DistanceTo(backend.host) != Distance::PrivateNetwork) return own;
  std::filesystem::path latest;
  for (const auto& folder : std::filesystem::directory_iterator(folders))
    if (DistanceTo(folder.path().filename().string()) == Distance::PrivateNetwork &&
        (latest.empty() || folder.last_write_time() > last_write_time(latest)))
      latest = folder;
  return latest.empty() ? own : latest;
}

void ChooseDataFolder(const Options& options) {
  if (!options.data.empty())
    Application::SetPersistentDataFolder(options.data);
  else if (!options.player.empty())
    Application::SetPersistentDataFolder(FolderOfStartingPlayer(options.player));
  else if (options.backend)
    Application::SetPersistentDataFolder(DataFolderFor(*options.backend));
}

// The proxy that the environment names doesn't lead to this machine, nor to a neighbour's.
void GoPastProxy(const std::optional<Address>& backend) {
  std::string hosts = "127.0.0.1";
  if (backend && DistanceTo(backend->host) != Distance::Internet) hosts += "," + backend->host;
  for (const char* const name : {"no_proxy", "NO_PROXY"})
    if (const char* const others = std::getenv(name); others && *others) hosts += Format(",{0}", others);
  std::ranges::replace(hosts, ' ', ',');  // The library for gRPC takes lists apart at commas alone.
  if (hosts.ends_with(",*")) {
    hosts = "*";  // In a list it would mean nothing, and that library doesn't know it at all.
    for (const char* const name : {"https_proxy", "http_proxy"}) unsetenv(name);
  }
  setenv("no_proxy", hosts.c_str(), 1);
}

// The library for gRPC knows the variable in small letters alone, and the proxy only by its whole address.
void NameProxyForAll() {
  for (const char* const name : {"https_proxy", "HTTPS_PROXY"}) {
    const std::string proxy = std::getenv(name) ? std::getenv(name) : "";
    if (proxy.empty()) continue;
    setenv("https_proxy", (proxy.find("://") == proxy.npos ? "http://" + proxy : proxy).c_str(), 1);
    return;
  }
}

void ShowIcon(Window& window) {
  const auto file = Application::ContentFolder() / "Art/LeagueCaptain.svg";
  CallSafely([&] { window.SetIcon(DrawSvg(file.filename().string(), ReadFile(file))); });
}

// For failures that leave no popup, as when fonts are missing. The box doesn't wrap its lines.
void ShowFailure(const std::exception_ptr& error) {
  const auto reason = Replaced(MessageOf(error), ": ", ":\n");
  Window::ShowFailure(Application::ProductName(), Format("The game couldn't start.\n\n{0}", reason));
}

// Whoever has this machine's ports, another backend that the settings name stays the player's.
std::shared_ptr<ServerSettings> FindBackend(const std::optional<Address>& address, LocalBackend& local) {
  const auto settings = ServerSettings::Load(Application::ContentFolder() / "NetworkServerSettings.json");
  const bool isLocal = settings->Server() == ServerType::Local || !local.options.empty();
  if (address) {
    settings->SelectStandIn(address->host, address->port);
  } else if (isLocal) {
    local.LeavePortsOfOthers();
    if (local.port != LocalBackend::kUsualPort) settings->SelectStandIn("127.0.0.1", local.port);
  }
  return settings;
}

// While the client loads, frames follow each other at once, and pictures leave them most of the time.
class Pace {
 public:
  // Draws it in the window, if there is one, or waits for the next frame.
  void EndFrame(Clock::time_point begin, Window* window) {
    if (!IsLoading()) _loadingSince = begin;
    const bool isLoading = begin > _loadingSince && begin - _loadingSince < kLongestLoading;
    if (window && (!isLoading || begin >= _nextPicture)) {
      const auto before = Clock::now();
      window->Draw();
      const auto after = Clock::now();
      _nextPicture = after + kLoadingPerPicture * (after - before);
    } else {
      std::this_thread::sleep_until(begin + (isLoading ? kLoadingFrame : kFrameDuration));
    }
  }

 private:
  Clock::time_point _loadingSince = Clock::now();
  Clock::time_point _nextPicture;
};

// Runs frames until the client has ended, and not for much longer once it is asked to.
void RunFrames(const Task<>& client, CancellationTokenSource& end, Window* window) {
  MemoryWatch memory;
  Pace pace;
  auto last = Clock::now();
  auto latestEnd = Clock::time_point::max();
  while (!client.IsDone() && last < latestEnd) {
    if (window && !window->HandleEvents()) s_isAskedToEnd = 1;
    if ((s_isAskedToEnd || Application::IsQuitRequested()) && !end.IsCancelled()) {
      last = Clock::now();  // However long the frame before took, it doesn't count against the goodbye.
      latestEnd = last + kLongestGoodbye;
      end.Cancel();
    }
    memory.OnFrame();
    const auto now = Clock::now();
    FrameLoop::RunFrame(now - std::exchange(last, now));
    pace.EndFrame(now, end.IsCancelled() ? nullptr : window);  // A picture would use up the time for the last save.
  }
}

// The last of these signals comes when the terminal is closed. Whoever starts the client with nohup wants it to go on.
void ListenToSignals() {
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
    const auto earlier = std::signal(signal, [](int) { s_isAskedToEnd = 1; });
    if (signal == SIGHUP && earlier == SIG_IGN) std::signal(signal, SIG_IGN);
  }
  // Whoever reads what the client prints may end first. Programs that it starts would inherit SIG_IGN.
  std::signal(SIGPIPE, [](int) {});
}

int Main(const Options& options) {
  ListenToSignals();
  NameProxyForAll();  // before there are threads, like the next one
  GoPastProxy(options.backend);
  const auto phone = options.isPhone ? StandInPhone::Use() : Subscription();
  auto localBackend = options.player.empty() ? LocalBackend() : LocalBackend::OfStartingPlayer(options.player);
  ChooseDataFolder(options);
  Console::SetHandler(New<Terminal>());
  LogManager::SetImplementation(New<FileLogManager>(New<CrashReporter>(Application::PersistentDataFolder())));
  const auto backend = FindBackend(options.backend, localBackend);
  const bool isLocal = !options.backend && backend->Server() == ServerType::Local;
  const auto backendStart = isLocal ? EnsureLocalBackend(localBackend) : New<BackendStart>();
  Application::SetExamplePages(StandInUrl(*backend, "/page/"));
  const auto window = options.isHeadless ? nullptr : Window::Open(Application::ProductName(), 1280, 720);
  if (window) ShowIcon(*window);
  if (!options.isHeadless) Speakers::KeepOpen().Forget();
  CancellationTokenSource end;
  // Where nobody is, or where somebody wants to see a career, the first questions have an answer.
  const bool knowsAnswers = !options.player.empty() || (!window && backend->Server() == ServerType::Local);
  const auto client = Start([&]() -> Task<> {
    const auto game = RunClient(backend, end.Token(), [&](ContainerBuilder& services) {
      services.RegisterInstance(backendStart);
      if (knowsAnswers) login::RegisterFirstAnswers(services);
    });
    co_await game.Ended();
    if (window && game.Error() && !IsCausedByCancellation(game.Error())) {
      s_log.Error(game.Error(), "The client can't go on");
      co_await ExplainFailure(game.Error(), end.Token()).Ended();
      if (!end.IsCancelled()) ShowFailure(game.Error());
    }
    co_await game;
  });
  RunFrames(client, end, window.get());
  FrameLoop::Shutdown();

  const auto error = client.Error();
  const bool hasFailed = error && !IsCausedByCancellation(error);
  if (hasFailed)
    s_log.Error(error, "The client has failed");
  else
    s_log.Information("The client has ended");
  Application::Quit();
  Scenes::Clear();
  FrameLoop::Shutdown();  // what the services began when they ended
  return hasFailed ? 1 : 0;
}

}  // namespace
}  // namespace game

int main(int count, char** arguments) {
  const auto options = game::ParseOptions({arguments + 1, arguments + count});
  if (!options) {
    std::cerr << "Usage: game [--headless] [--phone] [--data FOLDER] [--player NAME | --backend HOST:PORT]\n";
    return 2;
  }
  int status = 1;
  try {
    status = game::Main(*options);
  } catch (const std::exception& error) {
    std::cerr << "The client can't run: " << error.what() << '\n';
  }
  game::StopWaitingForKeyring();
  game::FinishBackgroundWork();
  if (game::Application::IsRestartRequested()) execv("/proc/self/exe", arguments);
  return status;
}
