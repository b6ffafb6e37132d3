/*
 * Turns the recorded series of a match into lines, steps and marks for the graphs window.
 * MakeModel finds the local player's team, compares each team's id with it to choose a side, and
 * lets the helpers convert one kind of series each. They read a series through Samples, which puts
 * it in order of time, since steps, leads and tiers depend on what came before.
 */
#include "features/game_over/game_over_graph_utils.h"

#include <algorithm>
#include <set>

#include "battle/contracts/capture_point_utils.h"
#include "features/game_over/game_over_utils.h"
#include "protomodel/match/match.proto.h"

namespace game::game_over {
namespace {

Chart::Line Samples(const GameOverGraphUtils::Series& series) {
  Chart::Line samples;
  for (const auto& [time, value] : series.timeSeries) samples.push_back({static_cast<float>(time), value});
  std::ranges::sort(samples, {}, &Vector2::x);
  return samples;
}

// Each sample's value is the index of the player who upgraded.
std::vector<TimelineEvent> GetTierUpgradePoints(const MatchData& match, const std::string& playerTeam,
                                                int localPlayerRef) {
  std::vector<TimelineEvent> upgrades;
  std::set<int> haveUpgraded;
  for (const auto& [id, units] : match.matchStatistics.matchStatistics.OrEmpty().unitsStatisticsByPlayer) {
    const auto side = match.matchState.playerStates.Get(id).OrEmpty().teamId == playerTeam ? Side::Ally : Side::Enemy;
    for (const auto [time, value] : Samples(units->tierUpgradeStatistics.OrEmpty())) {
      const int player = static_cast<int>(value);
      // A player's first sample is taken as tier 2 and each later one as tier 3: upgrades at 60
      // and 200 seconds give 2 and 3. The set spans all series, and the samples have to be in
      // order of time.
      upgrades.push_back(
          {time, player == localPlayerRef ? Side::Player : side, haveUpgraded.insert(player).second ? 2 : 3});
    }
  }
  return upgrades;
}

std::vector<StrategicPointHistory> GetStrategicPoints(const MatchData& match,
                                                      const protomodel::match::CommonBattleStatistics& statistics) {
  std::vector<StrategicPointHistory> points;
  for (const auto& [id, series] : statistics.strategicPointsOwnershipStatistics) {
    const auto reported = static_cast<simulation::CapturePointId>(id);
    const auto shown = match.shownStrategyPoints.find(reported);
    // A point with an entry in the match's map gets the letter of the id given there; otherwise
    // its own id decides.
    const auto letter = battle::CapturePointUtils::ToStrategyPointLetter(
        shown == match.shownStrategyPoints.end() ? reported : shown->second);
    points.push_back({Format("{0}", letter), Samples(series.OrEmpty())});
  }
  // Sorted by letter at the end, because ids and letters need not run in the same order.
  std::ranges::sort(points, {}, &StrategicPointHistory::letter);
  return points;
}

}  // namespace

GameOverGraphsWindowModel GameOverGraphUtils::MakeModel(const MatchData& match, const std::string& playerId,
                                                        int localPlayerRef) {
  const auto& statistics = match.matchStatistics.matchStatistics.OrEmpty();
  const auto& battle = statistics.battleStatistics.OrEmpty();
  const std::string playerTeam = match.matchState.playerStates.Get(playerId).OrEmpty().teamId;
  GameOverGraphsWindowModel model{
      .matchDuration = static_cast<float>(std::max(match.matchState.durationSec, 1)),
      .isSoloMode = GameOverUtils::GetGameMode(match.matchState.battleMode) == GameMode::Solo,
      .supplyLead = GetSupplyDiffPoints(battle.supplyDynamicStatistics.OrEmpty()),
      .tierUpgrades = GetTierUpgradePoints(match, playerTeam, localPlayerRef),
      .strategicPoints = GetStrategicPoints(match, battle),
  };
  for (const auto& [teamId, team] : statistics.teamsStatistics) {
    const bool isOwn = teamId == playerTeam;
    const auto side = isOwn ? &TeamLines::player : &TeamLines::enemy;
    (model.troops.*side).push_back(GetTeamTroopsPoints(team->troopLimitDynamicStatistics.OrEmpty()));
    (model.victoryPoints.*side).push_back(Samples(team->victoryPointsReductionStatistics.OrEmpty()));
    (isOwn ? model.playerTotalSupply : model.enemyTotalSupply) = team->totalSupply;
    // Only the time of a capture is used. The series belongs to a whole team, so own captures are
    // marked as Ally, not Player.
    for (const auto capture : Samples(team->resourcePackageCapturedStatistics.OrEmpty()))
      model.airdrops.push_back({capture.x, isOwn ? Side::Ally : Side::Enemy});
  }
  return model;
}

Chart::Line GameOverGraphUtils::GetTeamTroopsPoints(const Series& series) {
  Chart::Line steps;
  for (const auto sample : Samples(series)) {
    // The old value is repeated at the new time, which makes the edge upright: (0, 4) and (30, 7)
    // become (0, 0), (0, 4), (30, 4), (30, 7).
    steps.push_back({sample.x, steps.empty() ? 0 : steps.back().y});
    steps.push_back(sample);
  }
  return steps;
}

TeamLines GameOverGraphUtils::GetSupplyDiffPoints(const Series& series) {
  TeamLines lines;
  const auto leader = [&](Vector2 sample) {
    return sample.y > 0 ? &lines.player : sample.y < 0 ? &lines.enemy : nullptr;
  };
  Vector2 previous;
  for (const auto sample : Samples(series)) {
    // Samples (0, 0), (10, 5), (20, -3), (30, 0) give the player (0, 0), (10, 5), (20, 0) and the
    // enemy (20, 0), (20, -3), (30, 0). After a tie a line begins at the time of the tie, after
    // the other side's lead at the current sample.
    auto* const before = leader(previous);
    auto* const now = leader(sample);
    if (before && now != before) before->back().push_back({sample.x, 0});
    if (now && now != before) now->push_back({Vector2{before ? sample.x : previous.x, 0}});
    if (now) now->back().push_back(sample);
    previous = sample;
  }
  return lines;
}

std::string GameOverGraphUtils::CustomHTimeFormat(double seconds) {
  // 3675 seconds are 61 minutes and 15 seconds; the full hour is dropped, which leaves 01:15.
  const int whole = static_cast<int>(seconds);
  return Format("{0:D2}:{1:D2}", whole / 60 % 60, whole % 60);
}

}  // namespace game::game_over
