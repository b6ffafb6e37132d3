// The stand-in backend as a program.
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <csignal>
#include <exception>
#include <functional>
#include <iostream>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <thread>

#include "backend/backend.h"
#include "framework/time/time_service.h"
#include "net/settings/distance.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/device/application.h"

namespace {

// Main prints this and ends before it reads an option, opens a port or touches a folder, so --help
// works beside options that would be refused.
constexpr std::string_view kHelp = R"(game_backend [OPTION ...]

The game's backend, for the players of this machine or of its network. It ends on Ctrl-C.

  --listen ADDRESS          an IPv4 address of this machine, for the players in its network. They have accounts of
                            their own
  --data FOLDER             where the accounts are kept
  --port PORT               of gRPC, 7350 by default, for the players of this machine. The next one is for websocket
                            and HTTP, the one after it for the relay
  --new-players NAME        begin as recruit, climber, returning or veteran, and not with the tutorial
  --maintenance MINUTES     nobody is let in for that long
  --oldest-version VERSION  of the clients that are let in
  --while-locked FILE       ends when no other program has the file locked any more
  --started-by PROCESS      ends with that one where the file can't be locked
)";

// Set by the detached thread and read by main once its wait for a signal is over. Ctrl-C and the
// end of the games both arrive through that wait, and this flag tells them apart.
std::atomic<bool> s_haveGamesEnded = false;

// Some network drives have no locks. There it ends with the program that has started it, and others start another. That
// program may have gone before this one could ask who it was.
void EndWhenUnlocked(const std::string& path, pid_t starter) {
  // The file is opened in the capture, still on the caller's thread, and O_CLOEXEC keeps it out of
  // programs started from here. The thread is detached because flock can block for as long as
  // another program holds the lock, and nothing could join it then.
  std::thread([file = open(path.c_str(), O_RDONLY | O_CLOEXEC), starter] {
    // A lock that is held elsewhere makes flock wait, and it returns 0 when the lock is free. An
    // interrupted wait is repeated. After any other error, such as that of a file which couldn't
    // be opened, it tries again every second while the parent is still the starter. A process
    // whose parent ends gets another parent, and that ends the loop.
    while (flock(file, LOCK_EX) != 0 && (errno == EINTR || getppid() == starter))
      std::this_thread::sleep_for(std::chrono::seconds(1));
    // The flag comes before the signal, as main reads it as soon as the signal has been taken.
    s_haveGamesEnded = true;
    kill(getpid(), SIGTERM);
  }).detach();
}

struct Arguments {
  // Fields that aren't named here keep the defaults of Options, the loopback address among them.
  // The empty folder stands for "not given": Read fills it in when it knows the address.
  game::Backend::Options options{.players = "",
                                 .grpcPort = 7350,
                                 .webPort = 7351,
                                 .relayPort = 7352,
                                 .searchTime = std::chrono::seconds(2),  // there are hardly any other players to find
                                 .newPlayers = ""};                      // they begin with the tutorial
  game::ServerStatus status;
  std::string lockedFile;
  pid_t starter = getppid();
};

// The highest port for gRPC, since the two after it are taken as well: 65533 brings 65534 and
// 65535.
constexpr int kLatestPort = 65535 - 2;

// The number has to fill the whole text. For "80x" the parser stops at the x, so rest isn't the
// end and the text is refused; empty and overflowing texts set the error. A minus sign passes, so
// a caller that needs a range checks it, as --port does.
int NumberFrom(const std::string& text) {
  int number = 0;
  const auto* const end = text.data() + text.size();
  const auto [rest, error] = std::from_chars(text.data(), end, number);
  if (error != std::errc() || rest != end) throw game::Exception(game::Format("{0} isn't a number.", text));
  return number;
}

// Words come in pairs of a name and its value and are applied in order, so the later of two equal
// options counts. The readers hold references to the local arguments and mustn't outlive this
// call.
Arguments Read(std::span<char*> words) {
  Arguments arguments;
  auto& options = arguments.options;
  const std::map<std::string, std::function<void(const std::string& value)>> readers = {
      {"--listen", [&](const auto& address) { options.address = address; }},
      {"--data", [&](const auto& folder) { options.players = folder; }},
      {"--port",
       [&](const auto& port) {
         options.grpcPort = NumberFrom(port);
         if (options.grpcPort < 1 || options.grpcPort > kLatestPort)
           throw game::Exception(game::Format("{0} isn't a port with two others after it.", port));
         options.webPort = options.grpcPort + 1;
         options.relayPort = options.grpcPort + 2;
       }},
      {"--new-players", [&](const auto& name) { options.newPlayers = name; }},
      {"--maintenance",
       [&](const auto& minutes) {
         const auto end = game::DeviceClock::UtcNow() + std::chrono::minutes(NumberFrom(minutes));
         arguments.status = {.mode = game::ServerStatus::Mode::Maintenance, .maintenanceEnds = game::ToEpochMilli(end)};
       }},
      {"--oldest-version", [&](const auto& version) { options.oldestVersion = NumberFrom(version); }},
      {"--while-locked", [&](const auto& file) { arguments.lockedFile = file; }},
      {"--started-by", [&](const auto& process) { arguments.starter = NumberFrom(process); }},
  };
  for (std::size_t i = 0; i < words.size(); i += 2) {
    const auto reader = readers.find(words[i]);
    if (reader == readers.end())
      throw game::Exception(game::Format("There is no option {0}; --help names them all.", words[i]));
    // A name in the last place has no partner, and the line below would read past the end of the
    // span.
    if (i + 1 == words.size()) throw game::Exception(game::Format("{0} needs a value after it.", words[i]));
    reader->second(words[i + 1]);
  }
  // The address of all networks at once would be this machine's too, where the game looks for a backend of its own.
  if (game::DistanceTo(options.address) == game::Distance::Internet)
    throw game::Exception(game::Format("{0} isn't this machine's address in a private network.", options.address));
  // Two backends at once would overwrite each other's accounts.
  const bool isShared = game::DistanceTo(options.address) != game::Distance::ThisMachine;
  // Decided after the loop, because the default folder depends on the address, which may be named
  // in any place among the options.
  if (options.players.empty())
    options.players = game::Application::PersistentDataFolder() / (isShared ? "SharedBackend" : "Backend");
  return arguments;
}

}  // namespace

int main(int count, char** words) {
  const std::span all(words + 1, words + count);
  if (std::ranges::any_of(all, [](const std::string_view word) { return word == "--help" || word == "-h"; })) {
    std::cout << kHelp;
    return 0;
  }
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGINT);
  sigaddset(&signals, SIGTERM);
  // This must come before the backend is made, since threads inherit the mask of the one that
  // starts them. A thread with these signals unblocked would let Ctrl-C end the process at once,
  // without the backend's destructor.
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);  // for the server's threads too
  try {
    const auto [options, status, lockedFile, starter] = Read(all);
    game::Backend backend(options);
    backend.SetStatus(status);
    if (!lockedFile.empty()) EndWhenUnlocked(lockedFile, starter);
    // The ports are asked from the backend and not from the options. The flush matters when the
    // output is a pipe, which would otherwise hold the line back while the program waits below.
    std::cout << "On " << options.address << " the relay is on UDP port " << backend.RelayPort() << ", gRPC on port "
              << backend.GrpcPort() << ", websocket and HTTP on port " << backend.WebPort() << ", accounts in "
              << options.players.string() << '\n'
              << std::flush;
    int signal = 0;
    sigwait(&signals, &signal);
    if (s_haveGamesEnded) backend.ForgetClients();
    return 0;
  } catch (...) {
    const auto error = std::current_exception();
    const auto cause = game::BaseException(error);
    std::cerr << "The backend can't run: " << game::MessageOf(error) << '\n';
    if (cause != error) std::cerr << game::MessageOf(cause) << '\n';
    return 1;
  }
}
