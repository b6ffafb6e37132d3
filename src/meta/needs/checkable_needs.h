// The families of needs that this folder can test by itself, and what their tests share.
#pragma once

#include <optional>
#include <span>

#include "meta/needs/need_checker.h"

namespace game {

std::span<const CheckableNeed> BattleEventNeeds();
std::span<const CheckableNeed> BattleStateNeeds();
std::span<const CheckableNeed> ProfileNeeds();

// The battle that runs, as this client's player sees it.
struct LocalBattle {
  const lockstep::Frame& frame;
  lockstep::PlayerRef player;
  lockstep::PlayerRef secondPlayer;  // a second one whom this client controls; usually empty

  static std::optional<LocalBattle> Current();

  // Whether the owner is the one that the need asks for: the local player, or anybody else.
  bool IsMeant(const simulation::Need& need, lockstep::PlayerRef owner) const {
    return (owner == player) == need.myPlayer;
  }
};

// A need that names no unit type, nation or card matches every one.
inline bool MatchesUnitType(const simulation::Need& need, std::int32_t unitType) {
  return need.unitType == simulation::UnitType::NoType || static_cast<std::int32_t>(need.unitType) == unitType;
}
inline bool MatchesNation(const simulation::Need& need, std::int32_t nation) {
  return need.nation == simulation::SimNation::NoNation || static_cast<std::int32_t>(need.nation) == nation;
}
inline bool MatchesCard(const simulation::Need& need, std::int32_t idHashcode) {
  return need.metaConnector.IsNone() || need.metaConnector.idHashcode == idHashcode;
}

}  // namespace game
