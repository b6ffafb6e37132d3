/*
 * Gathers messages in a queue and sends them in slices, at a fixed interval or on request.
 * Initialize prepares the client and then starts a round per interval; both it and Flush go
 * through SendDataAsync, where _sending admits one round at a time. A slice leaves the queue after
 * the client has accepted it, so a failed one is tried again in a later round.
 */
#include "telemetry/metrics/message_queue_publisher.h"

#include "framework/logging/log_manager.h"
#include "framework/storage/base64.h"
#include "platform/tasks/frame_loop.h"
#include "telemetry/metrics/message_queue_client.h"

namespace game {
namespace {

// Well below what the queue takes in one request.
constexpr std::size_t kMostMessagesInRequest = 500;
// Counts the Base64 text alone; the client adds 12 characters around each message, 6000 for a full
// slice of 500.
constexpr std::size_t kMostBytesInRequest = 1 << 20;

const LoggerOf<MessageQueuePublisher> s_log;

}  // namespace

Task<> MessageQueuePublisher::Initialize() {
  // Set before the first wait, so a second call is turned away even while the client is still
  // being prepared.
  if (std::exchange(_hasBegun, true))
    co_return s_log.Error("Attempt to initialize {0} which was already initialized", ClassNameOf(*this));
  const auto token = _cancellationTokenSource.Token();
  co_await _client->Initialize(token);
  s_log.Information("Message queue service initialized");
  _isInitialized = true;
  for (;;) {
    // Not awaited, so a slow request doesn't delay the interval; a round that finds another one
    // under way returns at once.
    SendDataAsync().Forget();
    co_await Delay(_flushInterval, token);
  }
}

void MessageQueuePublisher::AddMessage(const std::string& json) { _unsentMessages.push_back(ToBase64(json)); }

void MessageQueuePublisher::TriggerFlush() {
  s_log.Information("Trigger Flush manually");
  Flush().Forget();
}

Task<> MessageQueuePublisher::Flush() {
  co_await WaitUntil([this] { return !_sending.IsBusy(); }, _cancellationTokenSource.Token());
  co_await SendDataAsync();
}

Task<> MessageQueuePublisher::SendDataAsync() {
  const auto turn = _sending.TryEnter();
  if (!turn || !_isInitialized) co_return;
  try {
    // Covers what was queued at the start, but a slice may also take newer messages: with 600
    // small ones due and 100 added during the first request, due goes 600, 100, -100. Hence the
    // signed count.
    for (auto due = std::ssize(_unsentMessages); due > 0;) {
      auto slice = NextSlice();
      const auto count = std::ssize(slice);
      co_await _client->Publish(std::move(slice), _cancellationTokenSource.Token());
      // New messages are appended at the back during the wait, so the first ones are still those
      // just sent.
      _unsentMessages.erase(_unsentMessages.begin(), _unsentMessages.begin() + count);
      due -= count;
    }
  } catch (...) {
    if (const auto error = std::current_exception(); !IsCancellation(error))
      s_log.Warning("Error during sending event. {0}", error);
  }
}

std::vector<std::string> MessageQueuePublisher::NextSlice() const {
  std::vector<std::string> slice;
  std::size_t bytes = 0;
  for (const auto& message : _unsentMessages) {
    bytes += message.size();
    // The first message is taken whatever its size, or an oversized one would block the queue for
    // good.
    if (!slice.empty() && (bytes > kMostBytesInRequest || slice.size() == kMostMessagesInRequest)) break;
    slice.push_back(message);
  }
  return slice;
}

}  // namespace game
