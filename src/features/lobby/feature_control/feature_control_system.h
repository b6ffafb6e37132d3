#pragma once

#include <map>
#include <optional>
#include <vector>

#include "meta/server/of_player.h"
#include "platform/core/date_time.h"
#include "ui/routes/feature_control.h"

namespace game {
class IFeatureFlags;
}

namespace game::lobby {

class OfferPopulator;
class PollPopulator;

// Popups come in cycles. A cycle walks the groups in ascending order, takes at most one popup from each, and ends after
// the configured count. The next one begins when the cooldown has passed since the last popup. Features that aren't
// counted are asked first, and at every request.
class FeatureControlSystem final : public Implements<IFeatureControlSystem> {
 public:
  static constexpr int StartGroupIndex = 1;
  static constexpr int OffersGroupIndex = 2;  // its features are asked for several popups at once

  FeatureControlSystem(std::shared_ptr<IFeatureFlags> featureFlags, std::shared_ptr<Resolver> resolver,
                       std::shared_ptr<OfferPopulator> offerPopulator, std::shared_ptr<PollPopulator> pollPopulator);

  void Initialize() override;
  InstructionPtr TryGetStateToRun() override;
  void UpdateLastPopupShowTime() override { _lastPopupTime = DeviceClock::UtcNow(); }
  bool IsFeatureOpen(const std::string& featureName) override;

 private:
  using Group = std::vector<std::shared_ptr<IPrioritizingFeature>>;

  void RebuildGroups();
  InstructionPtr TryRunGroup(Group& group, int count);
  InstructionPtr TryRunState(IPrioritizingFeature& feature, int count);

  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<OfferPopulator> _offerPopulator;
  const std::shared_ptr<PollPopulator> _pollPopulator;
  std::map<int, Group> _ignoredGroups;
  std::map<int, Group> _sortedGroups;
  int _currentGroupIndex = 0;
  int _popupsShown = 0;
  std::optional<DateTime> _lastPopupTime;
  LastPlayer _player;
};

// The system, its proxy state and the queues of offers and polls.
void RegisterFeatureControl(ContainerBuilder& builder);

}  // namespace game::lobby
