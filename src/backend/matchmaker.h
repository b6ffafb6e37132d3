// Puts the players who search into matches.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "backend/answers.h"
#include "net/relay/relay_value.h"

namespace game {

// The profile that the others in the battle trust, whatever the player's own device says. Empty for a deck that nobody
// can fight with.
RelayValue BattleProfileOf(const Profile& profile, const Config& config);

// Everybody who searches has a battle profile.
struct Matchmaker {
  using OpenRoom =
      std::function<void(std::string name, std::vector<std::string> playerIds, RelayProperties properties)>;

  // A full match starts when its first player has searched for the shortest time. After the longest time it starts with
  // those who came, and the clients seat bots; a player who is still alone is told that his search has timed out.
  void StartBattles(Players& players) const;

  const Config& config;
  Push push;
  OpenRoom openRoom;
  std::chrono::milliseconds shortestSearch;
  std::chrono::milliseconds longestSearch;
};

}  // namespace game
