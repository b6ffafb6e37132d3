/*
 * Gathers the feature's registrations behind one call, so that the program's setup needs no
 * knowledge of its parts. The progress widget takes no builder because it registers just a
 * component class.
 */
#include "features/growth_funds/growth_funds.h"

#include "features/growth_funds/fund_offers.h"
#include "features/growth_funds/growth_fund_progress.h"
#include "features/growth_funds/providers/growth_fund_provider.h"
#include "features/growth_funds/rating_road.h"

namespace game::growth_funds {

void RegisterGrowthFunds(ContainerBuilder& builder) {
  RegisterGrowthFundProviders(builder);
  RegisterRatingRoad(builder);
  RegisterFundOffers(builder);
  RegisterGrowthFundPopup(builder);
  RegisterGrowthFundProgress();
  RegisterNationLevelUp(builder);
  RegisterShopGroup();
}

}  // namespace game::growth_funds
