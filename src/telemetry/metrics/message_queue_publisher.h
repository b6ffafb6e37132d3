// The publisher of technical metrics and product events, which go to the developers' message queue.
#pragma once

#include <chrono>
#include <deque>
#include <memory>
#include <string>

#include "platform/core/cancellation.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/tasks/task.h"

namespace game {

class IMessageQueueClient;

class IMessageQueuePublisher : public virtual Object {
 public:
  // Publishes at intervals, and ends with the publisher. After a failure nothing is published in this run.
  virtual Task<> Initialize() = 0;
  virtual void AddMessage(const std::string& json) = 0;
  virtual void TriggerFlush() = 0;  // publishes now, or right after the request that is under way
};

// Messages go out in their order, one request at a time, and stay until the queue has accepted them.
class MessageQueuePublisher final : public Implements<IMessageQueuePublisher, IDisposable> {
 public:
  MessageQueuePublisher(std::shared_ptr<IMessageQueueClient> client, std::chrono::seconds flushInterval)
      : _client(std::move(client)), _flushInterval(flushInterval) {}

  Task<> Initialize() override;
  void AddMessage(const std::string& json) override;
  void TriggerFlush() override;
  void Dispose() override { _cancellationTokenSource.Cancel(); }

 private:
  Task<> Flush();
  Task<> SendDataAsync();
  std::vector<std::string> NextSlice() const;

  const std::shared_ptr<IMessageQueueClient> _client;
  const std::chrono::seconds _flushInterval;
  std::deque<std::string> _unsentMessages;
  CancellationTokenSource _cancellationTokenSource;
  bool _hasBegun = false;
  bool _isInitialized = false;
  OneAtATime _sending;
};

}  // namespace game
