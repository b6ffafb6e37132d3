// Packages of supply that appear on the map.
#pragma once

#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

// Sets up the places of the map, with the packages that are there from the start.
class ResourcePackagePointsSystemAdd : public System, public IOnAdded<ResourcePackagePointsManager> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, ResourcePackagePointsManager& manager) override;
};

// Forgets who stood at a package during the last tick.
class ResourcePackagePointConquerorClearSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Puts new packages onto the map, on the side of the team that is behind.
class ResourcePackagePointsSpawnSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Lets squads take packages, which pay every player of their team.
class ResourcePackagePointsConquerSystem : public System, public IBattleStateSystem, public ISignalOnTrigger3D {
 public:
  void OnTrigger3D(Frame& frame, EntityRef trigger, EntityRef other) override;
  void Update(Frame& frame) override;
};

EntityRef CreateResourcePackage(Frame& frame, AssetRef<EntityPrototype> prototype, const Transform3D& place,
                                const ResourcePackagePoint& package);

}  // namespace game::simulation
