/*
 * Names the members of the player's resource records for a visitor, one call a member, in a fixed
 * order.
 */
#include "simulation/economy/player_state.h"

#include "platform/core/fields.h"

namespace game::simulation {

void PlayerState::Visit(Fields& fields) {
  fields("supply", supply);
  fields("battlePoints", battlePoints);
  fields("lastBattlePointsUpdateTime", lastBattlePointsUpdateTime);
  fields("victoryPoints", victoryPoints);
  fields("randomNum", randomNum);
  fields("tierUpgradeTimer", tierUpgradeTimer);
  fields("tier", tier);
  fields("tierUpgrading", tierUpgrading);
  // Comes before teamPoints although the struct declares it last; keep the place if a visitor
  // relies on order.
  fields("tierUpgradePrice", tierUpgradePrice);
  fields("teamPoints", teamPoints);
  fields("teamPointsMax", teamPointsMax);
  fields("player", player);
}

// Covers all members but reserved, which the visitor doesn't get.
void ResourceGenerator::Visit(Fields& fields) {
  fields("debuffStagesData", debuffStagesData);
  fields("supplyPerSecond", supplyPerSecond);
  fields("enabled", enabled);
}

void TeamPointsHolder::Visit(Fields& fields) {
  fields("value", value);
  fields("enabled", enabled);
}

}  // namespace game::simulation
