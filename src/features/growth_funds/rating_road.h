#pragma once

#include <functional>
#include <string>

#include "framework/state_machine/state_machine.h"

namespace game::growth_funds {

constexpr auto kRoadFundId = "global";  // what the shop calls the road's own fund

// The popup that sells a fund. Without an id it is the rating road's own.
struct GrowthFundPopupPayload {
  std::string growthFundId;
  // Set by the road's window when the popup opens over it. Without it the popup leads to the road by itself.
  std::function<void()> onGoToFund;
};
class IGrowthFundPopupState : public Implements<IStateController<GrowthFundPopupPayload>> {};

void RegisterRatingRoad(ContainerBuilder& builder);
void RegisterGrowthFundPopup(ContainerBuilder& builder);
void RegisterNationLevelUp(ContainerBuilder& builder);
void RegisterShopGroup();

}  // namespace game::growth_funds
