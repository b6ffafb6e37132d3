// Questions about bots and what they need.
#pragma once

#include "simulation/bot/bot_data.h"

namespace game::simulation {

struct AITask;
struct Bot;

// The one that plays for this player or is about to; none without one.
EntityRef TryGetBotRef(const Frame& frame, PlayerRef player);

// The first one that applies now. Without any, one to which nothing is worth anything.
const AIPData::AIPersonality& GetCurrentPersonality(const Frame& frame, const Bot& bot, PlayerRef player);

// Whether nobody captures yet what there is to capture in a region of the influence map.
bool IsConquerorRequired(const Frame& frame, PlayerRef player, std::int32_t regionIndex);

// Whether a bot may give the squad something to do.
bool HasNoTask(const Frame& frame, EntityRef squad);
// For a task that begins now: to be filled in. None of a squad that is gone.
AITask* BeginTask(Frame& frame, EntityRef squad);

}  // namespace game::simulation
