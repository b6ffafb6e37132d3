// Formations, in which squads that move together arrange themselves.
#pragma once

#include <span>
#include <vector>

#include "simulation/movement/formation_data.h"

namespace game::simulation {

// Places of squads around (0, 0), where their leader stands, with y ahead.
FormationType GetFormationType(std::size_t squadsCount);
void GenerateFormation(FormationType type, FP distanceBetweenSquads, std::span<FPVector2> places);
// Cells around (0, 0), from the inside to the outside.
FPVector2 GetPositionInSpiral(std::int32_t n);
// A place in front of and beside a squad that looks `forward`, turned to the map's axes.
FPVector2 TurnedTo(FPVector2 forward, FPVector2 place);

// Chooses one of the places, of which there are enough, for each position: no position has a nearer place whose owner
// is farther from it.
void MatchPlaces(std::span<const FPVector2> positions, std::span<const FPVector2> places,
                 std::vector<std::size_t>& placeOf);

// Gives the squads of a group their places around its leader: on ground where he can walk, as far as there is any.
void CreateFormation(Frame& frame, EntityRef leader, std::span<const EntityRef> squads, FPVector2 target);

// Gives squads places around the target so that they keep their places to each other, and makes groups of those that
// are near each other.
void CreateCustomFormation(Frame& frame, std::span<const EntityRef> squads, FPVector2 target);

// Groups squads that have no formation yet, and gives each group one.
void InitSquadsGroup(Frame& frame, std::span<const EntityRef> squads, FPVector2 target);

}  // namespace game::simulation
