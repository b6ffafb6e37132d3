/*
 * Answers questions about a nation's rewards by asking the growth fund providers; it keeps no
 * state, so each call gives the present answer.
 */
#include "features/collection/nation/nation_rewards.h"

#include "features/growth_funds/providers/growth_fund_provider.h"
#include "framework/locators/global_services.h"

namespace game::collection {

using growth_funds::IGrowthFundProvider;
using growth_funds::IGrowthFundRewardsProvider;

int ReadyNationRewards(protomodel::cards::Nation nation) {
  const auto rewards = GlobalServices::Get<IGrowthFundRewardsProvider>();
  // Ready rewards are added up over the nation's funds: two in one and three in another give 5.
  std::size_t count = 0;
  for (const auto& fund : GlobalServices::Get<IGrowthFundProvider>()->GetGrowthFundsByNation(nation))
    count += rewards->GetAllReadyToTakeRewards(std::string(fund.config->id), false).size();
  return static_cast<int>(count);
}

Items NextNationRewards(protomodel::cards::Nation nation) {
  return GlobalServices::Get<IGrowthFundRewardsProvider>()->GetNextRewards(nation);
}

std::string FirstNationFund(protomodel::cards::Nation nation) {
  const auto funds = GlobalServices::Get<IGrowthFundProvider>()->GetGrowthFundsByNation(nation);
  // The check comes first because front needs at least one element.
  return funds.empty() ? "" : std::string(funds.front().config->id);
}

}  // namespace game::collection
