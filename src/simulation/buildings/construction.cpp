// Construction on the players' orders.
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/prototype.h"
#include "platform/lockstep/transform.h"
#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/commands.h"
#include "simulation/combat/events.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/position_utils.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {
namespace {

constexpr FP kMaxHeightOfSite = 1;  // above the ground

// A site for the headquarters' fortification has just one kind to offer, so the id in the order is
// ignored there. Elsewhere an id that isn't among the player's buildings gives an empty reference,
// which Process refuses.
AssetRef<BuildingData> FindKind(const Frame& frame, const BuildingConstructor& constructor, bool isForHeadquarters,
                                std::int32_t idHashcode) {
  if (isForHeadquarters) {
    const auto* const data = frame.Find(constructor.constructionDataRef);
    return data ? data->headquartersInfo.hqPillboxRef : AssetRef<BuildingData>();
  }
  const auto* const found = frame.Resolve(constructor.availableBuildingData).Find(idHashcode);
  return found ? *found : AssetRef<BuildingData>();
}

// Doesn't ask whether the headquarters is finished or has fallen: as long as its entity has a
// Building, the player gets no second one.
bool HasHeadquarters(const Frame& frame, PlayerRef player) {
  for (const auto [entity, building, owner] : frame.Filter<Building, PlayerComponent>()) {
    const auto* const data = owner.value == player ? frame.Find(building.assetConf) : nullptr;
    if (data && data->buildingType == ConstructionType::Headquarters) return true;
  }
  return false;
}

// A reconstruction silences only the weapons; team points and resources go on, unlike in a
// construction. When it finishes, Activate enables the damager again.
void SetDamagerEnabled(Frame& frame, EntityRef building, bool isEnabled) {
  if (auto* const damager = frame.Get<Damager>(building)) damager->enabled = isEnabled;
}

// An order of a player, after what doesn't depend on the site's building has been tested. Pays last.
struct Order {
  Frame& frame;
  PlayerRef player;
  bool cheat;
  AssetRef<BuildingData> kind;
  const BuildingData& data;

  // The price is the full one of the ordered kind, also when it replaces another building. With
  // cheat nothing is subtracted.
  bool TryPay() const { return cheat || TrySubtractSupply(frame, data.cost, player); }

  bool TryConstruct(ConstructionPoint& site, const Transform3D& place) const {
    const auto ground = AttachToTerrain(frame, place.position);
    const auto* const prototype = frame.Find(data.prototype);
    // The building goes onto the ground, not to the height of the site. With the ground at 1, a
    // site at 2 is still accepted and one at 2.1 is refused.
    if (!prototype || ground.y + kMaxHeightOfSite < place.position.y) return false;
    if (!prototype->Has<Transform3D>()) {
      frame.Log(Severity::Error, Format("The prototype of building {0} has no transform", data.Path()));
      return false;
    }
    // Follows the last test that can refuse the order; from here on it must succeed, or the player
    // would have paid for nothing.
    if (!TryPay()) return false;
    // This link makes the site occupied and lets RemoveBuilding free it later.
    site.construction = StartConstruction(frame, kind, ground, place.rotation, player);
    if (auto* const statistics = TryGetStatistics(frame, player)) {
      if (data.buildingType == ConstructionType::Infrastructure) statistics->supplySpend.watchTower += data.cost;
      if (data.buildingType == ConstructionType::Fortification) statistics->supplySpend.pillbox += data.cost;
    }
    return true;
  }

  // Only its owner's cards know the new kind's level, and he is the one who is repaid.
  bool TryStartReconstruction(EntityRef entity) const {
    const auto* const building = frame.Get<Building>(entity);
    const auto* const owner = frame.Get<PlayerComponent>(entity);
    // Payment stands last in the chain, so that a failed test before it costs nothing. A second
    // order during a reconstruction ends at IsReconstructing and isn't charged.
    if (!building || !building->isBuilt || !owner || owner->value != player || IsReconstructing(frame, entity) ||
        !TryPay())
      return false;
    // The building stays built and keeps its old kind until BuildingReconstructionSystem has
    // counted this time down.
    frame.Set(entity, BuildingReconstructionComponent{kind, data.GetReconstructionTime()});
    SetDamagerEnabled(frame, entity, false);
    frame.Raise<EventOnBuildingReconstructionStarted>(entity, player, kind);
    return true;
  }
};

// Pays back supply for the time that was left, measured by the time that building takes; never more than the price.
void ReturnSupply(Frame& frame, PlayerRef player, const BuildingData& data, FP timeLeft) {
  const auto time = data.GetBuildingTime();
  // With a price of 60 and 1 of 2 seconds left, 30 come back. A reconstruction may take longer
  // than building: 4 seconds left of 2 would be twice the price, so the share is capped at 1.
  if (time > 0) TryAddResource(frame, player, BattleResourceType::Supply, data.cost * Min(timeLeft / time, 1), false);
}

void CancelReconstruction(Frame& frame, PlayerRef player, EntityRef building,
                          const BuildingReconstructionComponent& reconstruction) {
  const auto& data = *frame.Find(reconstruction.newBuildingDataRef);
  // Must come before the removal, because the reference points to the component that is removed.
  ReturnSupply(frame, player, data, reconstruction.timeLeft);
  frame.Remove<BuildingReconstructionComponent>(building);
  SetDamagerEnabled(frame, building, true);
  frame.Raise<EventOnBuildingReconstructionCanceled>(building, player);
}

}  // namespace

void ConstructBuildingByIdCommand::Execute(Frame& frame, PlayerRef player) {
  Process(frame, player, constructionSiteRef, buildingIdHashcode, false);
}

// Does the work for the command and can also be called directly, with cheat to build for free.
// Returns whether something was begun; a refused order changes nothing.
bool ConstructBuildingByIdCommand::Process(Frame& frame, PlayerRef player, EntityRef constructionSiteRef,
                                           std::int32_t buildingIdHashcode, bool cheat) {
  auto* const site = frame.Get<ConstructionPoint>(constructionSiteRef);
  const auto* const place = frame.Get<Transform3D>(constructionSiteRef);
  const auto* const owner = frame.Get<PlayerComponent>(constructionSiteRef);
  const auto* const constructor = TryGetBuildingConstructor(frame, player);
  // A site of a team-mate will do for a new building, and the one who orders pays and owns it.
  // Rebuilding is stricter and asks for the building's owner.
  if (!site || !place || !owner || !constructor || !ArePlayersInSameTeam(frame, player, owner->value)) return false;

  const bool isForHeadquarters = HasAny(site->constructionsFilter, ConstructionType::HQFortification);
  const auto kind = FindKind(frame, *constructor, isForHeadquarters, buildingIdHashcode);
  const auto* const data = frame.Find(kind);
  if (!data || !HasAny(site->constructionsFilter, data->buildingType) ||
      (data->buildingType == ConstructionType::Headquarters && HasHeadquarters(frame, player)))
    return false;

  const Order order{frame, player, cheat, kind, *data};
  // A reference to a building that no longer exists counts as a free site. On an occupied one the
  // order means a reconstruction, except at the headquarters, whose fortification can't be
  // replaced.
  if (!frame.IsValid(site->construction)) return order.TryConstruct(*site, *place);
  return !isForHeadquarters && order.TryStartReconstruction(site->construction);
}

void CancelConstructBuildingCommand::Execute(Frame& frame, PlayerRef player) {
  const auto* const building = frame.IsValid(buildingRef) ? frame.Get<Building>(buildingRef) : nullptr;
  const auto* const owner = frame.Get<PlayerComponent>(buildingRef);
  if (!building || !owner || owner->value != player || frame.Has<ConstructionCancellationCooldown>(buildingRef)) return;
  // Comes before the test of isBuilt, since a building under reconstruction is built and would be
  // turned away there.
  if (const auto* const reconstruction = frame.Get<BuildingReconstructionComponent>(buildingRef))
    return CancelReconstruction(frame, player, buildingRef, *reconstruction);
  const auto* const data = frame.Find(building->assetConf);
  if (building->isBuilt || !data || data->buildingType == ConstructionType::Headquarters) return;
  // The time left is read from the building, so the supply is returned before the building is
  // removed.
  ReturnSupply(frame, player, *data, building->buildingTimeLeft);
  RemoveBuilding(frame, buildingRef, true);
}

}  // namespace game::simulation
