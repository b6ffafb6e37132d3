// Orders to move, for one squad or many.
#pragma once

#include <optional>
#include <span>

#include "simulation/squads/squad_orders.h"

namespace game::simulation {

// Several squads arrange themselves around the target and keep together on their way. Empty entries are skipped.
void MoveSquadsGroup(Frame& frame, std::span<const EntityRef> squads, const MoveOrder& order);

// Moves squads that have their places in a group, seen from the target.
void MoveSquads(Frame& frame, std::span<const EntityRef> squads, const MoveOrder& order);

// To the player's place for it; nothing happens without one.
void InvokeRetreat(Frame& frame, PlayerRef player, std::span<EntityRef> squads);

// For a target beside the ground that the squad can walk on: the nearest place there, if one is near.
std::optional<FPVector3> TryCorrectTargetWithNavMesh(const Frame& frame, EntityRef squad, FPVector3 target);

}  // namespace game::simulation
