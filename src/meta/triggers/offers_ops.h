// Decides which offers the player is shown, and uploads them.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "meta/triggers/trigger_subscriber.h"
#include "platform/tasks/async_lock.h"
#include "protomodel/runtime/map.h"

namespace protomodel::shop {
struct IOfferConfig;
}

namespace game {

class IOffersPredictionFacade;

// A trigger fills each free slot of the shop with one of the offers that suit the player, and adds all suitable offers
// that need no slot. Updates run one after the other, and never fail: they log what went wrong.
class OffersOps final : public Implements<ITriggerProcessor> {
 public:
  using IOfferConfig = protomodel::shop::IOfferConfig;
  static constexpr int UndefinedSlotIndex = 0;

  explicit OffersOps(std::shared_ptr<IOffersPredictionFacade> prediction) : _prediction(std::move(prediction)) {}

  Task<> Update(TriggerType trigger, TriggerParameters param) override;
  // Ends the offers and cooldowns whose time is over. It does nothing while an update runs. The backend is told on this
  // line or not at all: the next login may bring offers that the player has got on another device.
  Task<> UpdateTimers(CancellationToken line);

  // Both return whether they have changed the player's offers.
  static bool UpdateTimers(Profile& profile, const Config& config);
  static bool RepairRewards(Profile& profile, const Config& config);

  static bool IsOfferSuitable(TriggerType trigger, const TriggerParameters& param, std::int64_t now,
                              const IOfferConfig& offer, const Profile& profile, const Config& config);

 private:
  using Offers = std::vector<std::shared_ptr<const IOfferConfig>>;
  struct Choice {
    protomodel::Map<int, Offers> candidates;  // by slot, of the slots that are still to be filled
    std::map<int, std::string> groups;        // by slot: the test group that the prediction service has named
    Offers generated;
  };

  Task<> RunLocked(std::function<Task<>()> update);
  Task<> UpdateOffers(TriggerType trigger, TriggerParameters param);
  Task<Choice> TryGenerateOffersViaPrediction(Choice choice);

  std::shared_ptr<IOffersPredictionFacade> _prediction;
  AsyncLock _lock;
  int _updates = 0;  // that hold the lock or wait for it
};

}  // namespace game
