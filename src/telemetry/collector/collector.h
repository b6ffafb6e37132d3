// The collector of the stand-in backend, which takes the place of the outside services for analytics, attribution, push
// messages and crash reports. It keeps a file of JSON lines for each.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <string_view>

#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/tasks/task.h"

namespace game {

class ServerSettings;

// The address of a path on the stand-in backend. It is empty for every other type of server, and for a backend that
// another player shares in his network: that has no outside services.
std::string StandInUrl(const ServerSettings& settings, std::string_view path);

// Replaces all but letters, digits and "-._~" by percent escapes.
std::string EscapeForUrl(std::string_view text);

class ICollector : public virtual Object {
 public:
  virtual bool IsAvailable() const = 0;
  // Returns the service's answer as JSON text, and fails when there is none.
  virtual Task<std::string> Ask(std::string service, std::string json) = 0;
  // Delivers the records in their order, and keeps the newest ones while the collector is away. Does nothing when the
  // collector isn't available.
  virtual void Post(std::string service, std::string json) = 0;
};

class Collector final : public Implements<ICollector, IDisposable> {
 public:
  explicit Collector(std::shared_ptr<ServerSettings> settings) : _settings(std::move(settings)) {}

  bool IsAvailable() const override;
  Task<std::string> Ask(std::string service, std::string json) override;
  void Post(std::string service, std::string json) override;
  void Dispose() override { _end.Cancel(); }

 private:
  struct Record {
    std::string service;
    std::string json;
  };

  Task<> Deliver();

  const std::shared_ptr<ServerSettings> _settings;
  std::deque<Record> _waiting;
  OneAtATime _delivery;
  CancellationTokenSource _end;
};

}  // namespace game
