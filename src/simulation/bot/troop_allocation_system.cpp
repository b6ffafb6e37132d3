/*
 * Decides at fixed intervals to which region each bot sends its free squads. A TroopAllocation
 * lives for one decision: it collects the valuable regions, the free squads and the enemy's
 * lethality, lets FindMatchings propose sets of squads for each region, and keeps the best-scored
 * set of each. The best of these is then sent and given a task, so those squads are no longer free
 * at the next decision unless they only went to a point of their own team. Sorting breaks all ties
 * by index or rank, so the outcome doesn't depend on the sorting algorithm.
 */
#include <algorithm>
#include <array>

#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/bot/influence_map.h"
#include "simulation/bot/short_list.h"
#include "simulation/bot/squad_matching.h"
#include "simulation/bot/troops_systems.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/squads/squad_evaluation.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kAllocationPeriod = 110;  // ticks
// Only the better half of the map's cells is looked at, which bounds the work and the size of the
// lists.
constexpr std::size_t kMostRegions = kInfluenceMapCells / 2;
constexpr std::size_t kMatchingsPerRegion = 256;

// The best squads for a region.
struct Allocation {
  std::int32_t region = 0;
  // Place in the list of valuable regions, with 0 for the most valuable. It is different for each
  // allocation and so settles ties.
  std::int32_t rank = 0;  // of the region
  SquadsMatching squads;
  FP matchingValue;
  // From here on the values are kept only for the log; the choice needs just matchingValue and
  // rank.
  FP midDistance;
  FP overPower;
  FP strategicValue;
  FP offensiveValue;
  FP defensiveValue;

  std::string ToString() const {
    return Format(
        "Region index: {0}; Matching: {1}; Offensive: {2}; Defensive: {3}; Strategic value: {4}; MidDistance: {5}; "
        "OverPower: {6}",
        region, matchingValue, offensiveValue, defensiveValue, strategicValue, midDistance, overPower);
  }
};

// One bot's decision.
class TroopAllocation {
 public:
  // All but the player is kept by reference, so the object must not outlive the frame's data it
  // was made from.
  TroopAllocation(Frame& frame, PlayerRef player, const AIPData::AIPersonality& personality, const InfluenceMap& map,
                  const ScheduledDefensiveMap& scheduled)
      : _frame(frame), _player(player), _personality(personality), _map(map), _scheduled(scheduled) {}

  // The first three steps fill what the matching reads, so they must come before it. Call it once
  // per object: the lists only grow, and a second run would add everything again.
  void Run(bool isLogged) {
    FindStrategicValuableRegions();
    GetMyFreeSquads();
    GetLethalityInRegions();
    MatchSquadsToRegions();
    // The later region comes first when two are as good.
    const auto best = _best.All();
    std::ranges::sort(best, [](const Allocation& a, const Allocation& b) {
      return a.matchingValue != b.matchingValue ? a.matchingValue > b.matchingValue : a.rank > b.rank;
    });
    if (isLogged) Log(best);
    // Only one region is served per decision; the others are weighed anew at the next one.
    if (!best.empty()) SendUnitsToPosition(best[0]);
  }

 private:
  void FindStrategicValuableRegions() {
    ShortList<std::int32_t, kInfluenceMapCells> all;
    for (std::int32_t i = 0; i < kInfluenceMapCells; ++i)
      if (ValueAt(_map.strategicValueMap, i) > 0) all.Add(i);
    const auto sorted = all.All();
    std::ranges::sort(sorted, [&](std::int32_t a, std::int32_t b) {
      const auto difference = ValueAt(_map.strategicValueMap, a) - ValueAt(_map.strategicValueMap, b);
      return difference != 0 ? difference > 0 : a < b;
    });
    // The cut to kMostRegions keeps Add within the capacity of the list.
    for (const auto region : sorted.first(std::min(sorted.size(), kMostRegions))) _regions.Add(region);
  }

  void GetMyFreeSquads() {
    for (const auto [entity, squad, owner, transform] : _frame.Filter<Squad, PlayerComponent, Transform3D>()) {
      if (owner.value != _player || !squad.isAlive || !HasNoTask(_frame, entity)) continue;
      // A matching stores each squad's place in four bits, so 16 squads with places 0 to 15 are
      // the most it can name. Further ones are left out after the log entry, and the decision goes
      // on with those already collected.
      if (_squads.IsFull())
        return _frame.Log(Severity::Error,
                          "Number of units is more than SquadsArrayLength. Please increase this constant");
      _squads.Add({entity, GetPowerOfSquad(_frame, entity).ToInt(), GetLethalityOfSquad(_frame, entity),
                   _frame.Has<Conqueror>(entity)});
    }
  }

  void GetLethalityInRegions() {
    for (const auto [entity, squad, owner, transform] : _frame.Filter<Squad, PlayerComponent, Transform3D>()) {
      const auto region = FromPositionToArrayIndex(_frame, transform.position);
      // The region is checked first because it becomes an array index. Everyone outside the
      // player's team counts as an enemy here.
      if (squad.isAlive && IsRegion(region) && !ArePlayersInSameTeam(_frame, owner.value, _player))
        _lethality[static_cast<std::size_t>(region)] += GetLethalityOfSquad(_frame, entity);
    }
  }

  void MatchSquadsToRegions() {
    const auto regions = _regions.All();
    // All regions share one budget. With 10 regions it is 2560; if the first uses 100, 2460 are
    // left for the rest, so a later region may look at more than 256. FindMatchings doesn't report
    // more than its limit, so the subtraction can't wrap around.
    auto room = regions.size() * kMatchingsPerRegion;
    for (std::size_t i = 0; i < regions.size(); ++i) {
      const auto region = regions[i];
      const auto scheduled = ValueAt(_scheduled.scheduledDefensiveMap, region);
      const auto neededPower = ValueAt(_map.offensiveMap, region) - scheduled;
      // Defence that is already scheduled lowers the need. With a threat of 40 and 50 scheduled,
      // the region is skipped; with 100 and 40, at a ratio of 1.5, squads with a power of 90 are
      // needed. A region without schedule or threat stays in, since it may still be worth taking.
      if (scheduled > 0 && neededPower <= 0) continue;
      const RegionNeed need{neededPower * _personality.minMatchingForceRatio, ValueAt(_lethality, region),
                            IsConquerorRequired(_frame, _player, region)};
      room -= AddBestMatching(region, static_cast<std::int32_t>(i), need, room);
    }
  }

  // Adds the earliest best one among the region's first matchings, and returns how many it has looked at.
  std::size_t AddBestMatching(std::int32_t region, std::int32_t rank, const RegionNeed& need, std::size_t limit) {
    const auto distances = GetDistances(region);
    const auto strategic = ValueAt(_map.strategicValueMap, region);
    const auto offensive = ValueAt(_map.offensiveMap, region);
    const auto defensive = ValueAt(_map.defensiveMap, region);
    // The part of the score that is the same for all matchings of the region.
    const auto base = strategic + defensive * _personality.defensivePriority - offensive * _personality.threatPriority;
    Allocation best;
    const auto score = [&](const SquadsMatching& matching) {
      const auto distance = GetMidDistance(matching, distances);
      const auto overPower = matching.totalPower - offensive;
      // With a power of 50 against a threat of 30, a base of -5, a distance of 100 and a distance
      // priority of 0.2, the value is 20 - 5 - 20 = -5. Negative values are fine, as only the
      // comparison matters.
      const auto value = overPower + base - distance * _personality.distancePriority;
      // A length of zero marks that nothing has been scored yet, so the first matching is taken
      // even if its value is negative.
      if (best.squads.length == 0 || value > best.matchingValue)
        best = {region, rank, matching, value, distance, overPower, strategic, offensive, defensive};
    };
    // The reference wrapper keeps std::function from copying the lambda, which might need memory.
    const auto count = FindMatchings(_squads.All(), need, limit, std::ref(score));
    if (count > 0) _best.Add(best);
    return count;
  }

  using Distances = std::array<FP, SquadsMatching::kMostSquads>;

  Distances GetDistances(std::int32_t region) const {
    Distances distances;
    const auto middle = FromRegionIndexToPosition(_frame, region);
    // Distances stand in the order of _squads, so a matching's places index both. Entries past the
    // last squad aren't filled and aren't read.
    std::ranges::transform(_squads.All(), distances.begin(), [&](const SquadPower& squad) {
      return Distance(_frame.Get<Transform3D>(squad.squad)->position, middle);
    });
    return distances;
  }

  // Returns the mean distance of the matching's squads, where 255 is the way between the headquarters.
  FP GetMidDistance(const SquadsMatching& matching, const Distances& distances) const {
    FP sum;
    for (std::int32_t i = 0; i < matching.length; ++i) sum += distances[matching[i]];
    // FindMatchings reports no empty matching, so the length is at least 1.
    const auto mean = sum / matching.length;
    const auto whole = _frame.Globals<Globals>().distanceBetweenHQs;
    // A mean of 50 with 200 between the headquarters gives 63.75, and anything beyond 200 stays at
    // 255. Without a known distance the mean is used as it is.
    return whole > 0 ? Clamp01(mean / whole) * 255 : mean;
  }

  void SendUnitsToPosition(const Allocation& allocation) {
    ShortList<EntityRef, SquadsMatching::kMostSquads> squads;
    for (std::int32_t i = 0; i < allocation.squads.length; ++i) {
      const auto squad = _squads.All()[allocation.squads[i]].squad;
      // Squads already in the region get neither an order nor a task. If that leaves nobody, this
      // decision sends no one.
      if (FromPositionToArrayIndex(_frame, _frame.Get<Transform3D>(squad)->position) != allocation.region)
        squads.Add(squad);
    }
    if (squads.All().empty()) return;
    const auto [position, ignoreTask] = GetPositionInRegion(allocation.region);
    MoveSquadsGroup(_frame, squads.All(), {.target = position, .attackAllowed = true});
    if (ignoreTask) return;
    for (const auto squad : squads.All())
      if (auto* const task = BeginTask(_frame, squad)) {
        task->type = AITaskType::HoldRegion;
        task->value = allocation.region;
      }
  }

  // What can be captured there, or the middle. Squads that only go to a point of their team stay free for other tasks.
  std::pair<FPVector3, bool> GetPositionInRegion(std::int32_t region) const {
    // Resource packages come before capture points, and the first one found in the region is
    // taken.
    for (const auto [entity, package, transform] : _frame.Filter<ResourcePackagePoint, Transform3D>())
      if (FromPositionToArrayIndex(_frame, transform.position) == region) return {transform.position, false};
    for (const auto [entity, point, owner, transform] : _frame.Filter<CapturePoint, PlayerComponent, Transform3D>())
      if (FromPositionToArrayIndex(_frame, transform.position) == region)
        return {transform.position, ArePlayersInSameTeam(_frame, owner.value, _player)};
    return {FromRegionIndexToPosition(_frame, region), false};
  }

  void Log(std::span<const Allocation> best) const {
    std::string text;
    for (const auto& allocation : best) text += allocation.ToString() + "\n";
    if (best.empty()) text = Format("Cant send anyone. My free squads amount: {0}", _squads.All().size());
    _frame.Log(Severity::Warning, text);
  }

  Frame& _frame;
  const PlayerRef _player;
  const AIPData::AIPersonality& _personality;
  const InfluenceMap& _map;
  const ScheduledDefensiveMap& _scheduled;

  ShortList<std::int32_t, kMostRegions> _regions;  // the most valuable ones first
  // Matchings refer to squads by their place here, so the order must not change once matching has
  // begun.
  ShortList<SquadPower, SquadsMatching::kMostSquads> _squads;
  ShortList<Allocation, kMostRegions> _best;
  // Must start at zero because lethality is added up in it.
  InfluenceGrid _lethality{};  // of the enemy
};

}  // namespace

void TroopAllocationSystem::Update(Frame& frame) {
  if (frame.IsPredicted() || frame.Number() % kAllocationPeriod != 0 || frame.Globals<Globals>().freezeBotLogic) return;
  // Stands in for bots that have no schedule of their own; it is constant and shared by all of
  // them.
  static const ScheduledDefensiveMap kNothingScheduled;
  for (const auto [entity, bot, map, owner] : frame.Filter<Bot, InfluenceMap, PlayerComponent>()) {
    if (!bot.isBot) continue;
    const auto* const scheduled = frame.Get<ScheduledDefensiveMap>(entity);
    TroopAllocation(frame, owner.value, GetCurrentPersonality(frame, bot, owner.value), map,
                    scheduled ? *scheduled : kNothingScheduled)
        .Run(frame.Setup<RuntimeConfig>().debugMode && bot.debugTroopAllocation && owner.value == PlayerRef(0));
  }
}

}  // namespace game::simulation
