// Values of a battle over its time. Each kind listens to the battle's events, and in the end writes its series into the
// report for the backend.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "battle/contracts/sim_context.h"

namespace protomodel::match {
struct MatchAllStatistics;
struct TimeSeriesStatistics;
}  // namespace protomodel::match

namespace game::statistics {

class IMatchStatistics {
 public:
  virtual ~IMatchStatistics() = default;

  virtual void StartCollect() = 0;  // from an empty series
  virtual void StopCollect() = 0;
  virtual void ResetStatistics() = 0;
  // By whole seconds of the battle. What is evaluated of these reports expects the rule by which samples of one second
  // are kept: most kinds keep the first, and an end sample takes its place.
  virtual protomodel::match::TimeSeriesStatistics ToTimeSeriesStatistics() const = 0;
  // Writes the series to its place in a report that lists the teams and the participants already.
  virtual void AddTo(protomodel::match::MatchAllStatistics& report, const lockstep::Frame& frame) const = 0;
};

using MatchStatisticsList = std::vector<std::unique_ptr<IMatchStatistics>>;

// The kinds that the running battle records, as its local player sees it: the supply difference, the supply packages,
// the tier-ups, each team's victory and team points, and who holds each strategic point. Empty without a battle.
MatchStatisticsList ConfigureMatchStatistics(const std::shared_ptr<battle::ISimContext>& simContext,
                                             std::uint8_t teamCount);

}  // namespace game::statistics
