#include "net/relay/relay_line.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include "net/relay/udp_peer.h"
#include "platform/core/detached.h"

namespace game::relay {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// This much may wait for the main thread. A battle's whole history takes a fraction of it.
constexpr std::size_t kMostUnreadBytes = 16 << 20;
constexpr auto kLongestGoodbye = 200ms;
// A machine that stood still for a while has heard nobody meanwhile. That says nothing of the line.
constexpr Clock::duration kLongestStep = 1s;
constexpr enet_uint32 kPollMilliseconds = 2;

// Nothing but the end of the process stops a search for a name, so a thread of its own does it. Returns nothing when
// there is no such name, or when the line ends before it is found.
std::optional<ENetAddress> FindHost(const std::string& name, int port, const std::stop_token& end) {
  auto found = RunDetached([name, port] {
    ENetAddress address{.port = static_cast<enet_uint16>(port)};
    const bool isFound = enet_address_set_host(&address, name.c_str()) == 0;
    return isFound ? std::optional(address) : std::nullopt;
  });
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
    const auto address = FindHost(name, port, end);
    const auto host = MakeUdpHost(nullptr, 1);
    if (!address || !host) return;
    auto& peer = *enet_host_connect(host.get(), &*address, kChannels, 0);
    for (auto last = _spoken = Clock::now(); !end.stop_requested();) {
      if (peer.state == ENET_PEER_STATE_CONNECTED) {
        Speak(peer);
        RepeatSteadily(peer);
      }
      const auto now = Clock::now();
      _silence += std::min(now - std::exchange(last, now), kLongestStep);
      if (!Listen(*host) || _silence > kLongestSilence) return;
    }
    if (peer.state != ENET_PEER_STATE_CONNECTED) return;
    Speak(peer);
    enet_peer_disconnect_later(&peer, 0);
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
      if (event.type == ENET_EVENT_TYPE_DISCONNECT) return false;
      if (event.type == ENET_EVENT_TYPE_CONNECT) Tune(*event.peer);
      if (event.type == ENET_EVENT_TYPE_RECEIVE && !Keep({event.packet, &enet_packet_destroy})) return false;
    }
    return true;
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

  Clock::duration _silence{};  // Only the thread uses these two.
  Clock::time_point _spoken;
  std::jthread _thread;
};

}  // namespace

std::unique_ptr<IRelayLine> OpenUdpLine(std::string host, int port) {
  return std::make_unique<UdpLine>(std::move(host), port);
}

}  // namespace game::relay
