// Configuration of skills.
#pragma once

#include "simulation/buffs/effect.h"
#include "simulation/flow/players.h"
#include "simulation/model/values.h"
#include "simulation/skills/general.h"
#include "simulation/weapons/projectile.h"

namespace game::simulation {

struct SkillZoneCircle {
  FP radius;
  void Visit(Fields& fields);
};

struct SkillZoneRectangle {
  FP width;
  FP length;
  void Visit(Fields& fields);
};

// On the ground, around the place that was aimed at.
struct SkillZone {
  enum class Shape : std::int32_t { None, CIRCLE, RECTANGLE };
  using enum Shape;

  Shape Field = None;  // which of the two counts
  SkillZoneCircle Circle;
  SkillZoneRectangle Rectangle;

  // A circle lies around the aimed place, and without end when its radius is negative. A rectangle begins there and
  // reaches ahead in the aimed direction, whatever the heights.
  bool IsInside(const SkillInput& input, FPVector3 point) const;
  void Visit(Fields& fields);
};

struct SkillBuffsData : Asset {
  enum class BuffType : std::int32_t {
    None,
    Cover,
    Units,
    ResourceGenerators,
    Recruiter,
    OnlyCaster,
    CapturePointTarget,
  };
  struct BuffInfo {
    FP duration;  // 0 for that of the skill
    std::vector<Effect> effects;
    BuffType type = BuffType::None;  // what gets it
    PlayerTarget target = PlayerTarget::Enemy;
    FP delay;
    void Visit(Fields& fields);
  };
  std::vector<BuffInfo> buffs;
  void Visit(Fields& fields);
};

// A skill of a general or a squad. What the numbers mean depends on the type.
struct SkillData : Asset {
  enum class TargetType : std::int32_t { None, Aim, CapturePointsSelectableAll, CarpetBombing };
  struct UnitInfo {
    MetaConnector metaConnector;
    std::int32_t amount = 0;
    void Visit(Fields& fields);
  };
  struct ProjectileInfo {
    FP damage;
    FP damageArmorPierce;
    FP criticalChance;
    FP DropHeight;  // 0 for 30
    FP Angle;       // above the ground, in radians; 0 falls straight down
    FP Velocity;
    simulation::ProjectileData projectileData;
    AssetRef<EntityPrototype> projectile;
    void Visit(Fields& fields);
  };

  MetaConnector id;
  SkillType type{};       // "skillType" in data
  std::int32_t cost = 0;  // battle points
  TargetType targetType = TargetType::None;
  FP cooldown;  // seconds, as all times
  FP duration;
  bool durationModifableByLevel = false;
  FP period;  // between two strikes
  FP value;
  FP multiplier;
  bool affectHQMode = false;
  std::vector<UnitInfo> units;
  ProjectileInfo projectileInfo;
  SkillZone Zone;
  bool ignoreRandomPositionInRadius = false;
  FP timeInOutInSec;
  std::vector<SkillBuffsData::BuffInfo> buffs;
  std::vector<std::int32_t> values;  // by tier, from the first one on
  bool separatedZoneShowTime = false;
  FP zoneShowTime;
  AssetRef<VoidZoneData> voidZoneDataRef;
  bool voidZoneDamageModifableByLevel = false;
  bool IgnoreAlreadyAffectedPoints = false;
  AssetRef<EntityPrototype> EntityPrototypeRefToSpawn;
  FP CastSeconds;

  struct LeveledDuration {
    FP seconds;
    FP modifier;  // that is in it, and applies to the skill's buffs
  };
  LeveledDuration GetDuration(const Frame& frame, PlayerRef player) const;
  // The skill's gain by its level, for the player who owns the entity.
  FP GetModifier(const Frame& frame, EntityRef entity) const;
  void Visit(Fields& fields);
};

enum class PassiveSkillType : std::int32_t {
  None,
  IncreaseHealth,
  IncreaseDamage,
  GeneralIncreaseHealth,
  GeneralIncreaseHealthLesser,
  GeneralIncreaseDamage,
  GeneralIncreaseDamageLesser,
  GeneralVersatiliness,
  GeneralIncreaseByTeampointsHeld,
  GeneralIncreaseMoveSpeed,
};

struct SkillPassiveData : Asset {
  MetaConnector id;
  PassiveSkillType type = PassiveSkillType::None;  // likewise
  std::vector<Effect> effects;
  std::int32_t TeamPointsCap = 0;
  void Visit(Fields& fields);
};

// All skills of the game.
struct SkillsContainer : Asset {
  struct SkillInfo {
    MetaConnector skillConnector;
    AssetRef<SkillData> refSkillData;
    void Visit(Fields& fields);
  };
  struct PassiveSkillInfo {
    MetaConnector skillConnector;
    AssetRef<SkillPassiveData> refSkillData;
    void Visit(Fields& fields);
  };
  std::vector<SkillInfo> info;
  std::vector<PassiveSkillInfo> passiveSkillInfo;
  std::string Path;  // a note of its authors

  // Returns the data of the first entry with this id hash, or an empty reference.
  AssetRef<SkillData> TryGetSkillData(std::int32_t idHashcode) const;
  AssetRef<SkillPassiveData> TryGetPassiveSkillData(std::int32_t idHashcode) const;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
