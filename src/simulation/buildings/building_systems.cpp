/*
 * Carries a building from its first tick to its removal. StartConstruction makes an entity that
 * doesn't work yet, ConstructionsSystem counts its time down and lets its health grow, and
 * FinishConstruction switches it on, while InstantiateBuilding does so at once. A finished
 * building turns into another kind through a BuildingReconstructionComponent and counts as built
 * meanwhile. The state that these steps share lies in the frame: the Building component, the data
 * asset it refers to and the reference that a site keeps to its building. ConstructionsSystem also
 * notices a building without health and hands it to RemoveBuilding.
 */
#include "simulation/buildings/building_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/events.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_player.h"
#include "simulation/movement/position_utils.h"
#include "simulation/scenario/need_events.h"
#include "simulation/squads/map_points.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/recruitment.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/hits.h"

namespace game::simulation {
namespace {

// Switches what a building gives its owner: team points, resources and fire. Components that it
// lacks are passed over, so this works for any kind.
void SetWorking(Frame& frame, EntityRef entity, bool isWorking) {
  // The team's points are calculated anew only if the flag really changes, and after it has
  // changed, since the sum depends on it.
  if (auto* const holder = frame.Get<TeamPointsHolder>(entity); holder && holder->enabled != isWorking) {
    holder->enabled = isWorking;
    CalculateTeamPoints(frame, entity);
  }
  if (auto* const generator = frame.Get<ResourceGenerator>(entity)) generator->enabled = isWorking;
  if (auto* const damager = frame.Get<Damager>(entity)) damager->enabled = isWorking;
}

// Makes the entity a building of the given kind, as far as its space is concerned; health and
// weapons are left to Activate and ApplyBuildingDataDependencies. The kind must resolve, because
// its radius is read without a test.
void SetKind(Frame& frame, EntityRef entity, Building& building, AssetRef<BuildingData> kind) {
  const auto radius = frame.Find(kind)->vicinityRadius;
  building.assetConf = kind;
  frame.Set(entity, ConstructionObstacle{radius});
  if (auto* const view = frame.Get<ViewRange>(entity)) view->occupyRadius = radius;
}

// Shared by the three ways to a working building: finished construction, finished reconstruction
// and InstantiateBuilding. Callers apply the dependencies of the data only after this, so that
// these have the last word on health and weapons.
void Activate(Frame& frame, EntityRef entity, Building& building) {
  building.isBuilt = true;
  SetWorking(frame, entity, true);
  if (auto* const damageable = frame.Get<Damageable>(entity)) PostInitialize(frame, entity, *damageable, true);
}

// Makes the entity with owner, team, place and kind, but leaves open whether it is built. Returns
// an empty reference if the data or its prototype yields no entity, and the callers then raise no
// event.
EntityRef Create(Frame& frame, AssetRef<BuildingData> kind, const Transform3D& place, PlayerRef player) {
  const auto* const data = frame.Find(kind);
  const auto entity = data ? frame.Create(data->prototype) : EntityRef();
  if (!entity) return {};
  if (auto* const owner = frame.Get<PlayerComponent>(entity)) owner->value = player;
  frame.GetOrAdd<TeamComponent>(entity)->index = GetPlayerTeamIdx(frame, player);
  if (auto* const transform = frame.Get<Transform3D>(entity)) *transform = place;
  if (auto* const building = frame.Get<Building>(entity)) SetKind(frame, entity, *building, kind);
  return entity;
}

// A building that recruits sends its squads where all of the player's go.
void SetRecruiterPoints(Frame& frame, EntityRef building, PlayerRef player) {
  auto* const recruiter = frame.Get<Recruiter>(building);
  if (!recruiter) return;
  const auto* const spawn = recruiter->globalSpawn
                                ? frame.Get<Transform3D>(TryGetSpawnPoint(frame, player, SpawnPointType::Global))
                                : nullptr;
  if (spawn) {
    // The recruiter keeps its spawn point relative to the building, so the world position is
    // converted, and the angle is brought from below zero into the range up to 360: -90 becomes
    // 270.
    const auto yaw = spawn->rotation.EulerAngles().y;
    recruiter->spawnPoint = frame.Get<Transform3D>(building)->ToLocal(spawn->position);
    recruiter->spawnRotation = yaw < 0 ? yaw + 360 : yaw;
  }
  // Set apart from the spawn point: a recruiter without a global spawn still gets the player's
  // rally point, if there is one.
  if (const auto point = TryGetGlobalRallyPoint(frame, player)) recruiter->rallyPoint = *point;
}

// Only what has been built since the last tick is added, so that damage stays.
void UpdateHealth(Frame& frame, EntityRef entity, Building& building, const BuildingData& data) {
  auto* const damageable = frame.Get<Damageable>(entity);
  if (!damageable) return;
  const auto full = MaxHealth(*damageable);
  const auto start = full * building.startHealthPercent;
  // Nothing has been gained yet, so the prototype's health gives way to the share with which
  // construction begins.
  if (building.buildingHealth == 0) damageable->health = start;
  const auto time = data.GetBuildingTime();
  // The time left falls below zero in the last tick; without the lower bound more than the full
  // health would count as gained.
  const auto remaining = time > 0 ? Max(0, building.buildingTimeLeft) / time : 1;
  const auto gained = full - start - (full - start) * remaining;
  damageable->health = Min(damageable->health + gained - building.buildingHealth, full);
  building.buildingHealth = Min(gained, full);
}

// Runs once for each construction, since isBuilt keeps the building out of this branch of the
// update afterwards. A player without statistics misses only the counting, which is why it comes
// last.
void FinishConstruction(Frame& frame, EntityRef entity, Building& building, const BuildingData& data,
                        PlayerRef player) {
  Activate(frame, entity, building);
  SendNeedEvent(frame, NeedType::BuildingBuilt, {.value = 1, .entityRef = entity});
  SendNeedEvent(frame, NeedType::AvailableBuilding);
  frame.Raise<EventOnBuildingBuilt>(entity, player);
  data.ApplyBuildingDataDependencies(frame, entity);
  auto* const statistics = TryGetStatistics(frame, player);
  if (!statistics) return;
  ++statistics->buildingsConstructed;
  ++frame.Resolve(statistics->buildingsConstructedByType).GetOrAdd(data.buildingType);
}

}  // namespace

// Keys the buildings by the hash that orders carry, so that FindKind can look them up. References
// that don't resolve are left out, and without an owner or data the dictionary stays as it was.
void BuildingConstructorAddedSystem::OnAdded(Frame& frame, EntityRef entity, BuildingConstructor& constructor) {
  const auto* const data = frame.Find(constructor.constructionDataRef);
  if (!data || !frame.Has<PlayerComponent>(entity)) return;
  const auto available = frame.Resolve(constructor.availableBuildingData);
  for (const auto building : data->availableBuildings)
    if (const auto* const buildingData = frame.Find(building)) available.Add(buildingData->id.idHashcode, building);
}

void ConstructionsSystemAddAdd::OnAdded(Frame& frame, EntityRef entity, ConstructionPoint&) {
  auto* const transform = frame.Get<Transform3D>(entity);
  // Sites that are a building or a capture point themselves keep the height they were given.
  if (transform && !frame.Has<Building>(entity) && !frame.Has<CapturePoint>(entity))
    transform->position = AttachToTerrain(frame, transform->position);
}

void ConstructionsSystem::Update(Frame& frame) {
  // A fallen headquarters keeps its entity and its Building; the mark BuildingDestroyed keeps it
  // from being handled here again.
  for (auto [entity, building, owner] : frame.Filter<Building, PlayerComponent>(Without<Cover, BuildingDestroyed>())) {
    const auto* const damageable = frame.Get<Damageable>(entity);
    // Tested before any building goes on, so that one without health can't gain some in the same
    // tick and survive. Finished buildings pass this test too.
    if (damageable && !IsAlive(*damageable)) {
      RemoveBuilding(frame, entity, false);
      continue;
    }
    const auto* const data = frame.Find(building.assetConf);
    if (!data || (building.isBuilt && !building.isUpgrading)) continue;
    building.buildingTimeLeft -= frame.DeltaTime();
    // For a finished building that is being upgraded only the time runs down; its health and its
    // completion are not touched again.
    if (building.isBuilt) continue;
    // The last gain has to be added before the building is finished, because no later tick comes
    // here for it.
    UpdateHealth(frame, entity, building, *data);
    if (building.buildingTimeLeft <= 0) FinishConstruction(frame, entity, building, *data, owner.value);
  }
}

void ConstructionCancellationCooldownSystem::OnDamage(Frame& frame, EntityRef entity, FP damage) {
  const auto* const building = frame.Get<Building>(entity);
  const auto* const player = frame.PlayerData<RuntimePlayer>(OwnerOf(frame, entity));
  // Only a construction is protected in this way. A building under reconstruction is built, so
  // damage to it starts no cooldown.
  if (!building || building->isBuilt || damage <= 0 || !player) return;
  // Set replaces a cooldown that is still running, so each further hit starts the full time again.
  if (const auto* const data = frame.Find(player->constructionData))
    frame.Set(entity, ConstructionCancellationCooldown{data->constructionCancellationCooldownSeconds});
}

void ConstructionCancellationCooldownSystem::Update(Frame& frame) {
  // Predicted frames don't count the time down, so a cooldown ends only in a frame that is
  // certain.
  if (frame.IsPredicted()) return;
  for (auto [entity, component] : frame.Filter<ConstructionCancellationCooldown>()) {
    component.cancellationCooldown -= frame.DeltaTime();
    if (component.cancellationCooldown <= 0) frame.Remove<ConstructionCancellationCooldown>(entity);
  }
}

void BuildingReconstructionSystem::Update(Frame& frame) {
  for (auto [entity, building, reconstruction, owner] :
       frame.Filter<Building, BuildingReconstructionComponent, PlayerComponent>()) {
    reconstruction.timeLeft -= frame.DeltaTime();
    if (reconstruction.timeLeft > 0) continue;
    // The new kind must be in place first, as the lines below read the data through assetConf. The
    // component goes last because the loop still reads from it.
    SetKind(frame, entity, building, reconstruction.newBuildingDataRef);
    Activate(frame, entity, building);
    frame.Find(building.assetConf)->ApplyBuildingDataDependencies(frame, entity);
    frame.Raise<EventOnBuildingReconstructionFinished>(entity, owner.value);
    frame.Remove<BuildingReconstructionComponent>(entity);
  }
}

// Needs no construction time and tells nobody that a building was built: it raises only the event
// of creation and counts in no statistics.
EntityRef InstantiateBuilding(Frame& frame, AssetRef<BuildingData> buildingData, FPVector3 position,
                              FPQuaternion rotation, PlayerRef player) {
  const auto entity = Create(frame, buildingData, {position, rotation}, player);
  if (!entity) return {};
  if (auto* const building = frame.Get<Building>(entity)) {
    Activate(frame, entity, *building);
    frame.Find(buildingData)->ApplyBuildingDataDependencies(frame, entity);
  }
  frame.Raise<EventOnBuildingCreated>(entity, player);
  return entity;
}

// Leaves the health to the first update, which sets it to the start share. The caller has to store
// the returned entity in the site, or RemoveBuilding won't find the site to free.
EntityRef StartConstruction(Frame& frame, AssetRef<BuildingData> buildingData, FPVector3 position,
                            FPQuaternion rotation, PlayerRef player) {
  const auto entity = Create(frame, buildingData, {position, rotation}, player);
  if (!entity) return {};
  if (auto* const building = frame.Get<Building>(entity)) {
    const auto& data = *frame.Find(buildingData);
    building->isBuilt = false;
    building->buildingTimeLeft = data.GetBuildingTime();
    building->startHealthPercent = data.GetStartHealthPercent();
    // The prototype may come with working components; until it is finished, the building must give
    // no points or resources and must not shoot.
    SetWorking(frame, entity, false);
  }
  SetRecruiterPoints(frame, entity, player);
  frame.Raise<EventOnBuildingCreated>(entity, player);
  SendNeedEvent(frame, NeedType::AvailableBuilding);
  SendNeedEvent(frame, NeedType::IsBuildingUnderConstruction);
  return entity;
}

bool IsReconstructing(const Frame& frame, EntityRef building) {
  return frame.Has<BuildingReconstructionComponent>(building);
}

// The entity is still there on return. The hit has to take its health first, and
// ConstructionsSystem then removes it.
void DestroyBuilding(Frame& frame, EntityRef building) {
  CreateHitEntity(frame, {.victimRef = building, .isCriticalHit = true, .isOneShotHit = true});
}

void RemoveBuilding(Frame& frame, EntityRef building, bool canceledConstruction) {
  if (auto* const site = frame.Get<ConstructionPoint>(TryGetBuildingSpot(frame, building))) site->construction = {};
  const auto* const transform = frame.Get<Transform3D>(building);
  const auto* const component = frame.Get<Building>(building);
  const auto* const data = component ? frame.Find(component->assetConf) : nullptr;
  // Owner and type are read up front, since the messages need them and the entity may be gone by
  // the end.
  const auto player = OwnerOf(frame, building);
  const auto type = data ? data->buildingType : ConstructionType::None;
  if (!canceledConstruction) {
    SendNeedEvent(frame, NeedType::DestroyBuilding, {.value = static_cast<std::int32_t>(type), .playerRef = player});
    SendNeedEvent(frame, NeedType::BuildingDestroyed,
                  {.value = 1, .value2 = static_cast<std::int32_t>(type), .playerRef = player});
  }
  // Sent while the entity still exists, so that listeners can read its components. A cancelled
  // construction sends it too, but only the event says which of the two it was.
  frame.Signal(&ISignalOnBuildingDestroyed::OnBuildingDestroyed, building);
  frame.Raise<EventOnBuildingDestroy>(building, player, transform ? transform->position : FPVector3(),
                                      canceledConstruction);
  if (type == ConstructionType::Headquarters) {
    frame.Set(building, BuildingDestroyed{});
    frame.Remove<Damageable>(building);
  } else {
    // Switched off before it is destroyed, so that the team's points are calculated without its
    // share.
    SetWorking(frame, building, false);
    frame.Destroy(building);
  }
  if (!canceledConstruction) SendNeedEvent(frame, NeedType::AvailableBuilding);
}

EntityRef GetStrategicPoint(const Frame& frame, std::int32_t myTeamIdx) {
  EntityRef found;
  for (const auto [entity, mark, owner, transform, team] :
       frame.Filter<VictoryPointsDebiting, PlayerComponent, Transform3D, TeamComponent>()) {
    // Points that nobody holds don't count. Each own point overwrites the one before it and serves
    // as a fallback until one of another team ends the search.
    if (!owner.value) continue;
    found = entity;
    if (team.index != myTeamIdx) break;
  }
  return found;
}

EntityRef GetHeadquarterPosition(const Frame& frame, std::int32_t teamIdx) {
  const auto* const team = TryGetTeam(frame, teamIdx);
  return team ? team->state.headquartersRef : EntityRef();
}

// Searches the sites one by one, as a building doesn't know its own. Ask only for a real building:
// an empty reference equals that of a free site.
EntityRef TryGetBuildingSpot(const Frame& frame, EntityRef building) {
  for (const auto [entity, site] : frame.Filter<ConstructionPoint>())
    if (site.construction == building) return entity;
  return {};
}

std::pair<FPVector3, FPVector3> GetCommandCentersPositions(const Frame& frame, std::int32_t teamIdx) {
  std::pair<FPVector3, FPVector3> positions;
  for (const auto [entity, building, owner, transform, team] :
       frame.Filter<Building, PlayerComponent, Transform3D, TeamComponent>()) {
    const auto* const data = frame.Find(building.assetConf);
    // Looks at the kind alone, so a headquarters that has fallen still gives its position.
    if (!data || data->buildingType != ConstructionType::Headquarters) continue;
    (team.index == teamIdx ? positions.first : positions.second) = transform.position;
    // Zero stands for not found, so the search ends early only when both positions differ from it.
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
