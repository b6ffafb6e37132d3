#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "net/relay/relay_messages.h"

namespace game::relay {

// One connection to the relay. It keeps itself alive while the client doesn't look at it, and at its end it delivers
// what was sent before it hangs up.
class IRelayLine {
 public:
  virtual ~IRelayLine() = default;

  virtual void Send(std::string message, Delivery delivery) = 0;
  virtual std::vector<std::string> TakeReceived() = 0;
  virtual bool IsDead() const = 0;  // The relay has hung up, or has been silent for too long.
};

using OpenLine = std::function<std::shared_ptr<IRelayLine>()>;

// A line over UDP, with a thread of its own. One that can't be made is dead from the start.
std::unique_ptr<IRelayLine> OpenUdpLine(std::string host, int port);

}  // namespace game::relay
