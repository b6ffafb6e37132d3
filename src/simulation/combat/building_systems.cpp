/*
 * Creates finished buildings and answers lookups about headquarters and constructors. All state is
 * in the frame passed in, so nothing is kept between calls. The list of available buildings is
 * filled when a BuildingConstructor is added, so its data reference and its owner must be set by
 * then.
 */
#include "simulation/combat/building_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/building_data.h"
#include "simulation/combat/events.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"

namespace game::simulation {

void BuildingConstructorAddedSystem::OnAdded(Frame& frame, EntityRef entity, BuildingConstructor& constructor) {
  const auto* const data = frame.Find(constructor.constructionDataRef);
  // Without an owner on the entity the list stays as it was. Nothing here retries later.
  if (!data || !frame.Has<PlayerComponent>(entity)) return;
  const auto available = frame.Resolve(constructor.availableBuildingData);
  for (const auto building : data->availableBuildings)
    if (const auto* const buildingData = frame.Find(building)) available.Add(buildingData->id.idHashcode, building);
}

EntityRef InstantiateBuilding(Frame& frame, AssetRef<BuildingData> buildingData, FPVector3 position,
                              FPQuaternion rotation, PlayerRef player) {
  const auto* const data = frame.Find(buildingData);
  const auto entity = data ? frame.Create(data->prototype) : EntityRef();
  if (!entity) return {};
  if (auto* const owner = frame.Get<PlayerComponent>(entity)) owner->value = player;
  // The owner is written only where the prototype brings a PlayerComponent, but the team is added
  // if need be. GetCommandCentersPositions passes over buildings that lack either.
  frame.GetOrAdd<TeamComponent>(entity)->index = GetPlayerTeamIdx(frame, player);
  if (auto* const transform = frame.Get<Transform3D>(entity)) *transform = {position, rotation};
  if (auto* const building = frame.Get<Building>(entity)) {
    building->assetConf = buildingData;
    building->isBuilt = true;
  }
  frame.Raise<EventOnBuildingCreated>(entity, player);
  return entity;
}

std::pair<FPVector3, FPVector3> GetCommandCentersPositions(const Frame& frame, std::int32_t teamIdx) {
  std::pair<FPVector3, FPVector3> positions;
  for (const auto [entity, building, owner, transform, team] :
       frame.Filter<Building, PlayerComponent, Transform3D, TeamComponent>()) {
    const auto* const data = frame.Find(building.assetConf);
    if (!data || data->buildingType != ConstructionType::Headquarters) continue;
    (team.index == teamIdx ? positions.first : positions.second) = transform.position;
    // Zero means not found yet. Until both sides are found, a later headquarters of the same side
    // replaces the earlier one.
    if (positions.first != FPVector3() && positions.second != FPVector3()) break;
  }
  return positions;
}

const BuildingConstructor* TryGetBuildingConstructor(const Frame& frame, PlayerRef player) {
  for (const auto [entity, constructor, owner] : frame.Filter<BuildingConstructor, PlayerComponent>())
    if (owner.value == player) return &constructor;
  return nullptr;
}

}  // namespace game::simulation
