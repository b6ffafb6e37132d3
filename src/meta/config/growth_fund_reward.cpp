/*
 * Links nations with growth funds in both directions, by the fund's id and by the nation in its
 * condition.
 */
#include "meta/config/growth_fund_reward.h"

#include "protomodel/cards/common.proto.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/growthfund/growthfund.proto.h"

namespace game {

using protomodel::cards::Nation;
using protomodel::growthfund::GrowthFundConfig;

std::string GrowthFundRewardExt::ToGrowthFundId(Nation nation) {
  switch (nation) {
    case Nation::Germany:
    case Nation::USSR:
    case Nation::UK:
    case Nation::Japan: return ToString(nation);
    default: return ToString(Nation::USA);
  }
}

std::optional<Nation> GrowthFundRewardExt::TryGetNationFromFundId(std::string_view fundId) {
  // Case is ignored, so "uk" gives UK. NoNation parses too, but has no fund of its own and becomes
  // nullopt.
  const auto nation = ParseEnum<Nation>(fundId, true);
  return nation == Nation::NoNation ? std::nullopt : nation;
}

std::shared_ptr<const GrowthFundConfig> GrowthFundRewardExt::GetNationConfig(Nation nation,
                                                                             const protomodel::config::Config& config) {
  // Funds without a condition are skipped; of several for one nation, the first in the map's order
  // wins.
  for (const auto& [id, fund] : config.growthFunds)
    if (fund->nationLevelCondition && fund->nationLevelCondition->nation == nation) return fund.Hold();
  return nullptr;
}

}  // namespace game
