#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace game {

class Object;

// While it lives, it writes what the battle's events tell into BattleAnalytics::BattleStats(): the use of the deck and
// of skills, the zoom, disconnects, supply drops and the first captures. Make it before the battle starts.
class BattleStatisticsTracker {
 public:
  explicit BattleStatisticsTracker(std::function<float()> normalizedZoom);

 private:
  std::vector<std::shared_ptr<Object>> _trackers;
};

}  // namespace game
