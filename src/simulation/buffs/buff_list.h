// The buffs of an entity.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "simulation/buffs/effect.h"

namespace game::simulation {

struct Buff {
  static constexpr std::int32_t kMostEffects = 5;

  std::array<Effect, kMostEffects> effects;  // from the first slot on
  FP timeLeft;
  FP timeStart;           // the battle time from which it counts
  Bool32 IsSkill;         // of a card
  Bool32 IsGeneralSkill;  // of a general

  const Effect* Find(EffectType type) const;  // the first one, or null
  void Visit(Fields& fields);
};

struct BuffList {
  ListRef<Buff> conditionalBuffs;  // of this tick
  ListRef<Buff> timedBuffs;

  // What all effects of this type come to that count now, see Combination. Either of all buffs, or only of those that
  // come from skills of cards, or only of the others.
  FP GetEffectValue(const Frame& frame, EffectType type, std::optional<bool> isSkill = {}) const;

  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

// Projectile buffs that the entity is immune to, by the number of their data.
struct BuffImmunityList {
  DictionaryRef<std::uint64_t, FP> secondsByBuffReferenceValue;
  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

// Returns the effect's value among the entity's buffs, or `otherwise` when the entity has no list of buffs.
FP GetEffectValue(const Frame& frame, EntityRef entity, EffectType type, FP otherwise);

// Whether a buff of the list has such an effect, also one that doesn't count yet.
bool IsEffectApplied(const Frame& frame, ListRef<Buff> buffs, EffectType type);
bool IsTargetInvisible(const Frame& frame, EntityRef entity);
bool IsTargetDetectingInvisibility(const Frame& frame, EntityRef entity);

// All of them say whether the buff was added: a list has room for so many only.

// The effects take the buff's slots; empty ones are left out.
bool AddNewBuff(Frame& frame, ListRef<Buff> buffs, std::span<const Effect> effects, Buff buff = {});
bool AddWithCheck(Frame& frame, ListRef<Buff> buffs, const Buff& buff);
// For some seconds from a battle time on. Without a duration it goes into the list of this tick, and the answer is no.
bool AddBuff(Frame& frame, const BuffList& receiver, std::span<const Effect> effects, FP duration, FP activationTime,
             bool isGeneralSkill = false);

}  // namespace game::simulation
