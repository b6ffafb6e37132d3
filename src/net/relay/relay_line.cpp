#include "net/relay/relay_line.h"

#include <netdb.h>

#include <algorithm>
#include <atomic>
#include <future>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "net/relay/udp_peer.h"
#include "platform/core/detached.h"

namespace game::relay {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// This much may wait for the main thread. A battle's whole history takes a fraction of it.
constexpr std::size_t kMostUnreadBytes = 16 << 20;
constexpr auto kLongestGoodbye = 200ms;
constexpr auto kFirstTurn = 1s;  // that an address has before the next one is tried beside it
// A machine that stood still for a while has heard nobody meanwhile. That says nothing of the line.
constexpr Clock::duration kLongestStep = 1s;
constexpr enet_uint32 kPollMilliseconds = 2;

std::vector<ENetAddress> AddressesOf(const std::string& name, int port) {
  const addrinfo hints{.ai_family = AF_INET, .ai_socktype = SOCK_DGRAM};
  addrinfo* found = nullptr;
  if (getaddrinfo(name.c_str(), nullptr, &hints, &found) != 0) return {};
  std::vector<ENetAddress> addresses;
  for (const auto* one = found; one; one = one->ai_next)
    addresses.push_back({.host = reinterpret_cast<const sockaddr_in*>(one->ai_addr)->sin_addr.s_addr,
                         .port = static_cast<enet_uint16>(port)});
  freeaddrinfo(found);
  return addresses;
}

// Nothing but the end of the process stops a search for a name, so a thread of its own does it. Returns nothing when
// there is no such name, or when the line ends before it is found.
std::vector<ENetAddress> FindHost(const std::string& name, int port, const std::stop_token& end) {
  auto found = RunDetached([name, port] { return AddressesOf(name, port); });
  while (found.wait_for(5ms) != std::future_status::ready)
    if (end.stop_requested()) return {};
  return found.get();
}

class UdpLine final : public IRelayLine {
 public:
  UdpLine(std::string host, int port)
      : _thread([this, host = std::move(host), port](const std::stop_token& end) {
          Run(host, port, end);
          _isDead = true;
        }) {}

  void Send(std::string message, Delivery delivery) override {
    const std::lock_guard lock(_mutex);
    if (!_isDead) _outgoing.emplace_back(std::move(message), delivery);
  }

  std::vector<std::string> TakeReceived() override {
    const std::lock_guard lock(_mutex);
    _unreadBytes = 0;
    return std::exchange(_received, {});
  }

  bool IsDead() const override { return _isDead; }

 private:
  void Run(const std::string& name, int port, const std::stop_token& end) {
    const auto addresses = FindHost(name, port, end);
    if (addresses.empty()) return;
    const auto host = MakeUdpHost(nullptr, addresses.size());
    if (!host) return;
    host->duplicatePeers = 0;  // Nobody may connect to this end, where the places of further addresses are free.
    _candidates = addresses.size();
    auto next = addresses.begin();
    auto turn = Clock::now();
    for (auto last = _spoken = turn; !end.stop_requested();) {
      const auto now = Clock::now();
      if (_relay) {
        Speak(*_relay);
        RepeatSteadily(*_relay);
      } else if (next != addresses.end() && now >= turn) {
        enet_host_connect(host.get(), &*next++, kChannels, 0);
        turn = now + kFirstTurn;
      }
      _silence += std::min(now - std::exchange(last, now), kLongestStep);
      if (!Listen(*host) || _silence > kLongestSilence) return;
    }
    if (!_relay) return;
    Speak(*_relay);
    enet_peer_disconnect_later(_relay, 0);
    for (const auto latest = Clock::now() + kLongestGoodbye; Listen(*host) && Clock::now() < latest;) {
    }
  }

  void Speak(ENetPeer& peer) {
    const std::lock_guard lock(_mutex);
    if (_outgoing.empty() && Clock::now() - _spoken >= kKeepAlivePeriod)
      _outgoing.emplace_back("", Delivery::Unreliable);
    for (const auto& [message, delivery] : std::exchange(_outgoing, {})) {
      SendPacket(peer, MakePacket(message, delivery));
      _spoken = Clock::now();
    }
  }

  // Returns false when the line has ended.
  bool Listen(ENetHost& host) {
    ENetEvent event;
    for (int got = enet_host_service(&host, &event, kPollMilliseconds); got > 0;
         got = enet_host_check_events(&host, &event)) {
      _silence = {};
      if (event.type == ENET_EVENT_TYPE_DISCONNECT && (event.peer == _relay || --_candidates == 0)) return false;
      if (event.type == ENET_EVENT_TYPE_CONNECT) Choose(host, *event.peer);
      if (event.type == ENET_EVENT_TYPE_RECEIVE && !Keep({event.packet, &enet_packet_destroy})) return false;
    }
    return true;
  }

  // The address that has answered first is the relay's.
  void Choose(ENetHost& host, ENetPeer& peer) {
    _relay = &peer;
    Tune(peer);
    for (auto* other = host.peers; other != host.peers + host.peerCount; ++other)
      if (other != &peer) enet_peer_disconnect_now(other, 0);
  }

  bool Keep(const UdpPacket& packet) {
    const std::lock_guard lock(_mutex);
    if (packet->dataLength == 0) return true;
    _received.emplace_back(BytesOf(*packet));
    _unreadBytes += sizeof(std::string) + packet->dataLength;
    return _unreadBytes <= kMostUnreadBytes;
  }

  std::mutex _mutex;
  std::vector<std::pair<std::string, Delivery>> _outgoing;
  std::vector<std::string> _received;
  std::size_t _unreadBytes = 0;
  std::atomic<bool> _isDead = false;

  // Only the thread uses these.
  ENetPeer* _relay = nullptr;   // once it has answered
  std::size_t _candidates = 0;  // addresses that may still answer
  Clock::duration _silence{};
  Clock::time_point _spoken;
  std::jthread _thread;
};

}  // namespace

std::unique_ptr<IRelayLine> OpenUdpLine(std::string host, int port) {
  return std::make_unique<UdpLine>(std::move(host), port);
}

}  // namespace game::relay
