// Turns the time series of a match into what its graphs draw. Times are seconds of the battle.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ui/charts/chart.h"

namespace protomodel::match {
struct TimeSeriesStatistics;
}

namespace game {
struct MatchData;
}

namespace game::game_over {

enum class Side : std::uint8_t { Player, Ally, Enemy };

struct TeamLines {
  std::vector<Chart::Line> player;
  std::vector<Chart::Line> enemy;
};

// Something that happened at one moment.
struct TimelineEvent {
  float time = 0;
  Side side{};
  int tier = 0;  // that an upgrade has reached
};

struct StrategicPointHistory {
  std::string letter;
  Chart::Line states;  // each a CaptureExtendedState, which lasts until the next
};

struct GameOverGraphsWindowModel {
  float matchDuration = 1;  // never 0
  bool isSoloMode = false;
  TeamLines troops;
  TeamLines victoryPoints;
  TeamLines supplyLead;
  std::vector<TimelineEvent> tierUpgrades;
  std::vector<TimelineEvent> airdrops;
  std::vector<StrategicPointHistory> strategicPoints;
  int playerTotalSupply = 0;
  int enemyTotalSupply = 0;
};

class GameOverGraphUtils {
 public:
  using Series = protomodel::match::TimeSeriesStatistics;

  static GameOverGraphsWindowModel MakeModel(const MatchData& match, const std::string& playerId, int localPlayerRef);

  static Chart::Line GetTeamTroopsPoints(const Series& series);  // steps that begin at 0
  // A line from zero for each stretch in which a side leads: above zero the player's, below it the enemy's. The lead
  // changes at the first sample that shows it.
  static TeamLines GetSupplyDiffPoints(const Series& series);
  static std::string CustomHTimeFormat(double seconds);  // "01:15"; hours aren't shown
};

}  // namespace game::game_over
