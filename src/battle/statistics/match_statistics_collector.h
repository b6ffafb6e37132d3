// Records the time series of one battle after the other. It is a global service.
#pragma once

#include <memory>

#include "battle/statistics/match_statistics.h"
#include "platform/tasks/task.h"

namespace game {
class ContainerBuilder;
}

namespace game::statistics {

class IMatchStatisticsCollector : public virtual Object {
 public:
  // Drops the last battle's series, and starts new ones as soon as a battle is being fought.
  virtual Task<> StartCollectStatistics(CancellationToken stateToken) = 0;
  virtual void StopCollectStatistics() = 0;
  // Empty, with an error in the log, where no collection has begun.
  virtual const MatchStatisticsList& GetMatchStatistics() const = 0;
};

class MatchStatisticsCollector final : public Implements<IMatchStatisticsCollector> {
 public:
  explicit MatchStatisticsCollector(std::shared_ptr<battle::ISimContext> simContext)
      : _simContext(std::move(simContext)) {}

  Task<> StartCollectStatistics(CancellationToken stateToken) override;
  void StopCollectStatistics() override;
  const MatchStatisticsList& GetMatchStatistics() const override;

 private:
  const std::shared_ptr<battle::ISimContext> _simContext;
  MatchStatisticsList _statistics;
};

// The collector and the id cachers.
void RegisterMatchStatistics(ContainerBuilder& builder);

}  // namespace game::statistics
