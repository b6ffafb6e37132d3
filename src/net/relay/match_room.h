// The properties with which the room of a match is made, and which its players read.
#pragma once

#include "net/relay/relay_value.h"

namespace game::relay {

inline constexpr const char* kRoomMapNameKey = "MAP-GUID";  // The name of the map's scene.
// A player's id follows it. The value is what he brings into the battle, as the backend knows it.
inline constexpr const char* kProfileKey = "PROFILE:";
inline constexpr const char* kTeamIndexKey = "TEAM-INDEX:";  // A player's id follows it. The value is a byte, from 1.

// An empty value for a missing key.
inline const RelayValue& ValueOf(const RelayProperties& properties, const std::string& key) {
  static const RelayValue s_none;
  const auto found = properties.find(key);
  return found == properties.end() ? s_none : found->second;
}

}  // namespace game::relay
