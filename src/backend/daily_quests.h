// The daily quests as the stand-in backend plays them: new ones every day, which move with the player's battles.
#pragma once

#include <string>

#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {

using protomodel::config::Config;
using protomodel::player::Profile;

void RenewDailyQuests(const Config& config, Profile& profile);  // when the day has changed

// Draws a quest that the player doesn't have, of a kind from 1 to 5. Returns its id; empty when there is none.
std::string AddDailyQuest(int complexity, const Config& config, Profile& profile);

void CountBattle(const protomodel::requests::MatchStatistics& statistics, const protomodel::requests::MatchState& state,
                 const Config& config, Profile& profile);

}  // namespace game
