// The web interface of the message queue. A service account signs a request for an access token, and the token
// authorises publishing until it expires. Neither the account's key nor a token is ever part of an error or a log.
#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game {

class Fields;

class IMessageQueueClient : public virtual Object {
 public:
  virtual Task<> Initialize(CancellationToken token) = 0;
  // The messages are Base64 texts. Fails unless the queue has accepted all of them.
  virtual Task<> Publish(std::vector<std::string> messages, CancellationToken token) = 0;
};

class MessageQueueClient final : public Implements<IMessageQueueClient> {
 public:
  struct Options {
    std::string publishUrl;
    std::string scope;
    std::function<Task<std::string>(CancellationToken)> loadKeyFile;  // gives the service account's key file
  };

  explicit MessageQueueClient(Options options) : _options(std::move(options)) {}

  Task<> Initialize(CancellationToken token) override;
  Task<> Publish(std::vector<std::string> messages, CancellationToken token) override;

 private:
  struct ServiceAccount {
    std::string email;
    std::string privateKey;
    std::string tokenUrl;
    void Visit(Fields& fields);
  };

  Task<> RefreshAccessToken(CancellationToken token);

  const Options _options;
  std::optional<ServiceAccount> _account;
  std::string _accessToken;
  std::chrono::nanoseconds _accessTokenEnd{};  // since the start
};

}  // namespace game
