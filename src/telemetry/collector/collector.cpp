/*
 * Sends JSON records to a collector page of the game server, and only when the settings give a
 * usable address. Ask makes one request and returns the body or throws. Post queues a record and
 * returns at once, while a single Deliver loop empties the queue in order through Ask. Both stop
 * when the shared cancellation source is cancelled.
 */
#include "telemetry/collector/collector.h"

#include <cctype>

#include "framework/http/network_http_client.h"
#include "net/settings/distance.h"
#include "net/settings/server_settings.h"
#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

constexpr std::size_t kMostWaitingRecords = 1000;
constexpr std::chrono::seconds kTimeLimit{10};
constexpr std::chrono::seconds kRetryDelay{10};

}  // namespace

// An empty result means that there is no collector to talk to; IsAvailable tests just that.
std::string StandInUrl(const ServerSettings& settings, std::string_view path) {
  if (settings.Server() != ServerType::Local) return "";
  const auto page = settings.MasterServerPage(path);
  return DistanceTo(page) == Distance::PrivateNetwork ? "" : page;
}

std::string EscapeForUrl(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    // Character functions need a non-negative value, hence the cast. Bytes from 128 up are escaped
    // one by one: a space becomes %20, and "é" in UTF-8 becomes %C3%A9.
    const auto byte = static_cast<unsigned char>(c);
    const bool isPlain = (byte < 128 && std::isalnum(byte)) || std::string_view("-._~").find(c) != text.npos;
    escaped += isPlain ? std::string(1, c) : Format("%{0:X2}", static_cast<int>(byte));
  }
  return escaped;
}

bool Collector::IsAvailable() const { return !StandInUrl(*_settings, "").empty(); }

Task<std::string> Collector::Ask(std::string service, std::string json) {
  if (!IsAvailable()) throw NotSupportedException(Format("The service {0} isn't set up for this backend.", service));
  auto response = co_await SendHttp({.method = HttpMethod::POST,
                                     .url = StandInUrl(*_settings, "/collect/" + service),
                                     .headers = {"Content-Type: application/json"},
                                     .body = std::move(json),
                                     .timeLimit = kTimeLimit},
                                    _end.Token());
  if (response.status != 200) throw UnsuccessfulHttpCodeException(response.status, response.body);
  co_return std::move(response.body);
}

void Collector::Post(std::string service, std::string json) {
  if (!IsAvailable() || _end.IsCancelled()) return;
  // Makes room by dropping the oldest record: with 1000 waiting, the next one pushes out the
  // first.
  if (_waiting.size() >= kMostWaitingRecords) _waiting.pop_front();
  _waiting.push_back({std::move(service), std::move(json)});
  Deliver().Forget();
}

// A record that the collector refuses is dropped; one that didn't reach it is sent again.
Task<> Collector::Deliver() {
  // One loop runs at a time. A second call can leave at once, since Post has queued its record
  // already and the running loop will reach it.
  const auto turn = _delivery.TryEnter();
  if (!turn) co_return;
  while (!_waiting.empty() && !_end.IsCancelled()) {
    // Taken out before the request, so that Post can't discard it from the front while it is on
    // its way.
    auto record = std::move(_waiting.front());
    _waiting.pop_front();
    // Ask gets copies, which leaves the record whole for another attempt.
    const auto delivery = Ask(record.service, record.json);
    co_await delivery.Ended();
    if (IsCancellation(delivery.Error())) co_return;
    if (!IsError<ConnectionToServerException>(delivery.Error())) continue;
    // Back to the front, so newer records don't overtake it; the pause keeps the loop from
    // hammering a server that can't be reached.
    _waiting.push_front(std::move(record));
    co_await Delay(kRetryDelay, _end.Token());
  }
}

}  // namespace game
