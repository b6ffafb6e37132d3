/*
 * Finds the modifiers that apply to an entity by going from the entity to its owner, to the
 * owner's avatar and to the deck that lies on it. Units and squads are looked up by the hash of
 * their card, while buildings follow rules of their own with a factor for neutral ones and one for
 * the nation. Whatever can't be found on the way ends in modifiers that change nothing, so callers
 * needn't handle a missing card.
 */
#include "simulation/skills/modifiers.h"

#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

const PlayerMetaModifiers* DeckOf(const Frame& frame, EntityRef entity) {
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  return owner ? frame.Get<PlayerMetaModifiers>(TryGetPlayerAvatarRef(frame, owner->value)) : nullptr;
}

// An entity without MetaInfo has no card, even if it carries a MetaModifiersIdHash. Null also
// stands for a missing deck or a deck without this card.
const MetaModifiers* CardOf(const Frame& frame, EntityRef entity) {
  const auto* const deck = frame.Has<MetaInfo>(entity) ? DeckOf(frame, entity) : nullptr;
  return deck ? frame.Resolve(deck->byHashcode).Find(GetUnitMetaModifierIdHash(frame, entity)) : nullptr;
}

// Of the building's own card. Headquarters and their pillboxes have none: they grow with the nation.
const MetaModifiers* BuildingCardOf(const Frame& frame, EntityRef entity, const PlayerMetaModifiers* deck) {
  const auto* const building = frame.Get<Building>(entity);
  const auto* const data = building ? frame.Find(building->assetConf) : nullptr;
  return data && deck && data->id.idHashcode != 0 ? frame.Resolve(deck->byHashcode).Find(data->id.idHashcode) : nullptr;
}

// The first rule that fits wins: neutral, own card, the nation's factor, and finally the defaults.
MetaModifiers GetBuildingModifiers(const Frame& frame, EntityRef entity) {
  auto modifiers = MetaModifiers::Default();
  const auto* const deck = DeckOf(frame, entity);
  // Covers count as neutral even when a player owns them. One factor sets both health and damage:
  // 1.5 raises each by half and leaves the other modifiers at their defaults.
  if (frame.Has<Cover>(entity) || !frame.Has<PlayerComponent>(entity))
    modifiers.health = modifiers.totalDamage = frame.Globals<Globals>().neutralBuildingModifiers.modifier;
  else if (const auto* const card = BuildingCardOf(frame, entity, deck))
    return *card;
  else if (deck)
    modifiers.health = modifiers.totalDamage = deck->buildings.modifier;
  return modifiers;
}

}  // namespace

// Adds shares rather than multiplying factors: with 0.2 and 0.1 a base of 100 becomes 130, not
// 132. The idHashcode stays that of this modifier.
void ParamModifier::Sum(const ParamModifier& other) {
  Additive += other.Additive;
  Multiplier += other.Multiplier;
}

std::string ParamModifier::ToString() const { return Format("Mult={0}, Add={1}", Multiplier, Additive); }

// Buildings are sorted out first, so a MetaInfo on one has no say here. The result is a copy that
// the caller may change without touching the deck.
MetaModifiers GetModifiers(const Frame& frame, EntityRef entity) {
  if (frame.Has<Building>(entity)) return GetBuildingModifiers(frame, entity);
  const auto* const card = CardOf(frame, entity);
  return card ? *card : MetaModifiers::Default();
}

std::int32_t GetUnitMetaModifierIdHash(const Frame& frame, EntityRef entity) {
  // Takes precedence over the entity's own card, so that it can use the modifiers of another one.
  if (const auto* const other = frame.Get<MetaModifiersIdHash>(entity)) return other->idHashcode;
  const auto* const card = frame.Get<MetaInfo>(entity);
  return card ? card->idHashcode : 0;
}

// Empty means that no card was found, which differs from a card whose tags are empty. Buildings
// get no special treatment here, unlike in GetModifiers.
std::optional<EntityTag> TryGetTag(const Frame& frame, EntityRef entity) {
  const auto* const card = CardOf(frame, entity);
  return card ? std::optional(card->tags) : std::nullopt;
}

void ParamModifier::Visit(Fields& fields) {
  fields("idHashcode", idHashcode);
  fields("Multiplier", Multiplier);
  fields("Additive", Additive);
}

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

}  // namespace game::simulation
