#include "net/relay/udp_peer.h"

#include <enet/time.h>

#include <algorithm>
#include <span>

namespace game::relay {
namespace {

// Every network carries as much, with its headers. By default ENet sends more, which tunnels may drop without a word.
constexpr enet_uint32 kLargestDatagram = 1200;

}  // namespace

UdpHost MakeUdpHost(const ENetAddress* address, std::size_t mostPeers) {
  static const bool s_isReady = enet_initialize() == 0;
  UdpHost host(s_isReady ? enet_host_create(address, mostPeers, kChannels, 0, 0) : nullptr, &enet_host_destroy);
  if (host) {
    host->maximumPacketSize = kLargestMessage;
    host->maximumWaitingData = 32 * kLargestMessage;
    host->mtu = kLargestDatagram;
    for (auto& peer : std::span(host->peers, host->peerCount)) peer.mtu = kLargestDatagram;
  }
  return host;
}

void Tune(ENetPeer& peer) {
  // ENet's timeout counts for a single packet, which is sent again at doubling intervals, and so ends lines that are
  // alive. Both ends count the silence themselves.
  constexpr enet_uint32 kTimeout = 120'000;
  enet_peer_timeout(&peer, 0, kTimeout, kTimeout);
  // By default ENet drops unreliable packets at the sender whenever the round trip grows.
  enet_peer_throttle_configure(&peer, ENET_PEER_PACKET_THROTTLE_INTERVAL, ENET_PEER_PACKET_THROTTLE_SCALE, 0);
}

void RepeatSteadily(ENetPeer& peer) {
  constexpr enet_uint32 kShortest = 50;  // milliseconds
  const auto longest = std::max(kShortest, peer.roundTripTime + 4 * peer.roundTripTimeVariance);
  auto& sent = peer.sentReliableCommands;
  for (auto* entry = enet_list_begin(&sent); entry != enet_list_end(&sent); entry = enet_list_next(entry)) {
    auto& command = *reinterpret_cast<ENetOutgoingCommand*>(entry);
    // Large messages are left alone: they may have been slow rather than lost.
    const auto kind = command.command.header.command & ENET_PROTOCOL_COMMAND_MASK;
    if (kind != ENET_PROTOCOL_COMMAND_SEND_RELIABLE || command.roundTripTimeout <= longest) continue;
    command.roundTripTimeout = longest;
    const auto due = command.sentTime + longest;
    if (ENET_TIME_LESS(due, peer.nextTimeout)) peer.nextTimeout = due;
  }
}

UdpPacket MakePacket(std::string_view message, Delivery delivery) {
  const auto flags = delivery == Delivery::Unreliable ? ENET_PACKET_FLAG_UNSEQUENCED : ENET_PACKET_FLAG_RELIABLE;
  return {enet_packet_create(message.data(), message.size(), flags), &enet_packet_destroy};
}

void SendPacket(ENetPeer& peer, UdpPacket packet) {
  const enet_uint8 channel = packet->flags & ENET_PACKET_FLAG_RELIABLE ? 0 : 1;
  if (enet_peer_send(&peer, channel, packet.get()) == 0) static_cast<void>(packet.release());  // ENet owns it now.
}

}  // namespace game::relay
