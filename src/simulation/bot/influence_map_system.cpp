/*
 * Fills the region grids of each bot, one step per tick over the first six ticks of every period,
 * so that the cost is spread out. Update picks the step from the tick number and hands it to an
 * Observer, which judges friend and enemy from the team of the bot's owner. The steps sum values
 * by region, and some then scale the sums or let them spread to regions nearby. Steps that spread
 * share one temporary grid, so they must run one after another. The two conversions near the end
 * tie positions to region indices.
 */
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/bot/influence_map.h"
#include "simulation/bot/troops_systems.h"
#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/teams.h"
#include "simulation/model/math.h"
#include "simulation/model/runtime_config.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

using Personality = AIPData::AIPersonality;

constexpr std::int32_t kMapPeriod = 100;  // ticks in which each map is made once
// Power above this no longer shows in a scaled grid: 5000 and 8000 both become 255.
constexpr std::int32_t kMostPower = 5000;
constexpr FP kRelaxationCoefficient = 0.5_fp;
constexpr FP kHeightOfMiddle = 16;

void AddTo(InfluenceGrid& grid, std::int32_t region, FP value) {
  // The check is needed because FromPositionToArrayIndex doesn't limit its result to the grid.
  if (IsRegion(region)) grid[static_cast<std::size_t>(region)] += value;
}

// Scales the values to the range from 0 to 255.
void Scale(InfluenceGrid& grid) {
  // A power of 2500 becomes 127.5, and a negative sum becomes 0.
  for (auto& value : grid) value = Clamp(value, 0, kMostPower) / kMostPower * 255;
}

// Gives a part of each value to the regions around it, less to the farther ones.
void DoMapRelaxation(InfluenceGrid& map, InfluenceGrid& tempMap, FP coefficient, std::int32_t cycles) {
  // Shares are collected apart from the map and joined to it at the end. Written straight into the
  // map, a share just received would be spread again when the loop reached that region.
  tempMap.fill(0);
  for (std::int32_t i = 0; i < kInfluenceMapCells; ++i) {
    const auto value = ValueAt(map, i);
    if (value == 0) continue;
    for (std::int32_t j = 0; j < kInfluenceMapCells; ++j) {
      const auto distance = GetRegionDistance(i, j);
      // With a value of 100, a coefficient of 0.5 and 2 cycles, a neighbour gets 50 and a region
      // two away gets 25. The source gives nothing up, and 0 cycles spread nothing.
      if (distance != 0 && distance <= cycles) AddTo(tempMap, j, coefficient / distance * value);
    }
  }
  Additive(map, tempMap);
}

// One bot's view.
class Observer {
 public:
  Observer(const Frame& frame, PlayerRef player) : _frame(frame), _player(player) {}

  void CalculateStrategicValueMap(InfluenceMap& map, const Personality& personality) const {
    // This grid is neither scaled nor spread, so it holds plain sums of the personality's weights.
    map.strategicValueMap.fill(0);
    for (const auto [entity, transform] : _frame.Filter<Transform3D>())
      if (const auto value = GetEntityStrategicValue(entity, personality))
        AddTo(map.strategicValueMap, FromPositionToArrayIndex(_frame, transform.position), value);
  }

  void CalculateOffensiveValueMap(InfluenceMap& map, const Personality& personality) const {
    SumPower(map.offensiveMap, [&](EntityRef, PlayerRef owner) { return IsEnemy(owner); });
    // Enemy power is spread before the threat of the headquarters is added, because that threat
    // has a coefficient and a reach of its own. Scaling comes last, so the final values stay
    // within 255.
    DoMapRelaxation(map.offensiveMap, map.tempMap, kRelaxationCoefficient, 1);
    CalculateGlobalOffensiveMap(map, personality);
    Additive(map.offensiveMap, map.globalOffensiveMap);
    Scale(map.offensiveMap);
  }

  void CalculateDefensiveValueMap(InfluenceMap& map) const {
    SumPower(map.defensiveMap, [&](EntityRef, PlayerRef owner) { return !IsEnemy(owner); });
    ScaleAndRelax(map.defensiveMap, map.tempMap);
  }

  void CalculateScheduledDefensiveValueMap(ScheduledDefensiveMap& map) const {
    map.scheduledDefensiveMap.fill(0);
    for (const auto [entity, ai, owner] : _frame.Filter<UnitAI, PlayerComponent>())
      if (ai.task.type == AITaskType::HoldRegion && !IsEnemy(owner.value))
        AddTo(map.scheduledDefensiveMap, ai.task.value, GetPowerOfSquad(_frame, entity));
    Scale(map.scheduledDefensiveMap);
  }

  void CalculateSquadValueMap(InfluenceGrid& grid, InfluenceGrid& tempMap, bool ofEnemies) const {
    SumPower(grid, [&](EntityRef entity, PlayerRef owner) {
      // Shooters without a Unit component are left out here, though the offensive and defensive
      // maps count them.
      return _frame.Has<Unit>(entity) && IsEnemy(owner) == ofEnemies;
    });
    ScaleAndRelax(grid, tempMap);
  }

 private:
  bool IsEnemy(PlayerRef owner) const { return !ArePlayersInSameTeam(_frame, owner, _player); }

  std::int32_t GetEntityStrategicValue(EntityRef entity, const Personality& personality) const {
    std::int32_t value = 0;
    const auto* const owner = _frame.Get<PlayerComponent>(entity);
    // An entity without an owner is judged as if it belonged to an empty PlayerRef.
    if (IsEnemy(owner ? owner->value : PlayerRef())) {
      // An entity with both components gets only the strategic point's value, while the squad and
      // headquarters values below are added on top.
      if (_frame.Has<VictoryPointsDebiting>(entity))
        value += personality.strategicPointStrategicValue;
      else if (_frame.Has<ResourceGenerator>(entity))
        value += personality.resourceGeneratorStrategicValueMultiplier;
      if (_frame.Has<Squad>(entity)) value += personality.damagerStrategicValue;
      const auto* const building = _frame.Get<Building>(entity);
      const auto* const data = building ? _frame.Find(building->assetConf) : nullptr;
      if (data && data->buildingType == ConstructionType::Headquarters) value += personality.buildingStrategicValue;
    }
    // This stands outside the enemy check, so a neutral package counts whoever its owner is.
    const auto* const package = _frame.Get<ResourcePackagePoint>(entity);
    if (package && package->state == ResourcePackagePointState::Neutral)
      value += personality.resourcePackageStrategicValue;
    return value;
  }

  // Takes in everything that shoots and that `Counts` accepts.
  template <class Counts>
  void SumPower(InfluenceGrid& grid, const Counts& counts) const {
    grid.fill(0);
    for (const auto [entity, damager, owner, transform] : _frame.Filter<Damager, PlayerComponent, Transform3D>())
      if (counts(entity, owner.value))
        AddTo(grid, FromPositionToArrayIndex(_frame, transform.position), GetPowerOfUnit(_frame, entity));
  }

  // The threat that comes from the enemy's headquarters.
  void CalculateGlobalOffensiveMap(InfluenceMap& map, const Personality& personality) const {
    map.globalOffensiveMap.fill(0);
    const auto headquarters = GetCommandCentersPositions(_frame, GetPlayerTeamIdx(_frame, _player)).second;
    AddTo(map.globalOffensiveMap, FromPositionToArrayIndex(_frame, headquarters),
          personality.enemyCommandCenterOffensiveValue);
    DoMapRelaxation(map.globalOffensiveMap, map.tempMap, personality.enemyCommandCenterRelaxationCoefficient,
                    personality.enemyCommandCenterRelaxationCycles);
  }

  // Scaling comes first here, so spreading can lift a value above 255: two neighbours at 255 end
  // at 382.5 each.
  static void ScaleAndRelax(InfluenceGrid& grid, InfluenceGrid& tempMap) {
    Scale(grid);
    DoMapRelaxation(grid, tempMap, kRelaxationCoefficient, 1);
  }

  const Frame& _frame;
  const PlayerRef _player;
};

}  // namespace

std::int32_t FromPositionToArrayIndex(const Frame& frame, FPVector3 position) {
  const auto mapSize = frame.Setup<RuntimeConfig>().mapSize;
  const auto cellSize = FP(mapSize) / kInfluenceMapSide;
  // Both axes are measured down from the greatest coordinate. On a map of size 150 a cell is 10
  // wide, so x = 43 lies 3.2 cells from the edge and falls in column 3.
  const auto column = Abs((position.x - mapSize / 2) / cellSize).ToInt();
  const auto row = Abs((position.z - mapSize / 2) / cellSize).ToInt();
  return row * kInfluenceMapSide + column;
}

FPVector3 FromRegionIndexToPosition(const Frame& frame, std::int32_t regionIndex) {
  const auto mapSize = frame.Setup<RuntimeConfig>().mapSize;
  const auto cellSize = FP(mapSize) / kInfluenceMapSide;
  // This is the middle of region 0, half a cell in from the edge. On a map of size 150 it is 70,
  // and region 17, in row 1 and column 2, gets x = 50 and z = 60.
  const auto first = mapSize / 2 - FP(mapSize) / (2 * kInfluenceMapSide);
  return {first - regionIndex % kInfluenceMapSide * cellSize, kHeightOfMiddle,
          first - regionIndex / kInfluenceMapSide * cellSize};
}

void InfluenceMapSystem::Update(Frame& frame) {
  const auto phase = frame.Number() % kMapPeriod;
  // Predicted frames are left out, so the grids change only in confirmed ones. From phase 6 on,
  // the grids keep their values until the next period.
  if (frame.IsPredicted() || phase > 5) return;
  for (auto [entity, bot, map, owner] : frame.Filter<Bot, InfluenceMap, PlayerComponent>()) {
    const Observer observer(frame, owner.value);
    auto* const squads = frame.Get<ScheduledDefensiveMap>(entity);
    // The personality is looked up only in the two phases that use its weights.
    if (phase == 0) observer.CalculateStrategicValueMap(map, GetCurrentPersonality(frame, bot, owner.value));
    if (phase == 1) observer.CalculateOffensiveValueMap(map, GetCurrentPersonality(frame, bot, owner.value));
    if (phase == 2) observer.CalculateDefensiveValueMap(map);
    // ScheduledDefensiveMap is optional: a bot without it still gets the three maps above.
    if (!squads) continue;
    if (phase == 3) observer.CalculateScheduledDefensiveValueMap(*squads);
    if (phase == 4) observer.CalculateSquadValueMap(squads->squadDefensiveMap, map.tempMap, false);
    if (phase == 5) observer.CalculateSquadValueMap(squads->squadOffensiveMap, map.tempMap, true);
  }
}

}  // namespace game::simulation
