// Places that hurt or frighten those who enter them: fire, smoke, gas.
#pragma once

#include "simulation/buffs/effect.h"
#include "simulation/flow/players.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct VoidZoneData;

struct VoidZone {
  AssetRef<VoidZoneData> assetConf;
  EntityRef shooterRef;
  FP activationTime;  // the battle's clock
  FP lifetime;
  FP damage;             // of each hit
  FP currentPeriodTime;  // since the last hit
  void Visit(Fields& fields);
};

// Becomes a zone after a time.
struct VoidZoneDelaySpawn {
  AssetRef<VoidZoneData> assetConf;
  EntityRef shooterRef;
  FPVector3 position;
  FP damageModifier;
  FP delay;
  FP lifetime;
  void Visit(Fields& fields);
};

// Becomes a zone if the victim dies in this tick.
struct VoidZoneOnDeathSpawn {
  AssetRef<VoidZoneData> dataAssetRef;
  EntityRef shooterRef;
  EntityRef victimRef;
  FPVector3 position;
  FP damageModifier;
  FP lifetime;
  PlayerRef playerRef;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// The effect of a zone on an entity inside it, as it was when the entity came in.
struct VoidZoneHit {
  EntityRef zoneRef;
  EntityRef shooterRef;
  FP damage;
  void Visit(Fields& fields);
};

struct VoidZoneHitsKeeper {
  DictionaryRef<EntityRef, VoidZoneHit> hitsDict;  // by zone
  void Visit(Fields& fields);
};

struct VoidZoneVictimKeeper {
  DictionaryRef<EntityRef, VoidZoneHitsKeeper> victimsDict;
  void Visit(Fields& fields);
};

struct VoidZoneData : Asset {
  AssetRef<EntityPrototype> voidZonePrototype;
  FP radius;
  FP lifetime;
  FP spawnDelay;
  AssetRef<EntityPrototype> voidZoneDelaySpawnPrototype;
  PlayerTarget playerTarget = PlayerTarget::Enemy;
  bool ignoreNearbyZoneCheckOnSpawn = false;
  bool castFear = false;  // squads flee
  void Visit(Fields& fields);
};

struct DamagingVoidZoneData : VoidZoneData {
  FP damage;
  FP period;  // seconds between two hits
  FP armorPierce;
  FP criticalChance;
  EffectType effectType = EffectType::None;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
