/*
 * Keeps a room's books: who may enter, who gets a message, and how much the properties take.
 * SizeAfter and SizeAddedBy tell what a change would come to without making it. Change makes it,
 * and NoteWriter must go along with it, because SizeAddedBy looks up each noted key among the
 * properties.
 */
#include "backend/relay/relay_room.h"

#include <algorithm>

#include "net/relay/match_room.h"

namespace game::relay {
namespace {

constexpr std::size_t kMostMembers = 8;

}  // namespace

SizedProperties::Size SizedProperties::SizeAfter(const RelayProperties& changes) const {
  Size size{_values.size(), _bytes};
  for (const auto& [key, value] : changes) {
    if (const auto old = _values.find(key); old != _values.end()) {
      --size.count;
      // The old entry is taken off before the new one is added. If "hp" goes from 4 bytes to 9 in
      // a total of 50, that is 50 - 6 + 11 = 55. A value of none only takes off.
      size.bytes -= key.size() + old->second.Size();
    }
    if (value.IsNone()) continue;
    ++size.count;
    size.bytes += key.size() + value.Size();
  }
  return size;
}

void SizedProperties::Change(const RelayProperties& changes) {
  // Measured before Apply, as it needs the old values.
  _bytes = SizeAfter(changes).bytes;
  Apply(changes, _values);
}

bool RelayServer::Room::IsBackends(const std::string& key) const {
  return fixedKeys.contains(key) || key.starts_with(kProfileKey) ||
         (IsMatchmade() && key.find(kTeamIndexKey) != key.npos);
}

std::map<std::int32_t, RelayServer::Member>::iterator RelayServer::Room::Find(const std::string& userId) {
  return std::ranges::find_if(members, [&](const auto& member) { return member.second.userId == userId; });
}

bool RelayServer::Room::IsForsaken(std::int32_t seat) const {
  const auto isThere = [seat](const auto& one) {
    return one.second.client && std::ranges::count(one.second.seats, seat) > 0;
  };
  // Needs a battle. A member who is inactive doesn't count as there, even if the seat is his.
  return battle->LacksRecord(seat) && std::ranges::none_of(members, isThere);
}

std::optional<JoinCode> RelayServer::Room::RefusalOf(const Client& client, EnterMode mode) {
  // The room exists already when this is asked, so creating it must fail.
  if (mode == EnterMode::Create) return JoinCode::RoomExists;
  if (!version.empty() && version != client.version) return JoinCode::OtherVersion;
  // A known member skips the checks below, so a closed or full room doesn't keep him out. While he
  // is still connected, only a rejoin lets him in.
  if (const auto member = Find(client.userId); member != members.end())
    return member->second.client && mode != EnterMode::Rejoin ? std::optional(JoinCode::AlreadyActive) : std::nullopt;
  // The first rejoin of an invited player counts as his join.
  if (IsMatchmade() && std::ranges::count(invited, client.userId) == 0) return JoinCode::NoSuchRoom;
  if (!IsMatchmade() && mode == EnterMode::Rejoin) return JoinCode::NotAmongInactive;
  // Whoever comes later has no seat, and could only send something to the others.
  if (!options.isOpen || (battle && !IsMatchmade())) return JoinCode::RoomClosed;
  // A limit of 5 stays 5, 20 becomes 8, and 0 means 8. Inactive members take up places too.
  const auto most = options.maxPlayers > 0 ? std::min<std::size_t>(options.maxPlayers, kMostMembers) : kMostMembers;
  return members.size() >= most ? std::optional(JoinCode::RoomFull) : std::nullopt;
}

void RelayServer::Room::Broadcast(const Message& message, const Client* except) const {
  for (const auto& [actor, member] : members)
    if (member.client && member.client != except) member.client->Send(message);
}

void RelayServer::Room::SendToPlayers(const Inputs& inputs, Delivery delivery) const {
  for (const auto& [actor, member] : members)
    if (member.client && member.client->isPlaying) member.client->Send(inputs, delivery);
}

SizedProperties::Size RelayServer::Room::SizeAddedBy(const std::string& userId, const RelayProperties& changes) const {
  RelayProperties added;
  // Relies on every noted key being among the properties, as the found entry is used unchecked.
  for (const auto& [key, writer] : writers)
    if (writer == userId) added.insert(*properties.Values().find(key));
  return SizedProperties(std::move(added)).SizeAfter(changes);
}

void RelayServer::Room::NoteWriter(const std::string& userId, const RelayProperties& changes) {
  for (const auto& [key, value] : changes) {
    // A removed property loses its writer, which keeps that rule.
    if (value.IsNone())
      writers.erase(key);
    else
      writers[key] = userId;
  }
}

std::size_t RelayServer::Room::PropertyBytes() const {
  auto bytes = properties.Bytes();
  // Inactive members count as well, since their properties are kept.
  for (const auto& [actor, member] : members) bytes += member.properties.Bytes();
  return bytes;
}

}  // namespace game::relay
