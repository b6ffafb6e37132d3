/*
 * Checks FindMatchings against a small table of expected results and against a plain search on
 * random input. The plain search builds the same combinations in the same order by copying lists,
 * where the real one uses bit sets and stops early. Both sides end up as lists of SquadsMatching,
 * so a comparison covers which squads were chosen, their order and their total power.
 */
#include "simulation/bot/squad_matching.h"

#include <gmock/gmock.h>

#include "platform/lockstep/math/random.h"

namespace game::simulation {
namespace {

// The search without any thought for its time: every combination, with copies of both lists.
struct PlainSearch {
  bool IsEnough(const std::vector<std::size_t>& chosen) const {
    FP power;
    FP lethality;
    bool hasConqueror = false;
    for (const auto i : chosen) {
      power += squads[i].power;
      lethality += squads[i].lethality;
      hasConqueror = hasConqueror || squads[i].isConqueror;
    }
    return power >= need.power && lethality >= need.lethality && (hasConqueror || !need.conqueror);
  }

  void Run(const std::vector<std::size_t>& chosen, const std::vector<std::size_t>& rest, std::size_t start) {
    // With nothing left to add, the chosen squads are recorded if they are enough; this is how the
    // last squad gets in alone.
    if (start >= rest.size() && !chosen.empty() && IsEnough(chosen)) Record(chosen);
    auto next = start;
    for (auto i = start; i < rest.size(); ++i) {
      auto extended = chosen;
      extended.push_back(rest[i]);
      if (!chosen.empty() && IsEnough(extended)) {
        Record(extended);
        continue;
      }
      auto others = rest;
      others.erase(others.begin() + static_cast<std::ptrdiff_t>(i));
      // The start moves on only after a search, so squads skipped by the continue above may still
      // follow later ones. With powers 1, 5, 2 and a need of 6, the result is 01, then 021, then
      // 12: squad 1 was enough after 0 and is tried again after 0 and 2.
      Run(extended, others, next++);
    }
  }

  void Record(const std::vector<std::size_t>& chosen) {
    // The search runs on past the limit but keeps only the first results, which are those the real
    // search should report.
    if (found.size() >= limit) return;
    auto& matching = found.emplace_back();
    for (const auto i : chosen) matching = matching.With(i, squads[i].power);
  }

  const std::vector<SquadPower>& squads;
  RegionNeed need;
  std::size_t limit;
  std::vector<SquadsMatching> found;
};

std::vector<SquadsMatching> Find(const std::vector<SquadPower>& squads, const RegionNeed& need, std::size_t limit) {
  std::vector<SquadsMatching> found;
  const auto count = FindMatchings(squads, need, limit, [&](const auto& matching) { found.push_back(matching); });
  EXPECT_EQ(count, found.size());
  return found;
}

// The need is a power of 4 alone, and each digit is a squad's place. In the first case squad 0
// would be enough with its 5 but isn't the last one, so it appears only in pairs; in the second
// case the last squad has 5 and is found alone.
TEST(SquadMatchingTest, FindsWhatIsEnoughAndNoMore) {
  const struct {
    std::vector<std::int32_t> powers;
    std::vector<std::string> found;
  } cases[] = {
      {{5, 3, 1}, {"01", "02", "12"}},
      {{5, 3, 5}, {"01", "02", "12", "2"}},
      {{3}, {}},
      {{}, {}},
  };
  for (const auto& [powers, expected] : cases) {
    std::vector<SquadPower> squads;
    for (const auto power : powers) squads.push_back({.power = power});
    std::vector<std::string> found;
    for (const auto& matching : Find(squads, {.power = 4}, 256)) {
      auto& text = found.emplace_back();
      for (std::int32_t i = 0; i < matching.length; ++i) text += std::to_string(matching[i]);
    }
    EXPECT_EQ(found, expected);
  }
}

TEST(SquadMatchingTest, LeavesOutOnlyWhatFindsNothing) {
  // A fixed seed repeats the same cases in each run, so the printed case number is enough to find
  // a failing one again.
  Random random(1);
  for (int i = 0; i < 3000; ++i) {
    std::vector<SquadPower> squads(static_cast<std::size_t>(random.Next(1, 11)));
    std::vector<std::size_t> all;
    for (auto& squad : squads) {
      all.push_back(all.size());
      squad.power = random.Next(0, 20);
      squad.lethality = random.Next(0, 20);
      squad.isConqueror = random.Next(0, 4) == 0;
    }
    RegionNeed need;
    need.power = random.Next(0, 60);
    if (random.Next(0, 3) > 0) need.lethality = random.Next(0, 60);
    need.conqueror = random.Next(0, 3) == 0;
    PlainSearch plain{squads, need, 256, {}};
    plain.Run({}, all, 0);
    ASSERT_EQ(Find(squads, need, 256), plain.found) << "case " << i;
  }
}

}  // namespace
}  // namespace game::simulation
