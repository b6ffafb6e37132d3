// The types of cards, as battles know them.
#pragma once

#include "platform/core/errors.h"
#include "protomodel/cards/common.proto.h"
#include "simulation/squads/unit_type.h"

namespace game::battle {

constexpr bool IsInfantry(protomodel::cards::CardType type) {
  using enum protomodel::cards::CardType;
  return type == Infantry || type == AntiVehicleInfantry || type == AntiPersonnelInfantry;
}

// Unit types are bits, in the order of the card types.
inline simulation::UnitType CardTypeToUnitType(protomodel::cards::CardType type) {
  using enum protomodel::cards::CardType;
  if (type < NoCardType || type > Infrastructure) throw ArgumentOutOfRangeException("type");
  return type == NoCardType ? simulation::UnitType::NoType : simulation::UnitType{1 << (static_cast<int>(type) - 1)};
}

}  // namespace game::battle
