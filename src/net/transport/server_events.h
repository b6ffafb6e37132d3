// Events that the backend sends without being asked.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string_view>

#include "net/transport/rpc_client.h"

namespace game {

// One handler a method; further ones are refused.
class ServerEvents {
 public:
  using Handler = std::function<void(std::shared_ptr<void>)>;
  void Register(RpcMethod method, MessageReader reader, Handler onEvent);

  // Events without a handler are dropped. Raises a FormatException for a message of another type; the type is not asked
  // for when it is empty.
  void Handle(RpcMethod method, std::string_view type, std::string_view body) const;

 private:
  struct Listener {
    MessageReader reader;
    Handler onEvent;
  };
  std::map<RpcMethod, Listener> _listeners;
};

}  // namespace game
