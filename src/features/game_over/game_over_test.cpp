// The numbers behind the bars and the graphs.
#include <gtest/gtest.h>

#include "battle/statistics/match_data.h"
#include "features/game_over/game_over_graph_utils.h"
#include "features/game_over/progression_calculators.h"
#include "protomodel/config/config.h"
#include "protomodel/match/match.proto.h"
#include "protomodel/player/profile.h"

namespace game::game_over {
namespace {

using Lines = std::vector<Chart::Line>;

// Samples lie ten seconds apart from zero on: exchange hands out the old time and stores the next,
// so {4, 6} becomes 4 at 0 and 6 at 10.
GameOverGraphUtils::Series EveryTenSeconds(const std::vector<float>& values) {
  GameOverGraphUtils::Series series;
  for (int time = 0; const float value : values) series.timeSeries[std::exchange(time, time + 10)] = value;
  return series;
}

TEST(Progression, ThePassCountsWithinItsLevel) {
  protomodel::battlepass::BattlePassConfig season;
  for (int level = 1; const int points : {50, 100, 200, 350, 800}) season.blocks[level++].Set().points = points;

  // Block points are running totals. At level 3, 260 points are 260 - 200 = 60 out of 350 - 200 =
  // 150. Level 1 counts from zero towards the 100 of level 2, and the last level has no next
  // block, so its maximum is 0.
  const struct {
    int points;
    Progress expected;
  } cases[] = {{40, {40, 100, 1}}, {260, {60, 150, 3}}, {850, {50, 0, 5}}};
  for (const auto& [points, expected] : cases) {
    protomodel::battlepass::BattlePass pass;
    pass.level = expected.level;
    pass.points = points;
    EXPECT_EQ(BattlePassProgress(pass, season), expected) << points;
  }
}

TEST(Progression, ASprintAimsAtItsNextThreshold) {
  protomodel::events::SprintConfig sprint;
  // With no rewards configured there is nothing to aim at, and the maximum is 0.
  EXPECT_EQ(SprintProgress(5, sprint).maximum, 0);

  for (const int threshold : {10, 20, 30}) sprint.rewards[threshold].Set();
  // Even 5 points aim at 20, not at 10. A threshold that is just reached stays the target, and
  // past the last one the target stays at 30.
  for (const auto& [points, target] : {std::pair{5, 20}, {15, 20}, {20, 20}, {25, 30}, {35, 30}})
    EXPECT_EQ(SprintProgress(points, sprint).maximum, target) << points;
}

TEST(Graphs, EachLeadInSupplyIsAnAreaOfItsOwn) {
  // A change of sign closes one area on the zero line and opens the other at the same moment: the
  // drop from 5 to -3 ends the player's at (20, 0), where the enemy's starts. A lead that lasts to
  // the end of the series is left open, as in {4, 6}.
  const struct {
    std::vector<float> differences;
    Lines player;
    Lines enemy;
  } cases[] = {
      {{0, 5, -3, 0}, {{{0, 0}, {10, 5}, {20, 0}}}, {{{20, 0}, {20, -3}, {30, 0}}}},
      {{4, 6}, {{{0, 0}, {0, 4}, {10, 6}}}, {}},
      {{0, -2, 0, -1}, {}, {{{0, 0}, {10, -2}, {20, 0}}, {{20, 0}, {30, -1}}}},
  };
  for (const auto& [differences, player, enemy] : cases) {
    const auto lines = GameOverGraphUtils::GetSupplyDiffPoints(EveryTenSeconds(differences));
    EXPECT_EQ(lines.player, player) << ::testing::PrintToString(differences);
    EXPECT_EQ(lines.enemy, enemy) << ::testing::PrintToString(differences);
  }
}

TEST(Graphs, AStrategyPointHasTheLetterThatItHadInTheBattle) {
  using enum simulation::CapturePointId;
  MatchData match;
  match.shownStrategyPoints = {{strategyA, strategyC}, {strategyB, strategyB}, {strategyC, strategyA}};
  // Each point records its own id as its value, so the value read back tells whose series was
  // used.
  auto& battle = match.matchStatistics.matchStatistics.Set().battleStatistics.Set();
  for (const auto id : {strategyA, strategyB, strategyC})
    battle.strategicPointsOwnershipStatistics[static_cast<int>(id)].Set() = EveryTenSeconds({static_cast<float>(id)});

  const auto points = GameOverGraphUtils::MakeModel(match, "", 0).strategicPoints;
  ASSERT_EQ(points.size(), 3u);
  EXPECT_EQ(points[0].letter, "A");
  EXPECT_EQ(points[0].states.at(0).y, static_cast<float>(strategyC));
  EXPECT_EQ(points[2].letter, "C");
}

}  // namespace
}  // namespace game::game_over
