// The queues of offers and polls. The feature control initializes them at every login; from then on they also take in
// what is generated during play.
#pragma once

#include "features/lobby/feature_control/data_populator.h"
#include "ui/routes/shop_states.h"

namespace protomodel::poll {
struct Poll;
}

namespace game::lobby {

class OfferPopulator final : public DataPopulator<OfferWrappedData> {
 public:
  void Initialize();
  void Populate() override;
  void AddToCollection(const std::vector<std::shared_ptr<protomodel::shop::Offer>>& offers);
};

struct PollWrappedData {
  std::shared_ptr<protomodel::poll::Poll> Poll;

  std::string Id() const;
  bool IsTimerActive() const;
  bool IsInsideActiveCollection() const;
  int GetPriority() const;
};

class PollPopulator final : public DataPopulator<PollWrappedData> {
 public:
  // Whether the player has its reward. A poll that the configuration lacks is logged, and counts as collected.
  static bool IsPollCollected(const protomodel::poll::Poll& poll);

  void Initialize();
  void Populate() override;
  void AddToCollection(const std::vector<std::shared_ptr<protomodel::poll::Poll>>& polls);
};

}  // namespace game::lobby
