// Configuration of covers.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct WeaponData;

struct CoverData : Asset {
  struct Kvp {
    AssetRef<WeaponData> Key;
    FP Value;
    void Visit(Fields& fields);
  };
  AssetRef<EntityPrototype> brokenCover;  // what is left of it
  std::vector<AssetRef<WeaponData>> prohibitedWeapons;
  FP defaultDamageAbsorption;  // the share of damage that it keeps off
  std::vector<Kvp> damageAbsorption;
  std::string MinimapIcon;  // the address of a sprite
  void Visit(Fields& fields);
};

}  // namespace game::simulation
