// Configuration sections from the content delivery network.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "net/settings/server_settings.h"
#include "net/transport/server_status.h"
#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/http/http.h"
#include "platform/tasks/task.h"
#include "protomodel/runtime/map.h"
#include "protomodel/runtime/string.h"

namespace protomodel::config {
struct Config;
}

namespace game {

using protomodel::config::Config;

class IRemoteConfigLoader : public virtual Object {
 public:
  using Configs = protomodel::Map<std::string, std::shared_ptr<Config>>;

  // Messages by section id, each with that section alone. Never fails: a section that doesn't arrive is missing. The
  // stage is the network's name for the backend's environment.
  virtual Task<Configs> LoadConfigsAsync(protomodel::Map<std::string, protomodel::String> configHashesByConfigId,
                                         std::string stage, CancellationToken token = {}) = 0;
};

// Asks for all sections at once, and a few times for each.
class RemoteConfigLoader final : public Implements<IRemoteConfigLoader> {
 public:
  using GetStatus = std::function<Task<std::shared_ptr<const ServerStatus>>()>;
  using SendRequest = std::function<Task<HttpResponse>(HttpRequest request, CancellationToken token)>;

  RemoteConfigLoader(std::shared_ptr<ServerSettings> settings, GetStatus getStatus, SendRequest send = &SendHttp)
      : _settings(std::move(settings)), _getStatus(std::move(getStatus)), _send(std::move(send)) {}

  Task<Configs> LoadConfigsAsync(protomodel::Map<std::string, protomodel::String> configHashesByConfigId,
                                 std::string stage, CancellationToken token) override;

 private:
  Task<std::shared_ptr<Config>> LoadConfigAsync(std::string configId, std::string configHash, std::string stage,
                                                CancellationToken token);
  Task<std::shared_ptr<Config>> Download(std::string address, CancellationToken token);

  std::shared_ptr<ServerSettings> _settings;
  GetStatus _getStatus;
  SendRequest _send;
};

}  // namespace game
