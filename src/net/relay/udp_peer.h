// Hosts, peers and packets of ENet, as both ends of a line use them.
#pragma once

#include <enet/enet.h>

#include <memory>
#include <string_view>

#include "net/relay/relay_messages.h"

namespace game::relay {

using UdpHost = std::unique_ptr<ENetHost, decltype(&enet_host_destroy)>;
using UdpPacket = std::unique_ptr<ENetPacket, decltype(&enet_packet_destroy)>;

inline constexpr std::size_t kChannels = 2;

// A client has no address of its own. Returns null when the socket can't be made.
UdpHost MakeUdpHost(const ENetAddress* address, std::size_t mostPeers);
void Tune(ENetPeer& peer);
// ENet waits twice as long before each repeat of a lost packet, so that a gap in the line would last twice as long for
// the battle. This keeps the time between the repeats of small messages steady. Both ends call it before each service.
void RepeatSteadily(ENetPeer& peer);

UdpPacket MakePacket(std::string_view message, Delivery delivery);
void SendPacket(ENetPeer& peer, UdpPacket packet);
inline std::string_view BytesOf(const ENetPacket& packet) {
  return {reinterpret_cast<const char*>(packet.data), packet.dataLength};
}

}  // namespace game::relay
