// Deaths and their explosions, and units that blow themselves up.
#pragma once

#include "simulation/flow/players.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct ExplosiveData;
struct VoidZoneData;

enum class DeathType : std::int32_t { Default, Explosive };

struct SelfExplosive {
  AssetRef<simulation::ExplosiveData> ExplosiveData;
  Bool32 explodeOnDeath;
  Bool32 explodeOnDisband;
  void Visit(Fields& fields);
};

struct SelfExplosionDelay {
  FP DelaySeconds;  // left
  void Visit(Fields& fields);
};

struct DeathData : Asset {
  simulation::DeathType DeathType = simulation::DeathType::Default;
  bool applyOnlyOnSquadDeath = false;  // once, and not for each unit
  PlayerTarget playerTarget = PlayerTarget::Enemy;

  virtual void ProcessDeath(Frame& frame, PlayerRef player, EntityRef dying) const;
  void Visit(Fields& fields);
};

struct ExplosiveDeathData : DeathData {
  ExplosiveDeathData() { DeathType = simulation::DeathType::Explosive; }
  FP radius;
  FP damage;
  FP armorPierce;
  FP criticalChance;

  void ProcessDeath(Frame& frame, PlayerRef player, EntityRef dying) const override;
  void Visit(Fields& fields);
};

struct ExplosiveData : Asset {
  FP radius;
  bool autoExplode = false;  // when an enemy comes that near
  bool waitForDelay = false;
  FP delay;
  AssetRef<VoidZoneData> viewRangeVoidZoneToSpawnBeforeDestruction;
  std::string Explosion;  // the address of the template that shows it, if any

  FP GetBaseDamageRadius() const { return radius; }
  FP GetDamageRadius(const Frame& frame, EntityRef unit) const;  // with its modifiers
  void Visit(Fields& fields);
};

}  // namespace game::simulation
