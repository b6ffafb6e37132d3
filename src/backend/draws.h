// Draws and gachas. Each opening draws by chance; after a number of them the best reward is certain.
#pragma once

#include "backend/rewards.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"

namespace game {

// Chooses the items that the player's running draws feature. A draw that has just begun takes them over from the last
// one of its type, with the openings since the main reward.
void FeatureItems(const Config& config, Profile& profile);
// The items among which the player may choose one more to be featured.
ItemTokens SelectableItems(const protomodel::events::DrawConfig& draw, const protomodel::events::InGameEvent& event,
                           const Config& config);

// Both carry out one opening, and return what the player has gained.
ItemTokens OpenDraw(const protomodel::events::DrawConfig& draw, protomodel::events::InGameEvent& event,
                    const Config& config, Profile& profile);
ItemTokens OpenGacha(const protomodel::events::GachaConfig& gacha, protomodel::events::InGameEvent& event,
                     const Config& config, Profile& profile);

}  // namespace game
