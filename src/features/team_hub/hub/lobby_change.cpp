#include "features/team_hub/hub/lobby_change.h"

#include <algorithm>

#include "protomodel/lobbymember/lobbymember.proto.h"

namespace game::team_hub {

using protomodel::lobby::Lobby;
using protomodel::lobby::LobbyStatus;

const protomodel::lobbymember::Member* FindMember(const Lobby& lobby, const std::string& id) {
  for (const auto& member : lobby.members)
    if (member->id == id) return &*member;
  return nullptr;
}

LobbyChange CompareLobbies(const Lobby& before, const Lobby& now, const std::string& ownId) {
  if (now.modified == before.modified) return LobbyChange::Stale;
  // After a lost line the leader's search may be the first that a member hears of it.
  if (now.status != before.status && (now.status == LobbyStatus::Ready ||
                                      (now.status == LobbyStatus::Searching && before.status < LobbyStatus::Ready)))
    return LobbyChange::BecameReady;
  if (now.members.size() < before.members.size()) return LobbyChange::PartnerLeft;

  auto change = LobbyChange::Other;
  for (const auto& member : now.members) {
    const auto* const earlier = FindMember(before, member->id);
    if (!earlier) return LobbyChange::PartnerJoined;
    if (earlier->status == member->status) continue;
    const auto edited = member->id == ownId ? LobbyChange::OwnDeckEdited : LobbyChange::PartnerEditedDeck;
    change = std::min(change, earlier->status == protomodel::lobbymember::LobbyMemberStatus::EditsDeck
                                  ? edited
                                  : LobbyChange::Readiness);
  }
  return change;
}

}  // namespace game::team_hub
