// The life of squads and their units: health, losses, experience and reinforcement.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct Coverable;
struct CustomHit;
struct Damageable;
struct Squad;

// Sums up the living units. The maximum stays as it is, unless that is asked for too.
void RecalculateValues(const Frame& frame, Squad& squad, bool recalculateMaxHealth);

// Called when a hit is applied: for the unit that was hit and for the one that dealt it.
void ProcessPostDamageAction(Frame& frame, EntityRef unit, const CustomHit& hit, const Damageable& damageable);
void OnDealingDamage(Frame& frame, const CustomHit& hit);

// At most one rank at a time.
void OnGainExperience(Frame& frame, EntityRef squad, FP experience);

// Takes a dead unit out of its squad, which may need a new leader.
void UpdateBeforeUnitDestroy(Frame& frame, EntityRef squad, EntityRef unit);

// Brings back the units that the squad has lost.
void TrySpawnDeadUnits(Frame& frame, EntityRef squad);

// Puts the units of a squad in a cover into its slots.
void ReassignUnitsInCoverSlots(Frame& frame, const Squad& squad, const Coverable& coverable);

}  // namespace game::simulation
