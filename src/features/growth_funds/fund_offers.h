// Growth funds that are offered without being asked for.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "framework/state_machine/state_machine.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "ui/routes/feature_control.h"

namespace game {
class ITimeService;
}

namespace game::growth_funds {

class IGrowthFundProvider;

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

// The fund that the road's window offers as it opens: its id, empty for the road's own. None while the last offer is
// too recent.
std::optional<std::string> TakeOfferOfRoad(const std::vector<std::shared_ptr<GrowthFundFeaturePrioritization>>& offers,
                                           ITimeService& time);

void RegisterFundOffers(ContainerBuilder& builder);

}  // namespace game::growth_funds
