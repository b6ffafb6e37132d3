#pragma once

#include <functional>
#include <string>

#include "framework/state_machine/state_machine.h"
#include "platform/core/date_time.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "ui/routes/feature_control.h"

namespace game {
class ITimeService;
}

namespace game::growth_funds {

class IGrowthFundProvider;

constexpr auto kRoadFundId = "global";  // what the shop calls the road's own fund

// The popup that sells a fund. Without an id it is the rating road's own.
struct GrowthFundPopupPayload {
  std::string growthFundId;
  // Set by the road's window when the popup opens over it. Without it the popup leads to the road by itself.
  std::function<void()> onGoToFund;
};
class IGrowthFundPopupState : public Implements<IStateController<GrowthFundPopupPayload>> {};

// Offers the funds of one kind in the lobby, each once in a run of the program, and two of any kind not in a row.
class GrowthFundFeaturePrioritization final : public Implements<IPrioritizingFeature> {
 public:
  GrowthFundFeaturePrioritization(std::shared_ptr<Resolver> resolver, std::shared_ptr<IGrowthFundProvider> funds,
                                  std::shared_ptr<ITimeService> time, protomodel::growthfund::GrowthFundType type,
                                  std::string featureName)
      : _resolver(std::move(resolver)),
        _funds(std::move(funds)),
        _time(std::move(time)),
        _type(type),
        _featureName(std::move(featureName)) {}

  std::string FeatureName() const override { return _featureName; }
  bool IgnoreInHistory() const override { return true; }
  InstructionPtr TryGetStateMachineInstruction() override;
  std::string TryTakeOffer();  // the fund's id; empty for none

 private:
  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IGrowthFundProvider> _funds;
  const std::shared_ptr<ITimeService> _time;
  const protomodel::growthfund::GrowthFundType _type;
  const std::string _featureName;
};

// Whether the road's own fund is on sale, which it is once jokers are known to the player.
bool IsRoadFundOffered();

void RegisterRatingRoad(ContainerBuilder& builder);
void RegisterGrowthFundPopup(ContainerBuilder& builder);
void RegisterNationLevelUp(ContainerBuilder& builder);
void RegisterShopGroup();

}  // namespace game::growth_funds
