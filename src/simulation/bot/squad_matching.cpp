#include "simulation/bot/squad_matching.h"

#include <bit>

namespace game::simulation {
namespace {

struct Sums {
  FP power;
  FP lethality;
  std::int32_t conquerors = 0;

  Sums operator+(const SquadPower& squad) const {
    return {power + squad.power, lethality + squad.lethality, conquerors + squad.isConqueror};
  }
  Sums operator-(const SquadPower& squad) const {
    return {power - squad.power, lethality - squad.lethality, conquerors - squad.isConqueror};
  }
  bool AreEnoughFor(const RegionNeed& need) const {
    return power >= need.power && lethality >= need.lethality && (conquerors > 0 || !need.conqueror);
  }
};

struct Search {
  // Sets of squads have a bit for each.
  using Set = std::uint32_t;
  static std::size_t FirstOf(Set set) { return static_cast<std::size_t>(std::countr_zero(set)); }
  static Set WithoutFirst(Set set) { return set & (set - 1); }

  // Tries the candidates as the next one. `reachable` is what all of them come to together with the chosen ones: where
  // that isn't enough, nothing is left to find.
  void Extend(const SquadsMatching& chosen, const Sums& sums, Set candidates, Sums reachable) {
    if (candidates == 0 && chosen.length > 0 && sums.AreEnoughFor(need)) Record(chosen);
    auto later = candidates;  // those that may follow; fewer after each search among them
    for (; candidates != 0; candidates = WithoutFirst(candidates)) {
      if (count >= limit || !reachable.AreEnoughFor(need)) return;
      const auto next = FirstOf(candidates);
      const auto extended = chosen.With(next, squads[next].power);
      const auto extendedSums = sums + squads[next];
      if (chosen.length > 0 && extendedSums.AreEnoughFor(need)) {
        Record(extended);
        continue;
      }
      Extend(extended, extendedSums, later & ~(Set{1} << next), reachable);
      reachable = reachable - squads[FirstOf(later)];
      later = WithoutFirst(later);
    }
  }

  void Record(const SquadsMatching& matching) {
    ++count;
    visit(matching);
  }

  std::span<const SquadPower> squads;
  const RegionNeed& need;
  std::size_t limit;
  const MatchingVisitor& visit;
  std::size_t count = 0;
};

}  // namespace

std::size_t FindMatchings(std::span<const SquadPower> squads, const RegionNeed& need, std::size_t limit,
                          const MatchingVisitor& visit) {
  Sums all;
  for (const auto& squad : squads) all = all + squad;
  Search search{squads, need, limit, visit};
  search.Extend({}, {}, (Search::Set{1} << squads.size()) - 1, all);
  return search.count;
}

}  // namespace game::simulation
