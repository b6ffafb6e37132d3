// Questions about bots and what they need.
#pragma once

#include "simulation/bot/bot_data.h"

namespace game::simulation {

struct AITask;
struct Bot;

// The bot that plays for this player, or is about to; empty without one.
EntityRef TryGetBotRef(const Frame& frame, PlayerRef player);

// The bot's first personality that applies now. Without any, a default one, which values nothing.
const AIPData::AIPersonality& GetCurrentPersonality(const Frame& frame, const Bot& bot, PlayerRef player);

// Whether the region has something to capture and no squad of the team was sent to hold it.
bool IsConquerorRequired(const Frame& frame, PlayerRef player, std::int32_t regionIndex);

// Whether a bot may give the squad something to do.
bool HasNoTask(const Frame& frame, EntityRef squad);
// Begins a new task, which the caller fills in. Null when the squad is gone.
AITask* BeginTask(Frame& frame, EntityRef squad);

}  // namespace game::simulation
