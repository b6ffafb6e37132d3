// The classes of squads. Each squad has exactly one.
#pragma once

#include <cstdint>

namespace game::simulation {

enum class UnitType : std::int32_t {
  Infantry = 1,
  LightVehicle = 2,
  MediumVehicle = 4,
  HeavyVehicle = 8,
  AntiVehicleInfantry = 16,
  AntiPersonnelInfantry = 32,
  ArmoredCar = 64,
  ArtilleryVehicle = 128,
  AntiVehicleArtillery = 256,
  UltraHeavyVehicle = 512,
  Fortification = 1024,
  Infrastructure = 2048,
  NoType = 65536,
};

}  // namespace game::simulation
