// How buildings are built, and where the headquarters stand.
#pragma once

#include <utility>

#include "platform/lockstep/system.h"
#include "simulation/combat/building.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Fills in what a player may build.
class BuildingConstructorAddedSystem : public System, public IOnAdded<BuildingConstructor> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, BuildingConstructor& constructor) override;
};

// Puts new sites onto the ground.
class ConstructionsSystemAddAdd : public System {};

// Builds on, and ends the buildings that were destroyed.
class ConstructionsSystem : public System, public IBattleStateSystem {};

class ConstructionCancellationCooldownSystem : public System, public IBattleStateSystem {};

// Turns buildings into others.
class BuildingReconstructionSystem : public System {};

// A finished building of the player; none where the data names no prototype.
EntityRef InstantiateBuilding(Frame& frame, AssetRef<BuildingData> buildingData, FPVector3 position,
                              FPQuaternion rotation, PlayerRef player);

// Of the team and of the other one; zero where there is none.
std::pair<FPVector3, FPVector3> GetCommandCentersPositions(const Frame& frame, std::int32_t teamIdx);

// None of a player who has no economy yet.
const BuildingConstructor* TryGetBuildingConstructor(const Frame& frame, PlayerRef player);

}  // namespace game::simulation
