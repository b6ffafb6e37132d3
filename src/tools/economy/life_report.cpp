/*
 * Simulates players over a number of weeks and prints how far they get. Both reports run the same
 * loop, Live, which stops the clock and seeds the random numbers before it makes a player, and
 * both turn him into named texts through FiguresOf. CompareLives runs the players side by side and
 * prints once all are done, while FollowLife prints a row after each week and closes with the
 * flows of goods.
 */
#include "tools/economy/life_report.h"

#include <algorithm>
#include <functional>
#include <future>
#include <numeric>
#include <ostream>
#include <string>
#include <utility>

#include "platform/core/format.h"
#include "platform/core/random.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/skill/skill.proto.h"

namespace game::economy {
namespace {

using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;

using Figures = std::vector<std::pair<std::string, std::string>>;  // by their names

Figures FiguresOf(PlayerLife& life) {
  const auto& profile = life.Owned().Own();
  const auto& config = life.Owned().Rules();
  const auto& inventory = *profile.inventory;
  const auto& past = life.Past();
  std::string nations;
  for (const auto nation : config.common->nationsEnabled)
    nations += Format("{0}{1}", nations.empty() ? "" : ", ", profile.LevelByNation(nation));
  int general = 0, masteries = 0, skills = 0, commonCards = 0;
  for (const auto& [id, one] : inventory.generals) general = std::max(general, one->level);
  for (const auto& [id, card] : inventory.cards) {
    masteries += card->masteryLevel;
    for (const auto& [slot, skill] : card->skillBySlot) skills += skill->level;
    if (config.cards.At(id)->rarity == Rarity::Common) commonCards += card->shards;
  }
  const auto& tops = past.topsOfPass;
  // Shows progress such as "14/60" until the road is finished; endOfRoad stays 0 until then.
  const auto road = past.endOfRoad > 0 ? Format("day {0}", past.endOfRoad)
                                       : Format("{0}/{1}", profile.leagues->collectedRatingRewards.size(),
                                                config.ratingRewards.size());
  // The mean over the seasons in whole days: tops on days 20 and 25 give 45 / 2 = 22. The empty
  // list is caught first, as it would divide by zero.
  const auto pass = tops.empty() ? std::string("-")
                                 : Format("day {0}", std::accumulate(tops.begin(), tops.end(), 0) / std::ssize(tops));
  // The order here is that of the rows and columns in the tables, and CompareLives relies on each
  // player yielding the same names in the same places. Seven victories in 12 battles give 700 / 12
  // = 58 %, and the lower bound of 1 keeps a player without battles from dividing by zero.
  return {{"Rating", Format("{0}", profile.RatingTotalCurrent())},
          {"Nations", nations},
          {"General", Format("{0}", general)},
          {"Mastery", Format("{0}", masteries)},
          {"Skills", Format("{0}", skills)},
          {"Won", Format("{0} %", 100 * past.victories / std::max(past.battles, 1))},
          {"Ranked", Format("{0}", past.rankedBattles)},
          {"Road", road},
          {"Pass top", pass},
          {"Draws", Format("{0}", past.unitDraws)},
          {"Contracts", Format("{0}", profile.GetCurrencyAmount(CurrencyId::Contracts))},
          {"Spare cards", Format("{0}", commonCards)}};
}

std::int64_t StartOfNextSeason() {
  auto config = LoadGameContent();
  MoveSeasons(config, protomodel::DeviceNow());
  // 0 stands for none found yet, so the first season ahead is taken as it is and a later one only
  // if it starts earlier.
  std::int64_t start = 0;
  for (const auto& [id, season] : config.battlePasses)
    if (season->startTime > protomodel::DeviceNow())
      start = start == 0 ? season->startTime : std::min(start, season->startTime);
  return start;
}

void Live(Habits habits, Span span, const std::function<void(PlayerLife& life)>& afterEachWeek) {
  // The clock must stand before the player is made, because he takes his start from it, and the
  // seed must be set before he draws a random number.
  const protomodel::StoppedClock clock(StartOfNextSeason());
  Random::Seed(span.seed);
  PlayerLife life(habits);
  for (int week = 1; week <= span.weeks; ++week) {
    for (int day = 0; day < 7; ++day) life.LiveADay();
    afterEachWeek(life);
  }
}

void TellFlows(const char* title, const Account::Flows& flows, std::ostream& out) {
  out << "\n" << title << "\n";
  for (const auto& [good, amounts] : flows) {
    // Amounts are negated so that an ascending sort puts the largest first, and negated again for
    // printing: 300 and 50 are kept as -300 and -50.
    std::vector<std::pair<std::int64_t, std::string>> sorted;
    std::int64_t sum = 0;
    for (const auto& [purpose, amount] : amounts) {
      sorted.emplace_back(-amount, purpose);
      sum += amount;
    }
    std::ranges::sort(sorted);
    out << Format("{0,-18} {1,8}:", good, sum);
    for (const auto& [amount, purpose] : sorted)
      out << Format(" {0} {1}{2}", purpose, -amount, purpose == sorted.back().second ? "" : ",");
    out << "\n";
  }
}

}  // namespace

void CompareLives(const std::vector<Habits>& players, Span span, std::ostream& out) {
  // std::launch::async gives each life a thread of its own, and [=] copies the habits and the
  // span, so no thread depends on the loop variable.
  std::vector<std::future<Figures>> lives;
  for (const auto& habits : players)
    lives.push_back(std::async(std::launch::async, [=] {
      Figures figures;
      // Each week overwrites the figures, so those of the last one are returned.
      Live(habits, span, [&](PlayerLife& life) { figures = FiguresOf(life); });
      return figures;
    }));
  std::vector<Figures> columns;
  // Read in the order of the players, whichever life ends first, so the columns match the
  // headings. An exception from a life surfaces here.
  for (auto& life : lives) columns.push_back(life.get());
  out << Format("{0,-12}", "");
  for (const auto& habits : players)
    out << Format(" {0,16}", Format("{0} a day{1}", habits.battles, habits.buysPass ? ", pass" : ""));
  // The first column supplies the names and the number of rows, so there must be at least one
  // player.
  for (std::size_t row = 0; row < columns.front().size(); ++row) {
    out << Format("\n{0,-12}", columns.front()[row].first);
    for (const auto& column : columns) out << Format(" {0,16}", column[row].second);
  }
  out << "\n";
}

void FollowLife(Habits habits, Span span, std::ostream& out) {
  int week = 0;
  Live(habits, span, [&](PlayerLife& life) {
    const auto figures = FiguresOf(life);
    // The heading waits for the first figures, as the names come with them.
    if (++week == 1) {
      out << "Week";
      for (const auto& [name, value] : figures) out << Format(" {0,11}", name);
      out << "\n";
    }
    out << Format("{0,4}", week);
    for (const auto& [name, value] : figures) out << Format(" {0,11}", value);
    out << "\n" << std::flush;
    // The player exists only while Live runs, so his flows have to be printed within its last
    // callback.
    if (week < span.weeks) return;
    TellFlows("What came from where:", life.Owned().Gains(), out);
    TellFlows("What went for what:", life.Owned().Costs(), out);
  });
}

}  // namespace game::economy
