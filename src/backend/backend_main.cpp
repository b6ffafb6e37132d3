// The stand-in backend as a program.
//
//   game_backend [FOLDER [GRPC_PORT WEB_PORT]]      accounts are kept in the folder
#include <csignal>
#include <exception>
#include <iostream>
#include <string>

#include "backend/backend.h"
#include "platform/device/application.h"

int main(int count, char** arguments) {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGINT);
  sigaddset(&signals, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);  // for the server's threads too
  try {
    game::Backend::Options options{
        .players = game::Application::PersistentDataFolder() / "Backend", .grpcPort = 7350, .webPort = 7351};
    if (count > 1) options.players = arguments[1];
    if (count > 3) {
      options.grpcPort = std::stoi(arguments[2]);
      options.webPort = std::stoi(arguments[3]);
    }
    const game::Backend backend(options);
    std::cout << "gRPC on port " << backend.GrpcPort() << ", websocket and HTTP on port " << backend.WebPort()
              << ", accounts in " << options.players.string() << '\n'
              << std::flush;
    int signal = 0;
    sigwait(&signals, &signal);
    return 0;
  } catch (...) {
    std::cerr << game::Describe(std::current_exception()) << '\n';
    return 1;
  }
}
