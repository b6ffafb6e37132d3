/*
 * Runs the client as a child process and watches it from outside. Program spawns it through a
 * shell, which sends the output to a file; Logs and ExitCode then poll through Eventually.
 * HasEnded collects the exit status once and keeps it for them and for the destructor.
 * SharedBackend runs a backend inside the test's own process and holds the option that leads a
 * client to it.
 */
#include "client/testing/program.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <sstream>
#include <thread>

#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game {

using namespace std::chrono_literals;

bool Eventually(const std::function<bool()>& isSo) {
  const auto latest = std::chrono::steady_clock::now() + 3min;
  while (!isSo()) {
    if (std::chrono::steady_clock::now() > latest) return false;
    std::this_thread::sleep_for(10ms);
  }
  return true;
}

std::string TextOf(const std::filesystem::path& file) {
  // A file that can't be opened gives no characters, which merely sets the fail bit of the stream,
  // so the text is empty.
  return (std::ostringstream() << std::ifstream(file).rdbuf()).str();
}

Program::Program(const std::string& environment, const std::string& options, std::filesystem::path data)
    : _data(data.empty() ? _folder.Path() : data) {
  const auto game = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "client/game";
  // Graphics drivers keep memory, so leaks aren't checked.
  const auto command = Format(
      "exec env --default-signal=HUP {0} ASAN_OPTIONS=detect_leaks=0 \"$0\" --data \"$1\" {1} >\"$2/output\" 2>&1",
      environment, options);
  // What follows the command becomes $0, $1 and $2, quoted there, so paths may have spaces.
  // Environment and options are pasted in unquoted, for the shell to split into words. Thanks to
  // exec no shell stays in between, and _id is the client's own id, which signals can reach.
  const char* arguments[] = {"sh", "-c", command.c_str(), game.c_str(), _data.c_str(), _folder.Path().c_str(), nullptr};
  if (posix_spawnp(&_id, "sh", nullptr, nullptr, const_cast<char**>(arguments), environ) != 0)
    throw Exception("There is no shell.");
}

Program::~Program() {
  // An id that has been waited for may belong to another process by now, so it mustn't be killed.
  if (HasEnded()) return;
  kill(_id, SIGKILL);
  waitpid(_id, nullptr, 0);
}

bool Program::Logs(std::string_view text) {
  const auto hasLogged = [&] { return Log().find(text) != std::string::npos; };
  // The log is read once more at the end, because the text may have been written just before the
  // program ended.
  return Eventually([&] { return hasLogged() || HasEnded(); }) && hasLogged();
}

std::optional<int> Program::ExitCode() {
  const bool hasExited = Eventually([this] { return HasEnded(); }) && WIFEXITED(*_status);
  return hasExited ? std::optional(WEXITSTATUS(*_status)) : std::nullopt;
}

bool Program::HasEnded() {
  // A process can be waited for just once, so the kept status is asked first.
  if (int status = 0; !_status && waitpid(_id, &status, WNOHANG) == _id) _status = status;
  return _status.has_value();
}

// Clients are told one port, and take the next one too.
SharedBackend::SharedBackend(const std::string& newPlayers) {
  for (int attempt = 0; !_backend; ++attempt) {
    // The even port is for gRPC and the odd one after it for the web. Process 12345 starts with
    // 24690 and 24691, and its next attempt takes 24692 and 24693.
    const int port = 20'000 + (getpid() + attempt) % 5'000 * 2;
    try {
      _backend.emplace(Backend::Options{
          .players = _players.Path(), .grpcPort = port, .webPort = port + 1, .newPlayers = newPlayers});
      _option = Format("--backend 127.0.0.1:{0}", port);
    } catch (const std::exception&) {
      if (attempt == 20) throw;
    }
  }
}

}  // namespace game
