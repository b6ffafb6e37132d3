#pragma once

#include <cstdint>
#include <string>

namespace protomodel::player {
enum class PlayerStatus : std::int32_t;
struct IProfile;
}  // namespace protomodel::player

namespace game::friends {

// A player's activity, in one line.
std::string GetOnlineStatusText(protomodel::player::PlayerStatus status, const protomodel::player::IProfile& profile);

// Whether the player is seen as a subscriber: others may have hidden it.
bool ShowsSubscription(const protomodel::player::IProfile& profile);

}  // namespace game::friends
