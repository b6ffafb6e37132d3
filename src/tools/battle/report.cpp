/*
 * Turns what a battle has recorded into plain text: the statistics of players and their squads,
 * the share of time that each system took, and which kinds of content were used. The tables are
 * built from Row, which gives headings and values the same column widths, so the cells of
 * DescribePlayer and DescribeSquads must keep the order of the headings in DescribeStatistics. All
 * functions only read the frame, battle or coverage they are given and return the finished text.
 */
#include "tools/battle/report.h"

#include <algorithm>

#include "platform/core/format.h"
#include "simulation/flow/statistics.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/squad_data.h"

namespace game::simulation {
namespace {

constexpr double kLeastShare = 0.5;  // percent: systems below it are named as one
constexpr std::size_t kLineWidth = 100;

// Joins the cells with a fold over +, which doesn't compile without at least one cell.
template <class... Cells>
std::string Row(std::string_view name, const Cells&... cells) {
  return Format("{0,-28}", name) + (Format("{0,9}", cells) + ...) + "\n";
}

// An id without an entry counts as a default value, so a squad that never lost anyone shows 0.
template <class Value>
Value Of(const Frame& frame, DictionaryRef<std::int32_t, Value> byId, std::int32_t id) {
  const auto* const found = frame.Resolve(byId).Find(id);
  return found ? *found : Value();
}

template <class Value>
Value Sum(const Frame& frame, DictionaryRef<std::int32_t, Value> byId) {
  Value sum{};
  for (const auto [id, value] : frame.Resolve(byId)) sum += value;
  return sum;
}

std::string DescribePlayer(const Frame& frame, const std::string& name, const PlayerStatistics& own) {
  return Row(name, own.squadsCreatedAmount, Sum(frame, own.lostSquadsById), own.killedSquadsAmount,
             Sum(frame, own.damageById).ToInt(), own.buildingsConstructed, own.resourcePointsCapturedAmount,
             own.resourcePackageCapturedAmount, own.supplySpend.total, own.skillActivatedCount);
}

std::string DescribeSquads(const Frame& frame, const PlayerStatistics& own) {
  std::string text;
  // Goes by the recruit configurations recorded for the player, whose keys are the ids that the
  // other dictionaries are searched with.
  for (const auto [id, recruit] : frame.Resolve(own.recruitConfigsByMetaHashcode)) {
    const auto* const config = frame.Find(recruit);
    const auto* const data = config ? frame.Find(config->info.descriptionAsset) : nullptr;
    // Squads whose configuration or description can't be found, or of which none was made, get no
    // row.
    if (const auto count = Of(frame, own.createdUnitsById, id); data && count > 0)
      text += Row("  " + data->metaConnector.id, count, Of(frame, own.lostSquadsById, id),
                  Of(frame, own.damageById, id).ToInt(), Of(frame, own.receivedDamageById, id).ToInt(),
                  Of(frame, own.blockDamageById, id).ToInt(), Of(frame, own.unitEfficiencyById, id).ToInt());
  }
  return text;
}

}  // namespace

// Minutes aren't split into hours: 125 seconds give "2:05", and 3725 give "62:05".
std::string FormatDuration(FP seconds) { return Format("{0}:{1:D2}", seconds.ToInt() / 60, seconds.ToInt() % 60); }

std::string DescribeStatistics(const Frame& frame) {
  auto players =
      Row("team and player", "squads", "lost", "killed", "damage", "built", "points", "packages", "spent", "skills");
  auto squads = Row("their squads", "made", "lost", "damage", "received", "blocked", "worth");
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
    const auto* const player = frame.PlayerData<RuntimePlayer>(PlayerRef(i));
    const auto* const statistics = TryGetStatistics(frame, PlayerRef(i));
    // A player without data or statistics is missing from both tables, so these keep the same
    // players in the same order.
    if (!player || !statistics) continue;
    const auto name = Format("{0} {1}", player->team, player->name);
    players += DescribePlayer(frame, name, *statistics);
    squads += name + "\n" + DescribeSquads(frame, *statistics);
  }
  return players + "\n" + squads;
}

std::string DescribeSystemTimes(const LocalBattle& battle) {
  auto times = battle.SystemTimes();
  // Pairs compare by time first, so the slowest system comes first, and equal times are ordered by
  // name.
  std::ranges::sort(times, std::greater());
  std::chrono::duration<double> total{};
  // The total has to be complete before the first share can be worked out, hence two loops.
  for (const auto& [time, name] : times) total += time;

  std::string text;
  double rest = 0;
  for (const auto& [time, name] : times) {
    // Dividing one duration by another gives a plain number: 0.04 ms of 10 ms is 0.4 percent,
    // which is below the limit and goes into the rest.
    const auto share = 100 * (time / total);
    if (share >= kLeastShare)
      text += Format("{0,5:F1} % {1}\n", share, name);
    else
      rest += share;
  }
  return text + Format("{0,5:F1} % all other systems\n", rest);
}

std::string DescribeCoverage(const Coverage& coverage) {
  std::string text;
  for (const auto& [group, kinds] : coverage.All()) {
    // A group of which nothing was used gets no line here.
    if (std::ranges::none_of(kinds, [](const auto& kind) { return kind.second; })) continue;
    auto line = group + " used:";
    for (const auto& [kind, isUsed] : kinds) {
      if (!isUsed) continue;
      // Wraps before a kind that would make the line too long. The exchange hands over the full
      // line and leaves a single space, so with the space added below, continued lines are
      // indented by two. A line of 95 characters still takes a kind of 4, which makes exactly 100
      // with its space, but not one of 5.
      if (line.size() + kind.size() >= kLineWidth) text += std::exchange(line, " ") + "\n";
      line += " " + kind;
    }
    text += line + "\n";
  }
  const auto missing = coverage.Missing();
  text += missing.empty() ? "\nEverything was used.\n" : "\nNever used:\n";
  for (const auto& kind : missing) text += "  " + kind + "\n";
  return text;
}

}  // namespace game::simulation
