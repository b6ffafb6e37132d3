/*
 * Turns the configuration of skills into answers about one use of them. A lookup by id hash yields
 * an asset reference, the asset tells how long the skill lasts for a given player, and its zone
 * tells whether a point on the map is covered by an aim. GetDuration takes its factor from
 * GetModifier, which passes the skill's own id hash to the lookup of the player's levels. The
 * Visit methods tie the names used in the data to the fields, so a key changed here no longer
 * matches existing data.
 */
#include "simulation/skills/skill_data.h"

#include "platform/core/fields.h"
#include "simulation/flow/avatars.h"
#include "simulation/skills/skill_lookup.h"

namespace game::simulation {
namespace {

// Scans from the front, so of two entries with the same hash the later one is never reached. The
// return type follows the entry's refSkillData, which lets active and passive skills share the
// search.
template <class Info>
auto FindSkill(const std::vector<Info>& skills, std::int32_t idHashcode) -> decltype(Info::refSkillData) {
  for (const auto& skill : skills)
    if (skill.skillConnector.idHashcode == idHashcode) return skill.refSkillData;
  return {};
}

}  // namespace

// The aimed place and direction come from the input, while the zone holds only sizes, so one asset
// serves all casts.
bool SkillZone::IsInside(const SkillInput& input, FPVector3 point) const {
  switch (Field) {
    case None: return false;
    // The sign is tested first because squaring would lose it: -1 would otherwise act as a radius
    // of 1. Heights count here, so with radius 5 a point 5 away on the ground is inside (25 <=
    // 25), but not when it is also 1 higher (26).
    case CIRCLE: return Circle.radius < 0 || SquaredDistance(input.position, point) <= Circle.radius * Circle.radius;
    case RECTANGLE: {
      // Needed so that the two products below are distances: with a direction of (2, 0) both would
      // come out doubled.
      const auto forward = input.direction.Normalized();
      const auto way = (point - input.position).XZ();
      const auto along = Dot(way, forward);
      // The width is split to both sides, the length runs only ahead. With width 10 and length 20,
      // a point 20 ahead and 5 aside is just inside.
      return 0 <= along && along <= Rectangle.length && Abs(Cross(way, forward)) <= Rectangle.width / 2;
    }
  }
  return false;
}

SkillData::LeveledDuration SkillData::GetDuration(const Frame& frame, PlayerRef player) const {
  // These two types grow with the level even when their data doesn't set the flag.
  const bool isLeveled =
      durationModifableByLevel || type == SkillType::ImmortalityGlobal || type == SkillType::BuffsApply;
  const auto avatar = isLeveled ? TryGetPlayerAvatarRef(frame, player) : EntityRef();
  // Without an avatar, or for a skill that doesn't grow, the factor is 1. With a modifier of 1.5,
  // 8 seconds become 12, and the 1.5 is returned too so that it can be applied to buffs with
  // durations of their own.
  const auto modifier = avatar ? GetModifier(frame, avatar) : FP(1);
  return {duration * modifier, modifier};
}

FP SkillData::GetModifier(const Frame& frame, EntityRef entity) const {
  return GetSkillModifier(frame, entity, id.idHashcode);
}

AssetRef<SkillData> SkillsContainer::TryGetSkillData(std::int32_t idHashcode) const {
  return FindSkill(info, idHashcode);
}

AssetRef<SkillPassiveData> SkillsContainer::TryGetPassiveSkillData(std::int32_t idHashcode) const {
  return FindSkill(passiveSkillInfo, idHashcode);
}

void SkillZoneCircle::Visit(Fields& fields) { fields("radius", radius); }

void SkillZoneRectangle::Visit(Fields& fields) {
  fields("width", width);
  fields("length", length);
}

// Both shapes are visited whatever Field says; only IsInside chooses between them.
void SkillZone::Visit(Fields& fields) {
  fields("Field", Field);
  fields("Circle", Circle);
  fields("Rectangle", Rectangle);
}

void SkillBuffsData::BuffInfo::Visit(Fields& fields) {
  fields("duration", duration);
  fields("effects", effects);
  fields("type", type);
  fields("target", target);
  fields("delay", delay);
}

void SkillBuffsData::Visit(Fields& fields) { fields("buffs", buffs); }

void SkillData::UnitInfo::Visit(Fields& fields) {
  fields("metaConnector", metaConnector);
  fields("amount", amount);
}

void SkillData::ProjectileInfo::Visit(Fields& fields) {
  fields("damage", damage);
  fields("damageArmorPierce", damageArmorPierce);
  fields("criticalChance", criticalChance);
  fields("DropHeight", DropHeight);
  fields("Angle", Angle);
  fields("Velocity", Velocity);
  fields("projectileData", projectileData);
  fields("projectile", projectile);
}

void SkillData::Visit(Fields& fields) {
  fields("id", id);
  // An asset's "type" already names its class in the data, as in "type": "SkillData", so the kind
  // of skill needs a key of its own.
  fields("skillType", type);
  fields("cost", cost);
  fields("targetType", targetType);
  fields("cooldown", cooldown);
  fields("duration", duration);
  fields("durationModifableByLevel", durationModifableByLevel);
  fields("period", period);
  fields("value", value);
  fields("multiplier", multiplier);
  fields("affectHQMode", affectHQMode);
  fields("units", units);
  fields("projectileInfo", projectileInfo);
  fields("Zone", Zone);
  fields("ignoreRandomPositionInRadius", ignoreRandomPositionInRadius);
  fields("timeInOutInSec", timeInOutInSec);
  fields("buffs", buffs);
  fields("values", values);
  fields("separatedZoneShowTime", separatedZoneShowTime);
  fields("zoneShowTime", zoneShowTime);
  fields("voidZoneDataRef", voidZoneDataRef);
  fields("voidZoneDamageModifableByLevel", voidZoneDamageModifableByLevel);
  fields("IgnoreAlreadyAffectedPoints", IgnoreAlreadyAffectedPoints);
  fields("EntityPrototypeRefToSpawn", EntityPrototypeRefToSpawn);
  fields("CastSeconds", CastSeconds);
}

void SkillPassiveData::Visit(Fields& fields) {
  fields("id", id);
  fields("skillType", type);
  fields("effects", effects);
  fields("TeamPointsCap", TeamPointsCap);
}

void SkillsContainer::SkillInfo::Visit(Fields& fields) {
  fields("skillConnector", skillConnector);
  fields("refSkillData", refSkillData);
}

void SkillsContainer::PassiveSkillInfo::Visit(Fields& fields) {
  fields("skillConnector", skillConnector);
  fields("refSkillData", refSkillData);
}

void SkillsContainer::Visit(Fields& fields) {
  fields("info", info);
  fields("passiveSkillInfo", passiveSkillInfo);
  fields("Path", Path);
}

}  // namespace game::simulation
