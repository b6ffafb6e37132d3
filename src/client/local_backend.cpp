#include "client/local_backend.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <system_error>
#include <thread>

#include "framework/logging/log_manager.h"
#include "net/auth/stand_in_identity.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "startup/startup_sequence.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr int kPorts = 3;  // that a backend takes
constexpr auto kLongestStart = 5s;
constexpr auto kWatchPeriod = 2s;
constexpr auto kLongestWatchPeriod = 10s;

const LoggerOf<LocalBackend> s_log;

sockaddr_in AddressOf(int port) {
  return {.sin_family = AF_INET,
          .sin_port = htons(static_cast<std::uint16_t>(port)),
          .sin_addr = {.s_addr = htonl(INADDR_LOOPBACK)}};
}

// The connection, or -1.
int ConnectTo(int port) {
  const auto address = AddressOf(port);
  const int connection = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  // Another program may hold the port and take no connections. The end of the game would wait for it.
  const timeval longestWait{.tv_sec = 1};
  for (const int direction : {SO_SNDTIMEO, SO_RCVTIMEO})
    setsockopt(connection, SOL_SOCKET, direction, &longestWait, sizeof(longestWait));
  if (connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0) return connection;
  close(connection);
  return -1;
}

bool Answers(int port) {
  const int connection = ConnectTo(port);
  return connection >= 0 && close(connection) == 0;
}

// Whether a program has the port. It needn't answer.
bool IsTaken(int port, int kind) {
  const auto address = AddressOf(port);
  const int end = socket(AF_INET, kind | SOCK_CLOEXEC, 0);
  const int hasReuse = kind == SOCK_STREAM;  // as a backend: old connections hold no port
  setsockopt(end, SOL_SOCKET, SO_REUSEADDR, &hasReuse, sizeof(hasReuse));
  const bool isTaken = bind(end, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0;
  close(end);
  return isTaken;
}

// Whether something else than a backend has one of its ports: another program of this user, or a service of the system.
bool HasOtherProgram(int port) {
  if (!IsTaken(port, SOCK_STREAM) && !IsTaken(port + 1, SOCK_STREAM) && !IsTaken(port + 2, SOCK_DGRAM)) return false;
  const int web = ConnectTo(port + 1);
  if (web < 0) return true;
  constexpr std::string_view kQuestion = "GET /identity HTTP/1.1\r\n\r\n";
  std::array<char, 256> answer{};  // more than a backend says
  send(web, kQuestion.data(), kQuestion.size(), MSG_NOSIGNAL);
  const auto size = recv(web, answer.data(), answer.size(), MSG_WAITALL);
  close(web);
  return size == std::ssize(answer) || !std::string_view(answer.data()).starts_with("HTTP/1.1 200");
}

// Whether a client of this user holds the log of a backend.
bool IsLocked(const std::filesystem::path& file) {
  const int log = open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
  if (log < 0) return false;
  const bool isLocked = flock(log, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
  close(log);
  return isLocked;
}

// In a session of its own, so that Ctrl-C ends the client alone. What it prints goes into the file.
pid_t StartBackend(const std::string& file, const LocalBackend& backend) {
  const auto program = backend.program.string();
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, file.c_str(), O_WRONLY | O_APPEND, 0);
  posix_spawn_file_actions_adddup2(&files, STDOUT_FILENO, STDERR_FILENO);
  // Other threads open pipes meanwhile, whose readers would wait for the backend's end.
  posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);

  std::vector<std::string> arguments = {program, "--while-locked", file, "--port", std::to_string(backend.port)};
  arguments.insert(arguments.end(), {"--started-by", std::to_string(getpid())});
  arguments.insert(arguments.end(), backend.options.begin(), backend.options.end());
  std::vector<char*> pointers;
  for (auto& argument : arguments) pointers.push_back(argument.data());
  pointers.push_back(nullptr);
  pid_t process = 0;
  const int error = posix_spawn(&process, program.c_str(), &files, &attributes, pointers.data(), environ);
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&files);
  if (error) throw std::system_error(error, std::generic_category(), Format("{0} >> {1}", program, file));
  return process;
}

// What a backend has written into the file behind that place: why it can't run, for example.
std::string WordsIn(const std::string& file, std::uintmax_t begin) {
  std::ifstream log(file);
  log.seekg(static_cast<std::streamoff>(begin));
  const std::string words(std::istreambuf_iterator<char>(log), {});
  return std::string(Trimmed(words));
}

// Starts the backend unless one answers, and waits until it does. Returns why there is none, if so.
std::string Revive(const std::string& file, const LocalBackend& backend) {
  const int port = backend.port;
  if (HasForeignPort(port, kPorts))  // since the game has chosen it
    return Format("The backend can't run: another user has taken port {0}. Start the game again to get another", port);
  if (Answers(port)) return {};
  std::uintmax_t begin = 0;
  try {
    begin = std::filesystem::file_size(file);
    const auto process = StartBackend(file, backend);
    const auto latest = std::chrono::steady_clock::now() + kLongestStart;
    while (!Answers(port) && waitpid(process, nullptr, WNOHANG) == 0 && std::chrono::steady_clock::now() < latest)
      std::this_thread::sleep_for(2ms);
  } catch (const std::system_error& error) {
    return Format("The backend can't be started: {0}", error.what());
  }
  if (!Answers(port)) {
    const auto words = WordsIn(file, begin);
    return words.empty() ? Format("The backend doesn't answer on port {0}, and {1} doesn't say why", port, file)
                         : words;
  }
  s_log.Information("A backend was started on port {0}; it writes to {1}", port, file);
  return {};
}

// What is wrong is told once, and not at each attempt.
Task<> ReviveAndTell(std::string file, LocalBackend backend, std::shared_ptr<BackendStart> start) {
  auto trouble = co_await RunInBackground([=] { return Revive(file, backend); });
  if (!trouble.empty() && trouble != start->Trouble) s_log.Error("{0}", trouble);
  start->Trouble = std::move(trouble);
}

// The pause doubles while the backend won't start, so that the log isn't flooded.
Task<> KeepAlive(std::string file, LocalBackend backend, std::shared_ptr<BackendStart> start) {
  co_await start->End.Ended();
  for (auto pause = kWatchPeriod;;) {
    co_await Delay(pause);
    co_await ReviveAndTell(file, backend, start);
    pause = start->Trouble.empty() ? kWatchPeriod : std::min(pause * 2, kLongestWatchPeriod);
  }
}

}  // namespace

// The variable may name a folder that is missing, or another user's: after sudo, for example, or in a container.
std::filesystem::path LocalBackend::PrivateFolder() {
  const char* const runtime = std::getenv("XDG_RUNTIME_DIR");
  const bool isUsable = runtime && access(runtime, W_OK | X_OK) == 0;
  return isUsable ? std::filesystem::path(runtime) : Application::PersistentDataFolder();
}

std::filesystem::path LocalBackend::ProgramBesideThis() {
  return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "game_backend";
}

std::filesystem::path LocalBackend::LogFile() const {
  return folder / ("game_backend_" + std::to_string(port) + ".log");
}

void LocalBackend::LeavePortsOfOthers() {
  constexpr int kMostUsers = 50;
  constexpr int kPortsOfUser = 100;
  const int usual = port;
  std::optional<int> free;
  for (; port < usual + kMostUsers * kPortsOfUser; port += kPortsOfUser) {
    if (IsLocked(LogFile())) return;
    if (!free && !HasForeignPort(port, kPorts, RootsPorts::Foreign) && !HasOtherProgram(port)) free = port;
  }
  port = free.value_or(usual);
}

LocalBackend LocalBackend::OfStartingPlayer(const std::string& name) {
  std::set<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator(Application::ContentFolder() / "backend/players"))
    if (file.path().extension() == ".json") names.insert(file.path().stem());
  const auto found = names.find(name);
  if (found == names.end())
    throw Exception(Format("There is no starting player {0}. There are: {1}.", name,
                           Join(std::vector(names.begin(), names.end()), ", ")));
  constexpr int kPortsEach = 10;
  return {.port = kUsualPort + kPortsEach * (1 + static_cast<int>(std::distance(names.begin(), found))),
          .options = {"--new-players", name, "--data", FolderOfStartingPlayer(name) / "Backend"}};
}

std::filesystem::path FolderOfStartingPlayer(const std::string& name) {
  return Application::PersistentDataFolder() / "Players" / name;
}

std::shared_ptr<BackendStart> EnsureLocalBackend(const LocalBackend& backend) {
  const auto file = backend.LogFile();
  // Never closed: the system gives the lock back when this process ends. A backend that is about to end has it alone.
  const int lock = open(file.c_str(), O_RDONLY | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
  while (flock(lock, LOCK_SH) != 0 && errno == EINTR) {
  }
  const auto start = New<BackendStart>();
  start->End = ReviveAndTell(file, backend, start);
  KeepAlive(file, backend, start).Forget();
  return start;
}

}  // namespace game
