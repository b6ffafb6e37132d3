// A port for a server that ends and starts again where its clients know it.
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <stdexcept>

namespace game {

// Without it the system may give the port to another program while the server is away. That one's own server, and its
// clients, would then be met there.
class KeptPort {
 public:
  KeptPort() {
    // A port that is bound, but not listened at, is free only for programs that name it.
    const int isReused = 1;
    sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof(address);
    auto* const any = reinterpret_cast<sockaddr*>(&address);
    if (setsockopt(_socket, SOL_SOCKET, SO_REUSEADDR, &isReused, sizeof(isReused)) != 0 ||
        bind(_socket, any, size) != 0 || getsockname(_socket, any, &size) != 0)
      throw std::runtime_error("There is no free port.");
    _number = ntohs(address.sin_port);
  }
  KeptPort(const KeptPort&) = delete;
  ~KeptPort() { close(_socket); }

  int Number() const { return _number; }

 private:
  const int _socket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  int _number = 0;
};

}  // namespace game
