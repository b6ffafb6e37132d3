// Sources of buffs: states of units, zones around buildings and units, projectiles.
#pragma once

#include "simulation/buffs/effect.h"
#include "simulation/model/flags.h"

namespace game::simulation {

struct ConditionalBuffsData : Asset {
  enum class BuffType : std::int32_t { None = -1, Retreat, MoveAndAttack, Cover, Units, CapturePoints, Headquarters };
  struct BuffInfo {
    std::vector<Effect> Effects;
    BuffType Type = BuffType::None;
    void Visit(Fields& fields);
  };
  std::vector<BuffInfo> Buffs;
  void Visit(Fields& fields);
};

struct BuffZoneData : Asset {
  FP radius;
  FP timeForLastDamageOrFire;  // seconds without a fight before a squad gets something
  std::vector<Effect> Effects;
  bool selfHealEnabled = false;  // the zone's own entity gets healed too

  FP GetHealRange(const Frame& frame, EntityRef zone) const;       // the radius with what the entity's card adds
  FP GetBuffZoneRadius(const Frame& frame, EntityRef zone) const;  // that one, if it heals; else the plain radius
  void Visit(Fields& fields);
};

struct BuffZone {
  AssetRef<BuffZoneData> assetConf;
  ListRef<EntityRef> unitsInside;
  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

enum class AffectedTargetType : std::int32_t { Infantry = 1, Vehicle = 2, Building = 4 };
constexpr bool IsFlags(AffectedTargetType) { return true; }

struct ProjectileBuffData : Asset {
  FP chance;
  AffectedTargetType affectedTargetTypes{};
  FP duration;
  FP rebuffImmunityDuration;  // for which the target then ignores it
  std::vector<Effect> effects;

  bool IsBuffTriggered(Frame& frame) const;  // draws a random number
  bool IsTargetValidForBuff(const Frame& frame, EntityRef target) const;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
