// The leaderboards of sprints: the accounts by their points, with made-up rivals beside them.
#pragma once

#include "backend/players.h"

namespace game {

// `key` names leaderboard and sprint, "id|eventId". The player has no place before he has the points to enter.
protomodel::leaderboard::LeaderboardStatus StatusOf(const std::string& key, const Player& player, const Config& config,
                                                    const std::map<std::string, Player>& players);

// Sends a parcel with the place and its rewards for each sprint that ends now. Comes before the sprints go.
void PayLeaderboards(Player& player, const Config& config, const std::map<std::string, Player>& players);

}  // namespace game
