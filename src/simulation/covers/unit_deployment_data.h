// Configuration of deployment modes.
#pragma once

#include "platform/lockstep/physics/physics_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Forward declarations are enough here, since the modes hold only AssetRefs to these types. Code
// that reads the data behind a reference needs the full definition.
struct DamageableData;
struct MovableData;
struct TurretData;
struct UnitData;
struct ViewRangeData;
struct WeaponData;

// Going back applies defaultMode in the same way as deploying applies deployedMode; no earlier
// state is kept. Whatever deployedMode replaces must therefore be named in defaultMode too, or it
// stays replaced.
struct UnitDeploymentData : Asset {
  struct WeaponSettings {
    std::uint8_t weaponIndex = 0;  // in the unit's list
    bool disabled = false;
    AssetRef<WeaponData> weaponDataRef;
    AssetRef<TurretData> turretDataRef;
    void Visit(Fields& fields);
  };
  struct MovementSettings {
    bool disabled = false;
    AssetRef<MovableData> movableDataRef;
    void Visit(Fields& fields);
  };
  struct EntityToSpawn {
    AssetRef<EntityPrototype> entityPrototypeRefToSpawn;
    FPVector3 offset;  // in the unit's space
    void Visit(Fields& fields);
    // Comparison with a default object is how the spawn code sees that nothing is to be spawned.
    friend bool operator==(const EntityToSpawn&, const EntityToSpawn&) = default;
  };
  // For a unit that changes by itself.
  struct AutoDeployRequirements {
    FP deployCooldown;
    bool requiredMaxHealth = false;
    void Visit(Fields& fields);
  };
  // What isn't set stays as it was.
  struct Mode {
    AssetRef<UnitData> unitDataAssetRef;
    std::vector<WeaponSettings> weaponsSettings;
    MovementSettings movementSettings;
    AssetRef<ViewRangeData> viewRangeDataRef;
    AssetRef<DamageableData> damageableDataRef;
    EntityToSpawn entityToSpawnData;
    ShapeConfig shapeConfig;
    // Has an effect only when weaponsSettings isn't empty, and then reloads all weapons of the
    // unit.
    bool instantReloadAfterDeployment = false;
    // Read from the mode that the unit would change to.
    bool isManualDeployEnabled = false;
    AutoDeployRequirements requirements;
    void Visit(Fields& fields);
  };
  FP deploymentTimeSeconds;
  Mode defaultMode;
  Mode deployedMode;
  bool canRetreatWhileDeployed = false;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
