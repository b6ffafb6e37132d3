// The properties with which the room of a match is made, and which its players read.
#pragma once

namespace game::relay {

inline constexpr const char* kRoomMapNameKey = "MAP-GUID";   // The name of the map's scene.
inline constexpr const char* kTeamIndexKey = "TEAM-INDEX:";  // A player's id follows it. The value is a byte, from 1.

}  // namespace game::relay
