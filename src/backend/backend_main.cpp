// The stand-in backend as a program.
//
//   game_backend [--listen ADDRESS] [--data FOLDER] [--port PORT] [--new-players NAME] [--maintenance MINUTES]
//                [--oldest-version VERSION] [--while-locked FILE]
//
// It listens on the loopback address, or on another IPv4 address of this machine for players in its network, and has
// other accounts then. Accounts are kept in the folder. gRPC is on the port, websocket and HTTP are on the next one,
// the relay on the one after that. New accounts begin as the starting player of that name. With a file, it ends when no
// process has that locked any more.
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <exception>
#include <iostream>
#include <span>
#include <string>
#include <string_view>
#include <thread>

#include "backend/backend.h"
#include "framework/time/time_service.h"
#include "net/settings/distance.h"
#include "platform/core/errors.h"
#include "platform/device/application.h"

namespace {

std::atomic<bool> s_haveGamesEnded = false;

void EndWhenUnlocked(const std::string& path) {
  std::thread([file = open(path.c_str(), O_RDONLY | O_CLOEXEC)] {
    while (flock(file, LOCK_EX) != 0 && errno == EINTR) {
    }
    s_haveGamesEnded = true;
    kill(getpid(), SIGTERM);
  }).detach();
}

struct Arguments {
  game::Backend::Options options{.players = "",
                                 .grpcPort = 7350,
                                 .webPort = 7351,
                                 .relayPort = 7352,
                                 .searchTime = std::chrono::seconds(2),  // there are hardly any other players to find
                                 .newPlayers = ""};                      // they begin with the tutorial
  game::ServerStatus status;
  std::string lockedFile;
};

Arguments Read(std::span<char*> words) {
  Arguments arguments;
  auto& options = arguments.options;
  for (std::size_t i = 0; i < words.size(); i += 2) {
    const std::string_view name = words[i];
    if (i + 1 == words.size()) throw game::InvalidOperationException("Not understood: " + std::string(name));
    const std::string value = words[i + 1];
    if (name == "--listen") {
      options.address = value;
    } else if (name == "--data") {
      options.players = value;
    } else if (name == "--port") {
      options.grpcPort = std::stoi(value);
      options.webPort = options.grpcPort + 1;
      options.relayPort = options.grpcPort + 2;
    } else if (name == "--new-players") {
      options.newPlayers = value;
    } else if (name == "--maintenance") {
      const auto end = game::DeviceClock::UtcNow() + std::chrono::minutes(std::stoi(value));
      arguments.status = {.mode = game::ServerStatus::Mode::Maintenance, .maintenanceEnds = game::ToEpochMilli(end)};
    } else if (name == "--oldest-version") {
      options.oldestVersion = std::stoi(value);
    } else if (name == "--while-locked") {
      arguments.lockedFile = value;
    } else {
      throw game::InvalidOperationException("Not understood: " + std::string(name));
    }
  }
  // Two backends at once would overwrite each other's accounts.
  const bool isShared = game::DistanceTo(options.address) != game::Distance::ThisMachine;
  if (options.players.empty())
    options.players = game::Application::PersistentDataFolder() / (isShared ? "SharedBackend" : "Backend");
  return arguments;
}

}  // namespace

int main(int count, char** words) {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGINT);
  sigaddset(&signals, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);  // for the server's threads too
  try {
    const auto [options, status, lockedFile] = Read({words + 1, words + count});
    game::Backend backend(options);
    backend.SetStatus(status);
    if (!lockedFile.empty()) EndWhenUnlocked(lockedFile);
    std::cout << "On " << options.address << " the relay is on UDP port " << backend.RelayPort() << ", gRPC on port "
              << backend.GrpcPort() << ", websocket and HTTP on port " << backend.WebPort() << ", accounts in "
              << options.players.string() << '\n'
              << std::flush;
    int signal = 0;
    sigwait(&signals, &signal);
    if (s_haveGamesEnded) backend.ForgetClients();
    return 0;
  } catch (...) {
    std::cerr << game::Describe(std::current_exception()) << '\n';
    return 1;
  }
}
