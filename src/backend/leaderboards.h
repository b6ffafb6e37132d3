// The leaderboards of sprints: the accounts by their points, with made-up rivals beside them.
#pragma once

#include <optional>

#include "backend/players.h"

namespace protomodel::leaderboard {
struct LeaderboardStatus;
}

namespace game {

// `key` names leaderboard and sprint, "id|eventId". The player has no place before he has the points to enter.
protomodel::leaderboard::LeaderboardStatus StatusOf(const std::string& key, const Player& player, const Config& config,
                                                    const std::map<std::string, Player>& players);

// Whether the id is a made-up rival's, who is never online and answers no invitation.
bool IsRival(const std::string& id);
// The profile of a rival, which is much like the player's own. Nullopt when the id isn't a rival's.
std::optional<Profile> RivalProfile(const std::string& id, const Profile& like);

// Sends a parcel with the place and its rewards for each sprint that ends now. Comes before the sprints go.
void PayLeaderboards(Player& player, const Config& config, const std::map<std::string, Player>& players);

}  // namespace game
