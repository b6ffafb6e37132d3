/*
 * Carries out one entry of a bot's building order, by recruiting a squad or by starting a
 * building. TryBuildEntityByAssetRef makes a BotBuilder for the call and picks the way by the kind
 * of asset. Both ways first compare what the bot has with what the order wants, then check the
 * price, and only then act. A default BuildResult means that nothing was done; a lack of supply is
 * reported through interruptIteration.
 */
#include "simulation/bot/bot_builder.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/prototype.h"
#include "platform/lockstep/transform.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/influence_map.h"
#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/commands.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/teams.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kInfluenceReach = 3;  // regions around a site that count

class BotBuilder {
 public:
  // The entity must have a Bot and a PlayerComponent, which are used unchecked, while the
  // influence map may be missing. The index must lie within the order: 2 keeps the first three
  // entries, and the third is the one to be done.
  BotBuilder(Frame& frame, EntityRef bot, const BuildingOrderData& order, std::int32_t entryIndex)
      : _frame(frame),
        _bot(*frame.Get<Bot>(bot)),
        _map(frame.Get<InfluenceMap>(bot)),
        _player(frame.Get<PlayerComponent>(bot)->value),
        _entries(std::span(order.buildingsOrder).first(static_cast<std::size_t>(entryIndex) + 1)),
        _entry(_entries.back()) {}

  BuildResult TryRecruitSquad(const EntityPrototype& prototype) {
    const auto* const squad = prototype.Get<Squad>();
    const auto* const data = squad ? _frame.Find(squad->assetConf) : nullptr;
    const auto* const recruiter = TryGetRecruiter(_frame, _player);
    // If the order asks for the same type in its first and third entries, the third wants two
    // squads, so one living squad leaves room for another.
    if (!data || !recruiter || GetSquadsAmount(data->UnitType) >= GetWantedAmount(prototype, data->UnitType)) return {};
    // Too few team points only pass this entry over, unlike too little supply below.
    if (!CanPay(data->TeamPointsCost, BattleResourceType::Teampoints)) return {};
    const auto id = data->metaConnector.idHashcode;
    // A squad that isn't among the player's recruits is passed over.
    const auto* const recruit = _frame.Resolve(recruiter->recruits).Find(id);
    const auto* const config = recruit ? _frame.Find(*recruit) : nullptr;
    if (!config) return {};
    if (!CanPay(config->info.price.supply, BattleResourceType::Supply)) return {.interruptIteration = true};
    const auto recruited = TryRecruitUnit(_frame, {.player = _player,
                                                   .creator = TryGetRecruiterRef(_frame, _player),
                                                   .squadHash = id,
                                                   .cheat = _entry.cheat,
                                                   .instant = _entry.instant});
    return {.success = static_cast<bool>(recruited)};
  }

  BuildResult TryBuild(const BuildingData& data) {
    const auto type = data.buildingType;
    // Relies on the order of the enum's values: types before Infrastructure are never built here.
    if (type < ConstructionType::Infrastructure || GetBuildingsAmount(type) >= _entry.buildingEntityCount) return {};
    // Looked for before the price is checked, so that a lack of supply interrupts only when there
    // is somewhere to build.
    const auto site = TryGetConstructionPoint(type);
    if (!site) return {};
    if (!CanPay(data.cost, BattleResourceType::Supply)) return {.interruptIteration = true};
    const bool hasBegun =
        ConstructBuildingByIdCommand::Process(_frame, _player, site, data.id.idHashcode, _entry.cheat);
    return {hasBegun, hasBegun};
  }

 private:
  bool CanPay(std::int32_t price, BattleResourceType resource) const {
    // With cheat set, the stock isn't looked at.
    return _entry.cheat || HasBattleResource(_frame, _player, price, resource);
  }

  // How many the order wants, by this entry and those before it.
  std::int64_t GetWantedAmount(const EntityPrototype& prototype, UnitType type) const {
    const auto* const card = prototype.Get<MetaInfo>();
    // An entry that matches by both card and type still counts once.
    return std::ranges::count_if(_entries, [&](const BuildingOrderData::BuildingOrderInfo& entry) {
      return (entry.useSquadId && card && entry.squadId.idHashcode == card->idHashcode) ||
             (entry.HasUnitType() && entry.unitType == type);
    });
  }

  std::int64_t GetSquadsAmount(UnitType type) const {
    std::int64_t count = 0;
    for (const auto [entity, squad, owner] : _frame.Filter<Squad, PlayerComponent>()) {
      // Only living squads count, so one that is lost makes room for a replacement.
      const auto* const data = owner.value == _player && squad.isAlive ? _frame.Find(squad.assetConf) : nullptr;
      count += data && data->UnitType == type;
    }
    return count;
  }

  // Doesn't count the pillboxes that the map began with; those at the headquarters stand on sites of their own.
  std::int32_t GetBuildingsAmount(ConstructionType type) const {
    std::int32_t count = 0;
    if (type == ConstructionType::HQFortification) {
      // Counts occupied sites instead of buildings.
      for (const auto [entity, site, owner] : _frame.Filter<ConstructionPoint, PlayerComponent>())
        count += owner.value == _player && HasAny(site.constructionsFilter, type) && _frame.IsValid(site.construction);
      return count;
    }
    // Unfinished buildings count too, so the bot doesn't order more while one is under
    // construction.
    for (const auto [entity, building, owner] : _frame.Filter<Building, PlayerComponent>()) {
      const auto* const data = owner.value == _player ? _frame.Find(building.assetConf) : nullptr;
      count += data && data->buildingType == type && !(type == ConstructionType::Fortification && building.initial);
    }
    return count;
  }

  // The free site where the bot is strongest, the last one of equals. Empty while the team is still taking a point with
  // a free site.
  EntityRef TryGetConstructionPoint(ConstructionType type) const {
    const bool isAtPoint = type != ConstructionType::HQFortification;
    EntityRef best;
    FP bestInfluence;
    for (const auto [entity, site, transform, owner] :
         _frame.Filter<ConstructionPoint, Transform3D, PlayerComponent>()) {
      // Sites of allies are as good as the bot's own.
      if (!HasAny(site.constructionsFilter, type) || _frame.IsValid(site.construction) ||
          !ArePlayersInSameTeam(_frame, owner.value, _player))
        continue;
      // Ends the whole search and doesn't just skip the site. It comes after the check for free
      // sites, so a point whose sites are all occupied doesn't hold the bot up.
      if (isAtPoint && !IsHeldFully(site.capturePointId)) return {};
      const auto influence = CalculateInfluence(transform.position);
      // Testing best first lets the first site in even if its influence is negative: of -4 and
      // then -2, the first is taken and the second replaces it. A site that was hit lately never
      // becomes the best, however strong the bot is there.
      if ((best && influence < bestInfluence) || (isAtPoint && WasDestroyedLately(type, site.capturePointId))) continue;
      best = entity;
      bestInfluence = influence;
    }
    return best;
  }

  bool IsHeldFully(CapturePointId id) const {
    for (const auto [entity, point] : _frame.Filter<CapturePoint>()) {
      // Points that don't match or have no data are ignored, so an id without a point counts as
      // held.
      const auto* const data = point.idForFirstPlayer == id ? _frame.Find(point.capturePointData) : nullptr;
      if (data && point.timer < data->timerMax) return false;
    }
    return true;
  }

  bool WasDestroyedLately(ConstructionType type, CapturePointId id) const {
    // Infrastructure has its own record of losses; all other types that get here share that of the
    // pillboxes.
    const auto* const time =
        _frame
            .Resolve(type == ConstructionType::Infrastructure ? _bot.watchtowerDestroyedInPointCooldown
                                                              : _bot.pillboxDestroyedInPointCooldown)
            .Find(static_cast<std::int32_t>(id));
    // With a loss at 100 seconds and a selfDelay of 30, the point is barred until 130 and free
    // again from then on. Without a recorded loss it is never barred.
    return time && _frame.GameTime() < *time + _entry.selfDelay;
  }

  // The bot's strength around a position against that of the enemy.
  FP CalculateInfluence(FPVector3 position) const {
    FP sum;
    const auto region = FromPositionToArrayIndex(_frame, position);
    // Without a map or a valid region the influence is neutral, so such sites tie and the later
    // one wins.
    if (!_map || !IsRegion(region)) return sum;
    // The site's own region is left out. A neighbour with a defensive value of 10 and an offensive
    // one of 4 adds 6; one at distance 3 still counts, one at 4 doesn't.
    for (std::int32_t i = 0; i < kInfluenceMapCells; ++i)
      if (i != region && GetRegionDistance(i, region) <= kInfluenceReach)
        sum += ValueAt(_map->defensiveMap, i) - ValueAt(_map->offensiveMap, i);
    return sum;
  }

  // The members refer to the frame's components and to the order, so a builder mustn't outlive the
  // call that it was made for.
  Frame& _frame;
  const Bot& _bot;
  const InfluenceMap* const _map;
  const PlayerRef _player;
  // Must stay declared before _entry, which is initialized from its last element.
  const std::span<const BuildingOrderData::BuildingOrderInfo> _entries;  // up to the one that is to be done
  const BuildingOrderData::BuildingOrderInfo& _entry;
};

}  // namespace

BuildResult TryBuildEntityByAssetRef(Frame& frame, EntityRef bot, const BuildingOrderData& order,
                                     std::int32_t entryIndex, std::uint64_t asset) {
  BotBuilder builder(frame, bot, order, entryIndex);
  // The asset is tried as a prototype first and as building data only if there is none.
  if (const auto* const prototype = frame.Find(AssetRef<EntityPrototype>{asset}))
    return builder.TryRecruitSquad(*prototype);
  const auto* const data = frame.Find(AssetRef<BuildingData>{asset});
  // An asset that is neither gives an empty result.
  return data ? builder.TryBuild(*data) : BuildResult();
}

}  // namespace game::simulation
