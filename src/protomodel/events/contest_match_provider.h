// The provider of the contests that there are.
#pragma once

#include <memory>
#include <vector>

#include "platform/core/object.h"
#include "protomodel/config/config.h"
#include "protomodel/events/contest_config.h"

namespace protomodel::events {

// Every answer is taken from the configuration at that moment. What it finds may be held after a login has replaced the
// configuration.
class IContestMatchProvider : public virtual game::Object {
 public:
  virtual bool HasActive(ContestMode mode) = 0;
  virtual bool HasReadyToPlay(ContestMode mode) = 0;
  virtual bool HasFeature(ContestMode mode) = 0;

  // Null when there is no such contest. Nearest is the one whose next window begins first, featured the one that starts
  // first; of equal ones the last in the configuration.
  virtual std::shared_ptr<const ContestConfig> TryFindActiveContest(ContestMode mode) = 0;
  virtual std::shared_ptr<const ContestConfig> TryFindNearestActiveContest(ContestMode mode) = 0;
  virtual std::shared_ptr<const ContestConfig> TryFindReadyToPlayContest(ContestMode mode) = 0;
  virtual std::shared_ptr<const ContestConfig> TryFindFeatureContest(ContestMode mode) = 0;

  virtual std::vector<std::shared_ptr<const ContestConfig>> GetContests(ContestMode mode) = 0;
};

class ContestMatchProvider final : public game::Implements<IContestMatchProvider> {
 public:
  explicit ContestMatchProvider(config::GetConfig getConfig) : _getConfig(std::move(getConfig)) {}

  bool HasActive(ContestMode mode) override { return TryFindActiveContest(mode) != nullptr; }
  bool HasReadyToPlay(ContestMode mode) override { return TryFindReadyToPlayContest(mode) != nullptr; }
  bool HasFeature(ContestMode mode) override { return TryFindFeatureContest(mode) != nullptr; }
  std::shared_ptr<const ContestConfig> TryFindActiveContest(ContestMode mode) override;
  std::shared_ptr<const ContestConfig> TryFindNearestActiveContest(ContestMode mode) override;
  std::shared_ptr<const ContestConfig> TryFindReadyToPlayContest(ContestMode mode) override;
  std::shared_ptr<const ContestConfig> TryFindFeatureContest(ContestMode mode) override;
  std::vector<std::shared_ptr<const ContestConfig>> GetContests(ContestMode mode) override;

 private:
  config::GetConfig _getConfig;
};

}  // namespace protomodel::events
