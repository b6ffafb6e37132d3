// Evaluation of squads and units: their kind, their state and their worth.
#pragma once

#include <span>
#include <string>

#include "platform/lockstep/frame.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {

struct Unit;

// A squad has exactly one type; combinations are neither.
bool IsInfantry(UnitType unitType);
bool IsVehicle(UnitType unitType);
bool IsAllInfantry(const Frame& frame, std::span<const EntityRef> squads);

bool IsRetreating(const Frame& frame, const Squad& squad);
bool IsInCover(const Frame& frame, const Unit& unit);

// The squad's own, or none at all.
std::span<const TargetPriorityData::PriorityData> GetAttackPriorities(const Frame& frame, const Squad& squad);
std::span<const TargetPriorityData::PriorityData> GetRepairPriorities(const Frame& frame, const Squad& squad);

// A component of the squad's leader, if there is one.
template <class T>
const T* GetOfLeader(const Frame& frame, EntityRef squad) {
  const auto* const found = frame.Get<Squad>(squad);
  return found ? frame.Get<T>(found->leader) : nullptr;
}

// Power counts health, armour, weapons and speed; defence only the first two. The dead have none.
FP GetPowerOfUnit(const Frame& frame, EntityRef unit);
FP GetPowerOfSquad(const Frame& frame, EntityRef squad);
EntityRef GetMostPowerfulSquad(const Frame& frame, std::span<const EntityRef> squads);  // the first one of equals
FP GetDefenseOfUnit(const Frame& frame, EntityRef unit);
FP GetDefenseOfSquadLeader(const Frame& frame, EntityRef squad);
FP GetLethalityOfSquad(const Frame& frame, EntityRef squad);

FP GetMaxSpeed(const Frame& frame, EntityRef unit);  // 0 of one that can't move
// The lasting speed of the slowest unit, because groups keep it; FP::kMax without any.
FP GetMinSpeed(const Frame& frame, std::span<const EntityRef> squads);

// The id of a unit's card, by its hash.
std::string GetUnitId(const Frame& frame, std::int32_t hashcode);

}  // namespace game::simulation
