// The entities that stand for players, with their statistics, resources and skills.
#pragma once

#include <optional>

#include "simulation/model/engine.h"

namespace game::simulation {

EntityRef TryGetPlayerAvatarRef(const Frame& frame, PlayerRef player);  // empty before the player's data has come
EntityRef GetOrCreatePlayerAvatar(Frame& frame, PlayerRef player);

// The first player whose data came from this actor of the room, or none.
PlayerRef ActorIdToFirstPlayer(const Frame& frame, std::int32_t actor);

// The place of the map where the squads of the player's team gather, if there is one. The player takes it over.
std::optional<FPVector3> TryGetGlobalRallyPoint(Frame& frame, PlayerRef player);

}  // namespace game::simulation
