// Chooses the card that did most for a participant.
#pragma once

#include <span>
#include <string>

#include "platform/lockstep/math/fp.h"

namespace game::statistics {

struct MostValuableCardCalculator {
  struct Efficiency {
    std::string cardId;
    double value = 0;
  };
  struct Damage {
    std::string cardId;  // empty for a card that the configuration doesn't know
    lockstep::FP value;
  };

  // The card that was more efficient than all others together; else the only one that dealt over 40 % of the damage;
  // else the most efficient one. Empty where there is none of these.
  static std::string GetMostValuableCardId(std::span<const Efficiency> efficiencyByUnit,
                                           std::span<const Damage> damageMadeByUnit);
};

}  // namespace game::statistics
