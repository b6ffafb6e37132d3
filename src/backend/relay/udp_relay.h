#pragma once

#include <functional>
#include <memory>
#include <string>

#include "backend/relay/relay_server.h"

namespace game::relay {

// Runs a relay on one of this machine's IPv4 addresses, on a thread of its own.
class UdpRelay {
 public:
  // Takes a free port for 0, and raises an error when the port is taken. `findSecret` is called on the relay's thread.
  UdpRelay(int port, RelayServer::FindSecret findSecret, const std::string& address = "127.0.0.1");
  ~UdpRelay();

  int Port() const;
  // The relay's thread does this before it reads the next message.
  void Post(std::function<void(RelayServer&)> action);

 private:
  class Implementation;
  const std::unique_ptr<Implementation> _implementation;
};

}  // namespace game::relay
