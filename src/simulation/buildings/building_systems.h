// Systems by which buildings are built and come to their end, and which know where they stand.
#pragma once

#include <utility>

#include "simulation/buildings/building.h"
#include "simulation/combat/signals.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

// Fills in what a player may build.
class BuildingConstructorAddedSystem : public System, public IOnAdded<BuildingConstructor> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, BuildingConstructor& constructor) override;
};

// Puts new sites onto the ground.
class ConstructionsSystemAddAdd : public System, public IOnAdded<ConstructionPoint> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, ConstructionPoint& point) override;
};

// Builds on, and ends the buildings that were destroyed.
class ConstructionsSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Keeps players from cancelling buildings under fire, which would pay the supply back before the enemy destroys them.
class ConstructionCancellationCooldownSystem : public System, public IBattleStateSystem, public ISignalOnDamage {
 public:
  void OnDamage(Frame& frame, EntityRef entity, FP damage) override;
  void Update(Frame& frame) override;
};

// Turns buildings into others.
class BuildingReconstructionSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// A finished building of the player; empty where the data names no prototype.
EntityRef InstantiateBuilding(Frame& frame, AssetRef<BuildingData> buildingData, FPVector3 position,
                              FPQuaternion rotation, PlayerRef player);
// A building whose construction begins now.
EntityRef StartConstruction(Frame& frame, AssetRef<BuildingData> buildingData, FPVector3 position,
                            FPQuaternion rotation, PlayerRef player);

bool IsReconstructing(const Frame& frame, EntityRef building);

// Destroys the building with a hit that nothing survives.
void DestroyBuilding(Frame& frame, EntityRef building);
// Takes it from its site and off the map. Only a headquarters stays, without health.
void RemoveBuilding(Frame& frame, EntityRef building, bool canceledConstruction);

// The first strategic point of another team or, without one, the last of the own.
EntityRef GetStrategicPoint(const Frame& frame, std::int32_t myTeamIdx);
// Returns the positions of the team's and of the enemy's headquarters; a missing one is zero.
std::pair<FPVector3, FPVector3> GetCommandCentersPositions(const Frame& frame, std::int32_t teamIdx);
// The team's headquarters itself; empty before it stands.
EntityRef GetHeadquarterPosition(const Frame& frame, std::int32_t teamIdx);
// The site on which the building stands, or none.
EntityRef TryGetBuildingSpot(const Frame& frame, EntityRef building);
// Null for a player who has no economy yet.
const BuildingConstructor* TryGetBuildingConstructor(const Frame& frame, PlayerRef player);

}  // namespace game::simulation
