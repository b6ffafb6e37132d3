// The lists of fields of this folder's records.
#include "platform/core/fields.h"
#include "simulation/skills/general.h"
#include "simulation/skills/modifiers.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_input.h"

namespace game::simulation {

// Like every Visit here, it pairs a name with the member itself. The method is not const, so a
// visitor may write to the members as well as read them.
void GeneralPassiveSkill::Visit(Fields& fields) {
  fields("idHashcode", idHashcode);
  fields("modifier", modifier);
}

// Same two names as GeneralPassiveSkill, but an untouched modifier is 1 here and 0 there, so the
// two records are not interchangeable.
void SkillModifiers::Visit(Fields& fields) {
  fields("idHashcode", idHashcode);
  fields("modifier", modifier);
}

void General::Visit(Fields& fields) {
  fields("idHash", idHash);
  fields("level", level);
  fields("skillIds", skillIds);
  fields("passiveSkills", passiveSkills);
}

// The member reserved is left out on purpose of the list: it carries no state, so a visitor never
// sees it.
void SkillState::Visit(Fields& fields) {
  fields("activateTime", activateTime);
  fields("skillInput", skillInput);
  fields("type", type);
  fields("idHashcode", idHashcode);
  fields("activateCount", activateCount);
}

// The states lie in a dictionary that the record only refers to; the key is the hash of the
// skill's id.
void SkillStates::Visit(Fields& fields) {
  fields("skillStates", skillStates);
  fields("cheatResourceType", cheatResourceType);
}

void SquadSkillApplier::Visit(Fields& fields) {
  fields("skillDataRef", skillDataRef);
  fields("cooldown", cooldown);
}

// DelaySeconds is the whole delay and DelaySecondsLeft what remains of it, so both are needed to
// describe a spawn that is under way.
void DelayedSpawnSkill::Visit(Fields& fields) {
  fields("EntityPrototypeRef", EntityPrototypeRef);
  fields("DelaySeconds", DelaySeconds);
  fields("DelaySecondsLeft", DelaySecondsLeft);
  fields("Position", Position);
  fields("Rotation", Rotation);
}

// The order of the list is its own: idHashcode comes first here, though the struct declares it
// after the two numbers. The member reserved is not listed.
void ParamModifier::Visit(Fields& fields) {
  fields("idHashcode", idHashcode);
  fields("Multiplier", Multiplier);
  fields("Additive", Additive);
}

// The factors totalDamage, health and experienceModifier are 1 only in a record from Default(). A
// plain MetaModifiers doesn't set them, so whoever fills one through this list has to supply them.
void MetaModifiers::Visit(Fields& fields) {
  fields("idHashcode", idHashcode);
  fields("totalDamage", totalDamage);
  fields("health", health);
  fields("armor", armor);
  fields("armorPierce", armorPierce);
  fields("fireRange", fireRange);
  fields("fireRate", fireRate);
  fields("fireReloadTime", fireReloadTime);
  fields("movementSpeed", movementSpeed);
  fields("rotationSpeed", rotationSpeed);
  fields("squadCooldown", squadCooldown);
  fields("criticalChance", criticalChance);
  fields("criticalDamage", criticalDamage);
  fields("viewRange", viewRange);
  fields("repairValue", repairValue);
  fields("repairRange", repairRange);
  fields("damageRadius", damageRadius);
  fields("experienceModifier", experienceModifier);
  fields("tags", tags);
  fields("rarity", rarity);
}

void BuildingsModifiers::Visit(Fields& fields) { fields("modifier", modifier); }

void PlayerMetaModifiers::Visit(Fields& fields) {
  fields("byHashcode", byHashcode);
  fields("buildings", buildings);
}

void SkillZoneCircle::Visit(Fields& fields) { fields("radius", radius); }

// The width is spread evenly to both sides of the aimed line, while the length runs forward from
// the aimed position. Width 4 thus reaches 2 to each side.
void SkillZoneRectangle::Visit(Fields& fields) {
  fields("width", width);
  fields("length", length);
}

// Both shapes are listed whatever Field says. Field alone decides which one counts, so the values
// of the other may be present without effect.
void SkillZone::Visit(Fields& fields) {
  fields("Field", Field);
  fields("Circle", Circle);
  fields("Rectangle", Rectangle);
}

// A duration of 0 or less makes ApplyBuffs use the skill's own duration. The delay is added to the
// time of activation and doesn't shorten the buff's duration.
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

// The names are given as strings, apart from the members, so renaming a member leaves its name for
// the visitor as it was.
void SkillData::Visit(Fields& fields) {
  fields("id", id);
  // The one name in this list that differs from its member: type goes by skillType.
  fields("skillType", type);
  fields("cost", cost);
  fields("targetType", targetType);
  // A squad's skill copies this into its SquadSkillApplier at every use, where it is the time left
  // to wait.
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

// Here, too, type goes by skillType, as in SkillData.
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
}

// Which of the three matters depends on the skill's target type and zone: a rectangle needs a
// direction other than zero, and a skill aimed at capture points takes its position from
// targetRef.
void SkillInput::Visit(Fields& fields) {
  fields("position", position);
  fields("direction", direction);
  fields("targetRef", targetRef);
}

}  // namespace game::simulation
