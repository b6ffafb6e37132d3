/*
 * Runs a relay server over ENet on a thread of its own. Each round of that thread polls the host
 * once, runs the actions other threads posted, hands network events to the server, drops clients
 * that read too slowly, updates the server and flushes. The server answers through a pair of
 * callbacks bound to one peer and its connection entry. Once the thread has started, only that
 * thread touches the server, so other threads must go through the posting queue.
 */
#include "backend/relay/udp_relay.h"

#include <arpa/inet.h>

#include <mutex>
#include <thread>
#include <utility>

#include "net/relay/udp_peer.h"
#include "platform/core/call_safely.h"
#include "platform/core/format.h"

namespace game::relay {
namespace {

using Clock = std::chrono::steady_clock;

constexpr std::size_t kMostClients = 256;
constexpr std::size_t kMostOfOneMachine = kMostClients / 4;  // It leaves room for others.
constexpr std::size_t kMostUnreadBytes = 1 << 20;
constexpr enet_uint32 kBusyPollMilliseconds = 2;
constexpr enet_uint32 kIdlePollMilliseconds = 20;

// The relay's state beside one of ENet's peers.
struct Connection {
  RelayServer::ClientId id = 0;  // 0 while the relay knows no client there.
  // Rises when a reliable packet is made for sending and falls when ENet frees it; unreliable
  // packets don't count.
  std::size_t unreadBytes = 0;
};

// ENet frees a reliable packet when the client has acknowledged it.
void CountUntilRead(ENetPacket& packet, Connection& connection) {
  connection.unreadBytes += packet.dataLength;
  packet.userData = &connection;
  packet.freeCallback = [](ENetPacket* freed) {
    static_cast<Connection*>(freed->userData)->unreadBytes -= freed->dataLength;
  };
}

}  // namespace

class UdpRelay::Implementation {
 public:
  Implementation(int port, RelayServer::FindSecret findSecret, const std::string& address)
      : _server(std::move(findSecret)) {
    ENetAddress own{.port = static_cast<enet_uint16>(port)};
    const bool isAddress = inet_pton(AF_INET, address.c_str(), &own.host) == 1;
    if (isAddress) _host = MakeUdpHost(&own, kMostClients);
    if (!isAddress || (!_host && errno == EADDRNOTAVAIL))
      throw InvalidOperationException(Format("{0} is no address of this machine.", address));
    if (!_host) throw InvalidOperationException(Format("The relay can't have port {0} of {1}.", port, address));
    // ENet refuses further peers from one IP address beyond this count, here 256 / 4 = 64.
    _host->duplicatePeers = kMostOfOneMachine;
    _thread = std::jthread([this](const std::stop_token& end) {
      while (!end.stop_requested()) CallSafely([this] { Serve(); });
      CallSafely([this] { SayGoodbye(); });
    });
  }

  int Port() const { return _host->address.port; }

  void Post(std::function<void(RelayServer&)> action) {
    const std::lock_guard lock(_mutex);
    _posts.push_back(std::move(action));
  }

 private:
  void Serve() {
    for (std::size_t i = 0; i < kMostClients; ++i)
      if (_host->peers[i].state == ENET_PEER_STATE_CONNECTED) RepeatSteadily(_host->peers[i]);
    ENetEvent event;
    int got = enet_host_service(_host.get(), &event,
                                _host->connectedPeers > 0 ? kBusyPollMilliseconds : kIdlePollMilliseconds);
    // The lock is already released here, so an action may itself post; that new action runs in the
    // next round.
    for (const auto& action : TakePosts()) action(_server);
    // The first event came from the service call; the check then takes those already queued,
    // without waiting.
    for (; got > 0; got = enet_host_check_events(_host.get(), &event)) Handle(event);
    for (std::size_t i = 0; i < kMostClients; ++i) {
      if (_connections[i].unreadBytes <= kMostUnreadBytes) continue;
      // The server must hear of it here, because ENet raises no disconnect event after an
      // immediate disconnect. Exactly 1048576 unread bytes still pass; one more ends the
      // connection.
      _server.Disconnect(_connections[i].id);
      enet_peer_disconnect_now(&_host->peers[i], 0);
    }
    _server.Update(Clock::now().time_since_epoch());
    enet_host_flush(_host.get());
  }

  void SayGoodbye() {
    constexpr auto kLongestWait = std::chrono::milliseconds(500);
    _server.SendAllAway();
    ENetEvent event;
    // Servicing goes on so that goodbyes get out and are acknowledged, but silent clients can't
    // hold up the shutdown beyond 500 ms.
    for (const auto latest = Clock::now() + kLongestWait; _host->connectedPeers > 0 && Clock::now() < latest;)
      if (enet_host_service(_host.get(), &event, kBusyPollMilliseconds) > 0 && event.type == ENET_EVENT_TYPE_RECEIVE)
        enet_packet_destroy(event.packet);
  }

  std::vector<std::function<void(RelayServer&)>> TakePosts() {
    const std::lock_guard lock(_mutex);
    return std::exchange(_posts, {});
  }

  void Handle(const ENetEvent& event) {
    auto& peer = *event.peer;
    // Peers and connections share their index, so the event of peers[3] belongs to
    // _connections[3].
    auto& connection = _connections[&peer - _host->peers];
    if (event.type == ENET_EVENT_TYPE_RECEIVE) {
      const UdpPacket packet(event.packet, &enet_packet_destroy);
      _server.Receive(connection.id, BytesOf(*packet));
    } else if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
      _server.Disconnect(connection.id);
    } else {
      Tune(peer);
      connection.id = _server.Connect(LineTo(peer, connection));
    }
  }

  static RelayServer::Line LineTo(ENetPeer& peer, Connection& connection) {
    const auto send = [&peer, &connection](const std::string& message, Delivery delivery) {
      auto packet = MakePacket(message, delivery);
      if (delivery == Delivery::Reliable) CountUntilRead(*packet, connection);
      SendPacket(peer, std::move(packet));
    };
    const auto close = [&peer, &connection] {
      constexpr enet_uint32 kLongestGoodbye = 1000;  // A silent client doesn't keep its peer for longer.
      connection.id = 0;
      // A peer that is already leaving or gone needs no second goodbye.
      if (peer.state != ENET_PEER_STATE_CONNECTED) return;
      enet_peer_timeout(&peer, 0, kLongestGoodbye, kLongestGoodbye);
      // Packets queued earlier still go out first. The disconnect event that follows finds the id
      // already 0.
      enet_peer_disconnect_later(&peer, 0);
    };
    return {send, close};
  }

  std::vector<Connection> _connections{kMostClients};  // They outlast the host, whose packets point to them.
  UdpHost _host{nullptr, &enet_host_destroy};
  RelayServer _server;
  std::mutex _mutex;
  std::vector<std::function<void(RelayServer&)>> _posts;
  // Declared last, so it is destroyed first: it requests the stop and joins while everything the
  // thread uses still exists.
  std::jthread _thread;
};

UdpRelay::UdpRelay(int port, RelayServer::FindSecret findSecret, const std::string& address)
    : _implementation(std::make_unique<Implementation>(port, std::move(findSecret), address)) {}

UdpRelay::~UdpRelay() = default;

int UdpRelay::Port() const { return _implementation->Port(); }

void UdpRelay::Post(std::function<void(RelayServer&)> action) { _implementation->Post(std::move(action)); }

}  // namespace game::relay
