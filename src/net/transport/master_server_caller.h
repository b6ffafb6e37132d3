// Asks a server beside the backend how the backend is.
#pragma once

#include <memory>

#include "net/settings/server_settings.h"
#include "net/transport/rpc_client.h"

namespace game {

class MasterServerCaller final : public Object {
 public:
  explicit MasterServerCaller(std::shared_ptr<ServerSettings> settings) : _settings(std::move(settings)) {}

  Event<const RpcStats&> OnRequestFinished;  // of every attempt

  // Never null and never a failure: a backend whose status is unknown counts as online. All callers share one request,
  // and its answer for five minutes, or until the maintenance is over that it tells of.
  Task<std::shared_ptr<const ServerStatus>> GetStatus();

 private:
  Task<std::shared_ptr<const ServerStatus>> RefreshStatus();
  Task<std::shared_ptr<const ServerStatus>> RequestStatusFromMaster();

  std::shared_ptr<ServerSettings> _settings;
  Task<std::shared_ptr<const ServerStatus>> _refresh;
  std::shared_ptr<const ServerStatus> _cached;
  std::chrono::nanoseconds _expires{};
};

}  // namespace game
