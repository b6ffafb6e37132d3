/*
 * Runs supply packages from the timetable to the payout. When the manager component is added, its
 * lists are filled with indices into the configured points, the first spawn time is found and the
 * starter packages are placed. The spawn system then waits for that time, scores the teams to
 * choose a zone and draws an index out of that zone's list, so these lists are the shared record
 * of free places. For captures, trigger signals write players into a package's `conquerors`, and
 * the next update of the conquer system reads the list, advances the capture and empties it.
 */
#include "simulation/economy/resource_package_systems.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "simulation/economy/capture_points.h"
#include "simulation/economy/events.h"
#include "simulation/economy/resource_package_data.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need_events.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Larger than any spawn time in use, so it serves both as the start value of a minimum search and
// as a time the clock does not reach.
constexpr std::int32_t kNever = INT32_MAX;
// Tutorial ids from 1 up to and including this one run without packages; id 0 does not count as a
// tutorial.
constexpr std::int32_t kLastTutorialWithoutPackages = 11;

// When they appear

std::int32_t GetSecondsWithModifier(const Frame& frame, const ResourcePackagePointSpawnCheckpointData& checkpoint) {
  // Rounded up to whole seconds, so 37.2 becomes 38. `FindNextSpawnTimeStamp` looks for a
  // checkpoint whose result equals the stored time, so the same checkpoint must give the same
  // number on every call.
  const auto& modifiers = frame.Setup<RuntimeConfig>().GlobalBattleModifiers;
  return Ceiling(modifiers.ApplyModifier(NumericModifierKey::ResourcePackCooldownModifier, checkpoint.seconds)).ToInt();
}

void FindFirstSpawnTimeStamp(const Frame& frame, ResourcePackagePointsManager& manager,
                             const ResourcePackagePointsManagerConfig& config) {
  // The checkpoints need not be sorted, as the whole list is searched for the smallest time.
  // Without checkpoints the index stays -1 and the time stays `kNever`.
  manager.checkpointIndex = -1;
  manager.nextSpawnTimestampSeconds = kNever;
  for (std::int32_t i = 0; i < std::ssize(config.checkpoints); ++i) {
    const auto seconds = GetSecondsWithModifier(frame, config.checkpoints[static_cast<std::size_t>(i)]);
    if (seconds >= manager.nextSpawnTimestampSeconds) continue;
    manager.checkpointIndex = i;
    manager.nextSpawnTimestampSeconds = seconds;
  }
}

// When several checkpoints are due, the last one counts for all.
void FindNextSpawnTimeStamp(const Frame& frame, ResourcePackagePointsManager& manager,
                            const ResourcePackagePointsManagerConfig& config) {
  // The old time is kept as `due` while the field is reset for a new minimum search. With
  // checkpoints at 60, 60 and 120 and 60 due, the index becomes 1 and the next time 120; when 120
  // is due, the index becomes 2 and the next time `kNever`.
  const auto due = std::exchange(manager.nextSpawnTimestampSeconds, kNever);
  manager.checkpointIndex = -1;
  for (std::int32_t i = 0; i < std::ssize(config.checkpoints); ++i) {
    const auto seconds = GetSecondsWithModifier(frame, config.checkpoints[static_cast<std::size_t>(i)]);
    if (seconds == due) manager.checkpointIndex = i;
    if (seconds > due) manager.nextSpawnTimestampSeconds = std::min(manager.nextSpawnTimestampSeconds, seconds);
  }
}

// On whose side

FP Measure(const Frame& frame, SpawnConditionType type, const Team& team) {
  // `None` measures 0 for both teams, and victory points belong to the team itself. The other
  // types are summed over the team's players.
  if (type == SpawnConditionType::None) return 0;
  if (type == SpawnConditionType::VictoryPointsDelta) return team.state.victoryPoints;
  FP sum;
  for (const auto& slot : team.slots) {
    // Empty slots and players who lack a state or statistics add nothing to the sum.
    const auto* const state = slot.filled ? TryGetPlayerState(frame, slot.player) : nullptr;
    const auto* const statistics = slot.filled ? TryGetStatistics(frame, slot.player) : nullptr;
    if (!state || !statistics) continue;
    switch (type) {
      case SpawnConditionType::MatchSupplyDelta: sum += statistics->supplyCollected; break;
      case SpawnConditionType::TeamPointsDelta: sum += state->teamPoints; break;
      case SpawnConditionType::CurrentSupplyDelta: sum += state->supply; break;
      default: throw ArgumentException(Format("{0} is not implemented", type), "type");
    }
  }
  return sum;
}

// Each condition scores for the team that is behind.
SpawnZone GetSpawnZone(const Frame& frame, const ResourcePackagePointsManagerConfig& config, std::int32_t threshold) {
  std::int32_t score1 = 0;
  std::int32_t score2 = 0;
  const auto& teams = frame.Globals<Globals>().teams;
  if (const auto* const conditions = frame.Find(config.spawnConditions))
    for (const auto& condition : conditions->spawnConditions) {
      // Positive when the first team leads. With 500 against 300 the lead is 200: a condition
      // value of 150 gives its score to the second team, while a value of 250 gives it to neither.
      const auto lead = Measure(frame, condition.type, teams[0]) - Measure(frame, condition.type, teams[1]);
      if (lead >= condition.value)
        score2 += condition.score;
      else if (-lead >= condition.value)
        score1 += condition.score;
    }
  // Neutral when both teams reach the threshold or neither does. With a threshold of 3, scores of
  // 4 and 1 give `Zone1`, but 4 and 3 give the neutral zone.
  if ((score1 >= threshold) == (score2 >= threshold)) return SpawnZone::NeutralZone;
  return score1 >= threshold ? SpawnZone::Zone1 : SpawnZone::Zone2;
}

// Where

ListRef<std::int32_t>& PlacesOf(ResourcePackagePointsManager& manager, SpawnZone zone) {
  // Returns the manager's own field by reference, so that `OnAdded` can allocate the list in
  // place.
  switch (zone) {
    case SpawnZone::NeutralZone: return manager.neutralPoints;
    case SpawnZone::Zone1: return manager.zone1Points;
    case SpawnZone::Zone2: return manager.zone2Points;
  }
  throw ArgumentOutOfRangeException("spawnZone");
}

// The wanted one or, when all its places are used, another one.
SpawnZone FindZoneWithPlaces(Frame& frame, ResourcePackagePointsManager& manager, SpawnZone wanted) {
  using enum SpawnZone;
  // Looks only at whether places are left, not at units nearby, so the later draw can still fail
  // in the zone chosen here.
  const auto hasPlaces = [&](SpawnZone zone) { return frame.Resolve(PlacesOf(manager, zone)).Count() > 0; };
  if (hasPlaces(wanted)) return wanted;
  const auto other = [](SpawnZone zone) { return zone == Zone1 ? Zone2 : Zone1; };
  // A side zone falls back to the neutral one first and to the opposite side last. That last zone
  // is returned unchecked; if it is empty too, `DrawPlace` finds nothing.
  if (wanted != NeutralZone) return hasPlaces(NeutralZone) ? NeutralZone : other(wanted);
  // An empty neutral zone favours neither team, so chance decides which side is tried first. The
  // number is drawn only on this path, and each draw shifts the later results of the frame's
  // generator.
  const auto drawn = frame.Rng().Next(0, 2) != 0 ? Zone2 : Zone1;
  return hasPlaces(drawn) ? drawn : other(drawn);
}

// Takes one of the places that fit, at random, out of the list.
template <class Fits>
std::optional<std::int32_t> DrawPlace(Frame& frame, ListRef<std::int32_t> places, Fits fits) {
  const auto all = frame.Resolve(places);
  // The view is lazy: `fits` runs once over the list for the count and again while stepping to the
  // drawn element. It must therefore give the same answers both times.
  auto fitting = all | std::views::filter(fits);
  const auto count = static_cast<std::int32_t>(std::ranges::distance(fitting));
  if (count == 0) return std::nullopt;
  // The index is copied out before `Remove` changes the list that the view reads. Nothing in this
  // file puts it back, so a drawn place is not used again.
  const auto place = *std::ranges::next(fitting.begin(), frame.Rng().Next(0, count));
  all.Remove(place);
  return place;
}

bool IsFarFromUnits(const Frame& frame, FPVector3 location, FP distance) {
  // Units of both teams count, and height is ignored. A unit at exactly `distance` does not block
  // the place.
  for (const auto [entity, unit, transform] : frame.Filter<Unit, Transform3D>())
    if (Distance(transform.position.XZ(), location.XZ()) < distance) return false;
  return true;
}

Transform3D PlaceOf(const ResourcePackagePointSpawnData& place) {
  return {place.location, FPQuaternion::Yaw(place.rotationY)};
}

void PutStarterPackage(Frame& frame, const ResourcePackagePointsManager& manager,
                       const ResourcePackagePointsManagerConfig& config, StarterPackageSpawnZone zone) {
  // Starter places come from the neutral list only, so a point needs the neutral spawn zone as
  // well as the matching starter zone. Without such a point no starter package appears.
  const auto place = DrawPlace(frame, manager.neutralPoints, [&](std::int32_t index) {
    return config.points[static_cast<std::size_t>(index)].starterPackageSpawnZone == zone;
  });
  if (place)
    CreateResourcePackage(frame, config.startPointPrototype, PlaceOf(config.points[static_cast<std::size_t>(*place)]),
                          {.balanceConfig = config.startPointBalanceConfig,
                           .rewardSupply = config.starterPackData.supply,
                           .rewardIndex = -1,
                           .pointIndex = *place});
}

// Who takes them

CaptureSteps StepsOf(const Frame& frame, const ResourcePackagePoint& package) {
  // The package's own speeds win when it asks for them. Otherwise the balance config replaces
  // them, and if that is not found they stay as they are.
  auto speeds = package.customConquerParams;
  if (!package.useCustomConquerParams)
    if (const auto* const config = frame.Find(package.balanceConfig))
      speeds = {config->captureSpeed, config->invadeSpeed, config->recoverSpeed};
  // A full capture is 1 and speeds are per second, so each is scaled to the length of a tick. A
  // capture speed of 0.25 adds up to 1 after four seconds.
  return {.whole = 1,
          .gain = speeds.CaptureSpeed * frame.DeltaTime(),
          .loss = speeds.InvadeSpeed * frame.DeltaTime(),
          .decline = speeds.RecoverSpeed * frame.DeltaTime()};
}

// Needs `capturingPlayer` to be up to date, because the team to be paid is derived from it.
void PayReward(Frame& frame, EntityRef entity, const ResourcePackagePoint& package) {
  const auto player = package.capturingPlayer;
  for (auto [avatar, state, statistics, team] : frame.Filter<PlayerState, PlayerStatistics, TeamComponent>()) {
    if (team.index != GetPlayerTeamIdx(frame, player)) continue;
    // Each teammate gets the full amount, not a share: a reward of 100 brings a team of two 200 in
    // total. The event, the need and the capture statistics below are issued once, for the
    // capturing player.
    state.supply += package.rewardSupply;
    statistics.supplyCollected += package.rewardSupply;
  }
  frame.Raise<EventOnResourcePackagePointCollected>(entity, player, package.rewardSupply);
  SendNeedEvent(frame, NeedType::CaptureResourcePack, {.value = 1, .playerRef = player, .entityRef = entity});
  ProcessResourcePackageCapturedStatistics(frame, player);
}

}  // namespace

EntityRef CreateResourcePackage(Frame& frame, AssetRef<EntityPrototype> prototype, const Transform3D& place,
                                const ResourcePackagePoint& package) {
  const auto entity = frame.Create(prototype);
  if (!entity) return {};
  // Place and component are written before the event, so listeners find a complete package. The
  // component is replaced as a whole, including what the prototype had set.
  if (auto* const transform = frame.Get<Transform3D>(entity)) *transform = place;
  if (auto* const component = frame.Get<ResourcePackagePoint>(entity)) *component = package;
  frame.Raise<EventOnResourcePackagePointCreated>(entity);
  return entity;
}

void ResourcePackagePointsSystemAdd::OnAdded(Frame& frame, EntityRef entity, ResourcePackagePointsManager& manager) {
  if (frame.IsPredicted()) return;
  const auto& setup = frame.Setup<RuntimeConfig>();
  const auto* const config = frame.Find(setup.resourcePackagePointsManagerConfigRef);
  const bool isTooEarly = setup.currentTutorialId != 0 && setup.currentTutorialId <= kLastTutorialWithoutPackages;
  if (!config || isTooEarly) {
    // Without the manager the spawn system has nothing to work on and returns at once. The
    // reference to it must not be used after the removal.
    frame.Remove<ResourcePackagePointsManager>(entity);
    return;
  }
  manager.config = setup.resourcePackagePointsManagerConfigRef;
  FindFirstSpawnTimeStamp(frame, manager, *config);
  // The lists must be filled before the starter packages are placed, since these are drawn from
  // the neutral list.
  for (std::int32_t i = 0; i < std::ssize(config->points); ++i)
    frame.Allocate(PlacesOf(manager, config->points[static_cast<std::size_t>(i)].spawnZone)).Add(i);
  PutStarterPackage(frame, manager, *config, StarterPackageSpawnZone::StartZone1);
  PutStarterPackage(frame, manager, *config, StarterPackageSpawnZone::StartZone2);
}

void ResourcePackagePointConquerorClearSystem::Update(Frame& frame) {
  // Has to run before the triggers of a tick, or it would wipe the links that `OnTrigger3D` has
  // just set.
  for (auto [entity, conqueror] : frame.Filter<Conqueror>()) conqueror.resourcePack = {};
}

void ResourcePackagePointsSpawnSystem::Update(Frame& frame) {
  auto* const manager = frame.Get<ResourcePackagePointsManager>(frame.Singleton<ResourcePackagePointsManager>());
  const auto* const config = manager ? frame.Find(manager->config) : nullptr;
  if (!config || manager->nextSpawnTimestampSeconds < 0 ||
      frame.Globals<Globals>().timestampSeconds < manager->nextSpawnTimestampSeconds)
    return;
  // The timetable moves on before anything is placed, so a checkpoint that finds no place is
  // skipped and not tried again on the next tick.
  FindNextSpawnTimeStamp(frame, *manager, *config);
  if (manager->checkpointIndex < 0) return;

  const auto& checkpoint = config->checkpoints[static_cast<std::size_t>(manager->checkpointIndex)];
  const auto zone = FindZoneWithPlaces(frame, *manager, GetSpawnZone(frame, *config, checkpoint.tresholdScore));
  // Only the chosen zone is searched. If units stand too close to all its free places, no package
  // appears for this checkpoint.
  const auto place = DrawPlace(frame, PlacesOf(*manager, zone), [&](std::int32_t index) {
    return IsFarFromUnits(frame, config->points[static_cast<std::size_t>(index)].location,
                          config->minimumDistanceFromUnits);
  });
  if (!place) return;
  const auto& data = config->points[static_cast<std::size_t>(*place)];
  CreateResourcePackage(frame, config->pointPrototype, PlaceOf(data),
                        {.balanceConfig = data.balanceConfig,
                         .rewardSupply = checkpoint.supply,
                         .rewardIndex = manager->checkpointIndex,
                         .pointIndex = *place,
                         .zoneIndex = zone});
  frame.Raise<EventOnResourcePackagePointSpawnSucceed>(*place, data.location, zone);
}

void ResourcePackagePointsConquerSystem::OnTrigger3D(Frame& frame, EntityRef trigger, EntityRef other) {
  auto* const package = frame.Get<ResourcePackagePoint>(trigger);
  const auto* const owner = frame.Get<PlayerComponent>(other);
  if (!package || package->state == ResourcePackagePointState::Collected || !owner ||
      IsTriggeredEntityInCover(frame, other))
    return;
  auto* const conqueror = TryGetConqueror(frame, other);
  if (!conqueror) return;
  conqueror->resourcePack = trigger;
  // One entry for each entity that passes the checks, so a player with two squads at the package
  // can be listed twice.
  frame.Allocate(package->conquerors).Add(owner->value);
}

void ResourcePackagePointsConquerSystem::Update(Frame& frame) {
  for (auto [entity, package] : frame.Filter<ResourcePackagePoint>()) {
    if (package.state == ResourcePackagePointState::Collected) continue;
    const auto inside = frame.Resolve(package.conquerors);
    const auto previousState = package.state;
    const auto previousPlayer = package.capturingPlayer;
    // The casts between the two state enums rely on equal numeric values. The first player in the
    // list is handed over as the candidate for the capture.
    const auto progress =
        AdvanceCapture(frame, {static_cast<CaptureState>(package.state), package.timer, package.capturingPlayer},
                       StepsOf(frame, package), GetConquerState(frame, package.conquerors),
                       inside.Count() > 0 ? inside[0] : PlayerRef());
    // Emptied after it has been evaluated, so that the next update sees only those who have
    // triggered since.
    inside.Clear();
    package.state = static_cast<ResourcePackagePointState>(progress.state);
    package.timer = progress.timer;
    package.capturingPlayer = progress.capturingPlayer;
    // A change of player within the same team is stored but not announced.
    if (package.state == previousState && ArePlayersInSameTeam(frame, package.capturingPlayer, previousPlayer))
      continue;
    // Paid once, as collected packages are skipped at the top of the loop from the next tick on.
    if (package.state == ResourcePackagePointState::Collected) PayReward(frame, entity, package);
    frame.Raise<EventOnResourcePackagePointStatusChanged>(entity);
  }
}

}  // namespace game::simulation
