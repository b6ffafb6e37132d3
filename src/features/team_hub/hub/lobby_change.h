#pragma once

#include <cstdint>
#include <string>

#include "protomodel/lobby/lobby.proto.h"

namespace game::team_hub {

// Changes of a team. Where several things have, the earliest of these counts.
enum class LobbyChange : std::uint8_t {
  Stale,
  BecameReady,
  PartnerLeft,
  PartnerJoined,
  PartnerEditedDeck,
  OwnDeckEdited,
  Readiness,
  Other
};

LobbyChange CompareLobbies(const protomodel::lobby::Lobby& before, const protomodel::lobby::Lobby& now,
                           const std::string& ownId);

const protomodel::lobbymember::Member* FindMember(const protomodel::lobby::Lobby& lobby,
                                                  const std::string& id);  // or null

}  // namespace game::team_hub
