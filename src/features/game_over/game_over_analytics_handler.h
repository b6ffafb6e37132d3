// Reports each tab of the graphs and of the statistics once while the application runs.
#pragma once

#include <set>
#include <string>

#include "telemetry/analytics/zell_analytics.h"

namespace game::game_over {

class GameOverAnalyticsHandler final : public Object {
 public:
  GameOverAnalyticsHandler() = default;

  void SendGameOverGraphsShow(const std::string& tab) { SendOnce("battleResources", tab); }
  void SendGameOverStatisticWindowShow(const std::string& tab) { SendOnce("battleSquads", tab); }

 private:
  void SendOnce(const std::string& window, const std::string& tab) {
    if (_sentTabs.insert(tab).second) ZellAnalytics::ShowWindowWithTab(window, tab, "", "uiWindow");
  }

  std::set<std::string> _sentTabs;
};

}  // namespace game::game_over
