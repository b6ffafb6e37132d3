// The buffs of an entity.
#pragma once

#include <array>

#include "simulation/buffs/effect.h"

namespace game::simulation {

struct Buff {
  static constexpr std::int32_t kMostEffects = 5;

  std::array<Effect, kMostEffects> effects;  // from the first slot on
  FP timeLeft;
  FP timeStart;  // the battle time from which it counts
  Bool32 IsSkill;
  Bool32 IsGeneralSkill;
  void Visit(Fields& fields);
};

struct BuffList {
  ListRef<Buff> conditionalBuffs;  // of this tick
  ListRef<Buff> timedBuffs;
  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

// Projectile buffs that the entity is immune to, by the number of their data.
struct BuffImmunityList {
  DictionaryRef<std::uint64_t, FP> secondsByBuffReferenceValue;
  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

}  // namespace game::simulation
