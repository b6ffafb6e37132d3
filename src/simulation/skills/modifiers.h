// Modifiers, which cards and buildings gain from their levels. They travel in the setup of a battle and lie in its
// frames.
#pragma once

#include <optional>
#include <string>

#include "simulation/model/engine.h"
#include "simulation/model/entity_tag.h"

namespace game::simulation {

// Modifies one number. The default changes nothing.
struct ParamModifier {
  FP Multiplier;  // the share that is added
  FP Additive;
  std::int32_t idHashcode = 0;  // of the card
  std::int32_t reserved = 0;

  FP GetModifiedBase(FP base) const { return base + Additive + base * Multiplier; }
  FP GetModifiedDivisor() const { return 1 + Multiplier; }  // for times, which get shorter
  // Bonuses of several sources add up before they are applied.
  void Sum(const ParamModifier& other);
  std::string ToString() const;
  void Visit(Fields& fields);
};

// All modifiers of a card.
struct MetaModifiers {
  FP totalDamage;  // a factor, as the health
  FP health;
  ParamModifier armor;
  ParamModifier armorPierce;
  ParamModifier fireRange;
  ParamModifier fireRate;
  ParamModifier fireReloadTime;
  ParamModifier movementSpeed;
  ParamModifier rotationSpeed;
  ParamModifier squadCooldown;
  ParamModifier criticalChance;
  ParamModifier criticalDamage;
  ParamModifier viewRange;
  ParamModifier repairValue;
  ParamModifier repairRange;
  ParamModifier damageRadius;
  FP experienceModifier;
  EntityTag tags{};
  std::int32_t idHashcode = 0;
  std::int32_t rarity = 0;

  // A card without levels has these modifiers, which change nothing.
  static MetaModifiers Default() { return {.totalDamage = 1, .health = 1, .experienceModifier = 1, .rarity = 1}; }
  void Visit(Fields& fields);
};

// A factor on the health and damage of buildings.
struct BuildingsModifiers {
  FP modifier;
  void Visit(Fields& fields);
};

// On the player's avatar.
struct PlayerMetaModifiers {
  DictionaryRef<std::int32_t, MetaModifiers> byHashcode;  // by the hash of the card's id
  BuildingsModifiers buildings;
  void Visit(Fields& fields);
};

// The modifiers of a unit, squad or building: from its player's deck, or the default.
MetaModifiers GetModifiers(const Frame& frame, EntityRef entity);
// The card under which the entity's modifiers are found; 0 for none.
std::int32_t GetUnitMetaModifierIdHash(const Frame& frame, EntityRef entity);
// The tags of a squad's or unit's card, from its player's deck.
std::optional<EntityTag> TryGetTag(const Frame& frame, EntityRef entity);

}  // namespace game::simulation
