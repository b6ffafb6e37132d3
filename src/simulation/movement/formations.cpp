/*
 * Splits squads into groups of near ones and gives each squad a place in a pattern around its
 * leader. InitSquadsGroup first writes leader and direction into the SquadsGroup components and
 * only then calls CreateFormation, whose Site reads them back from the leader.
 * CreateCustomFormation instead matches squads to places by distance, without a test of the
 * ground, and groups them afterwards. They all work in the lists of s_scratch, so a function must
 * not be handed a list that it refills itself.
 */
#include "simulation/movement/formations.h"

#include <algorithm>

#include "platform/core/format.h"
#include "platform/lockstep/scratch.h"
#include "platform/lockstep/transform.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/bot/influence_map.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/players.h"
#include "simulation/model/math.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/nav_ground.h"
#include "simulation/movement/squads_group.h"
#include "simulation/spatial/clusters.h"
#include "simulation/spatial/merge_sort.h"
#include "simulation/squads/squad_evaluation.h"

namespace game::simulation {
namespace {

// A squad's wish for a place.
struct Preference {
  FP distance;
  std::size_t place = 0;
  // Compares distance first and then place, in the order of declaration, so the lower index wins
  // between equally near places.
  friend auto operator<=>(const Preference&, const Preference&) = default;
};

// Memory that stays for the next order; its contents don't.
struct Lists {
  Scratch<EntityRef> squads;
  Scratch<FPVector2> positions, places, straight;
  Scratch<std::size_t> placeOf;
  SimEntityClusterization clusters;

  Scratch<Preference, 4096> preferences;  // of each squad, for all places
  Scratch<std::size_t> asked;             // for how many of them it has asked
  Scratch<std::size_t> owners;
};
thread_local Lists s_scratch;

constexpr std::size_t kNobody = ~std::size_t{0};
// With steps of 10 degrees the angles go 10, -10, -20, 20, 30 and so on, so 25 turns cover 120
// degrees to both sides and 130 to one.
constexpr int kMostRotations = 25;
constexpr FP kRotationStep = 10;
// A limit for the whole formation, not for each squad. It ends the search where too little ground
// around the target fits.
constexpr std::int32_t kMostSpiralCells = 4000;

// Goes from 0 to both sides, further and further: 1, -1, -2, 2, 3, ...
FP NextToTheSides(FP value, std::int32_t number, FP step) {
  if (number % 2 == 1) return -value;
  return value < 0 ? value - step : value + step;
}

const FormationInfo& GetFormationData(const Frame& frame, FormationType type) {
  static const FormationInfo kNone;
  const auto* const data = frame.Find(frame.Setup<RuntimeConfig>().formationDataRef);
  if (data) {
    const auto found = std::ranges::find(data->formations, type, &FormationInfo::type);
    if (found != data->formations.end()) return *found;
  }
  frame.Log(Severity::Error, Format("There is no formation data of type {0}", type));
  // Both distances are 0 here, so patterns made with them put all squads on one spot.
  return kNone;
}

// Infantry stands close together.
FP GetDistanceBetweenSquads(const Frame& frame, FormationType type, std::span<const EntityRef> squads) {
  if (IsAllInfantry(frame, squads)) return GetFormationData(frame, type).minDistanceBetweenSquads;
  return GetFormationData(frame, type == FormationType::Triangle ? FormationType::Quad : type).maxDistanceBetweenSquads;
}

// The other squads of the leader don't follow him any more.
void CleanupLeaders(Frame& frame, EntityRef leader, std::span<const EntityRef> squads) {
  for (auto [entity, group] : frame.Filter<SquadsGroup>())
    if (group.leader == leader && std::ranges::find(squads, entity) == squads.end()) group.leader = {};
}

// Returns the group's leader.
EntityRef MakeGroup(Frame& frame, std::span<const EntityRef> squads) {
  const auto leader = GetMostPowerfulSquad(frame, squads);
  const auto speed = GetMinSpeed(frame, squads);
  for (const auto squad : squads) {
    auto& group = *frame.GetOrAdd<SquadsGroup>(squad);
    group.leader = leader;
    group.maxSpeed = speed;
  }
  return leader;
}

const SimEntityClusterization& FindClusters(const Frame& frame, std::span<const EntityRef> squads) {
  const auto* const data = frame.Find(frame.Setup<RuntimeConfig>().formationDataRef);
  // Refills the one shared result, so the returned reference holds only until the next call on
  // this thread. Without the configuration the distance for grouping is 0.
  s_scratch.clusters.GenerateClusters(frame, squads, data ? data->groupSize : 0);
  return s_scratch.clusters;
}

// The ground on which the leader of a group looks for places.
class Site {
 public:
  Site(const Frame& frame, EntityRef leader)
      : _group(frame.Get<SquadsGroup>(leader)),
        _finder(GetOfLeader<PathFinder>(frame, leader)),
        _transform(GetOfLeader<Transform3D>(frame, leader)) {
    const auto* const movable = GetOfLeader<Movable>(frame, leader);
    const auto* const data = movable ? frame.Find(movable->assetMovable) : nullptr;
    // Without the ground both searches for places fail at once, and CreateFormation ends with its
    // untested pattern.
    if (_group && _finder && _transform && data) _ground.emplace(frame, *data, *_finder);
    if (_group) _leaderTarget = TryGetSquadsGroupLeaderTarget(frame, *_group);
  }

  // Around the place where the group's leader was going until now.
  bool HasRoomFor(std::span<const FPVector2> places) const {
    return _ground && _leaderTarget && std::ranges::all_of(places, [&](FPVector2 place) {
             return _ground->Contains(*_leaderTarget + TurnedTo(_group->direction, place));
           });
  }

  bool TryGenerateSpiralFormation(const Frame& frame, FPVector2 target, std::span<FPVector2> places) const {
    if (!_ground) return false;
    const auto distance = GetFormationData(frame, FormationType::Spiral).maxDistanceBetweenSquads;
    const auto direction = (target - _transform->position.XZ()).Normalized();
    // The count goes on from one squad to the next, so no cell is given twice. The places stay
    // relative and unturned; only the test of the ground turns them.
    std::int32_t cell = 0;
    for (auto& place : places) {
      do {
        if (++cell > kMostSpiralCells) return false;
        place = GetPositionInSpiral(cell) * distance;
      } while (!_ground->Contains(target + TurnedTo(direction, place)));
    }
    return true;
  }

 private:
  const SquadsGroup* const _group;
  const PathFinder* const _finder;
  const Transform3D* const _transform;
  std::optional<NavGround> _ground;
  std::optional<FPVector2> _leaderTarget;
};

// Closer and closer together, then turned to both sides.
bool TryFitFormation(const Site& site, FormationType type, const FormationInfo& info, std::span<FPVector2> places) {
  // Each pass tests the places made before it, at first the caller's, and then makes narrower
  // ones. From 10 down to 8 the loop tests 10 and 9, and 8 is left for the check after it.
  for (auto distance = info.maxDistanceBetweenSquads - 1; distance >= info.minDistanceBetweenSquads; distance -= 1) {
    if (site.HasRoomFor(places)) return true;
    GenerateFormation(type, distance, places);
  }
  if (site.HasRoomFor(places)) return true;

  auto& straight = s_scratch.straight;
  // Every turn starts from this copy. Turning the places themselves again and again would add up
  // the angles and the rounding.
  straight.assign(places.begin(), places.end());
  FP angle;
  for (int i = 0; i < kMostRotations; ++i) {
    angle = NextToTheSides(angle, i, kRotationStep);
    std::ranges::transform(straight, places.begin(), [&](FPVector2 place) { return RotateOnAngle(place, angle); });
    if (site.HasRoomFor(places)) return true;
  }
  return false;
}

bool TrySetConquerorInFirstPositionIfRequired(const Frame& frame, EntityRef leader, FPVector2 target,
                                              std::span<EntityRef> squads) {
  const auto* const owner = frame.Get<PlayerComponent>(leader);
  if (squads.empty() || !frame.IsValid(squads[0]) || frame.Has<Conqueror>(squads[0]) || !owner) return false;
  const auto region = FromPositionToArrayIndex(frame, FPVector3::FromXZ(target));
  if (!IsConquerorRequired(frame, owner->value, region)) return false;
  const auto conqueror = std::ranges::find_if(
      squads, [&](EntityRef squad) { return frame.IsValid(squad) && frame.Has<Conqueror>(squad); });
  if (conqueror == squads.end()) return false;
  std::swap(*conqueror, squads[0]);
  return true;
}

// The strongest squads stand in front.
void SetUpPositions(Frame& frame, EntityRef leader, std::span<const EntityRef> squads, FPVector2 target,
                    std::span<const FPVector2> places) {
  auto& sorted = s_scratch.squads;
  sorted.assign(squads.begin(), squads.end());
  MergeSort(std::span(sorted), [&](EntityRef a, EntityRef b) {
    return GetDefenseOfSquadLeader(frame, a).ToInt() > GetDefenseOfSquadLeader(frame, b).ToInt();
  });
  // Whoever is in the middle gets offset 0 and uses up no place. A conqueror that was brought
  // forward stands there, and the leader then takes a place from the list like the others.
  const auto middle = TrySetConquerorInFirstPositionIfRequired(frame, leader, target, sorted) ? sorted[0] : leader;
  auto next = places.begin();
  for (const auto squad : sorted)
    if (auto* const group = frame.Get<SquadsGroup>(squad))
      group->positionOffset = squad == middle || next == places.end() ? FPVector2() : *next++;
}

}  // namespace

FormationType GetFormationType(std::size_t squadsCount) {
  if (squadsCount <= 2) return FormationType::HorizontalLine;
  return squadsCount == 3 ? FormationType::Triangle : FormationType::Quad;
}

void GenerateFormation(FormationType type, FP distanceBetweenSquads, std::span<FPVector2> places) {
  const auto d = distanceBetweenSquads;
  const auto count = static_cast<std::int32_t>(places.size());
  auto next = places.begin();
  switch (type) {
    case FormationType::VerticalLine:
      for (std::int32_t i = 1; i <= count; ++i) *next++ = {0, d * -i};
      return;
    case FormationType::HorizontalLine: {
      FP x;
      for (std::int32_t i = 0; i < count; ++i) *next++ = {x = NextToTheSides(x, i, d), 0};
      return;
    }
    case FormationType::Quad: {
      std::int32_t columns = 0;
      while (columns * columns < count) ++columns;
      // With 4 squads there are 2 columns and i = 1 is left out, which gives (-d, 0), (-d, -d) and
      // (0, -d). The fourth place becomes (0, 0) after the switch.
      for (std::int32_t i = 0; i < count; ++i)  // except where the leader stands
        if (i != columns / 2) *next++ = {d * (i % columns - columns / 2), d * -(i / columns)};
      break;
    }
    // Row 1 has two places, at -d/2 and d/2, row 2 has three, at -d, 0 and d. Each full row is
    // centred behind the leader; the last may stay incomplete.
    case FormationType::Triangle:
      for (std::int32_t row = 1; next != places.end(); ++row)
        for (std::int32_t i = 0; i <= row && next != places.end(); ++i)
          *next++ = {d / 2 + d * -(row + 1) / 2 + d * i, d * -row};
      return;
    case FormationType::Spiral:
      for (std::int32_t i = 1; i <= count; ++i) *next++ = GetPositionInSpiral(i) * d;
      return;
  }
  std::fill(next, places.end(), FPVector2());
}

// Ring k has 8k cells on four sides of 2k. The rings inside it hold 4 * inner * ring cells, and
// what is left of n + 1 picks the side and the step along it. n = 1 gives (1, -1), n = 7 gives
// (-1, -1), and n = 8 opens ring 2 at (-1, -2). The centre never comes up.
FPVector2 GetPositionInSpiral(std::int32_t n) {
  const auto inner = ((Sqrt(n + 1) - 1) / 2).ToInt();
  const auto ring = inner + 1;
  const auto m = (n + 1 - 4 * inner * ring) % (8 * ring);
  switch (m / (2 * ring)) {
    case 0: return {m - ring, -ring};
    case 1: return {ring, m - 3 * ring};
    case 2: return {5 * ring - m, ring};
    default: return {-ring, 7 * ring - m};
  }
}

FPVector2 TurnedTo(FPVector2 forward, FPVector2 place) {
  // A zero direction would pull all places into (0, 0). Any other has to be of length 1, or it
  // would stretch the pattern. Forward (1, 0) turns the place (0, 1) into (1, 0).
  if (forward == FPVector2()) return place;
  return {forward.y * place.x + forward.x * place.y, forward.y * place.y - forward.x * place.x};
}

// Each position asks for its nearest place, then for the next one. A place goes to the nearest one, and the position
// that had it before asks on.
void MatchPlaces(std::span<const FPVector2> positions, std::span<const FPVector2> places,
                 std::vector<std::size_t>& placeOf) {
  auto& preferences = s_scratch.preferences;
  auto& asked = s_scratch.asked;
  auto& owners = s_scratch.owners;
  preferences.clear();
  for (const auto position : positions) {
    for (std::size_t i = 0; i < places.size(); ++i) preferences.push_back({SquaredDistance(position, places[i]), i});
    // Sorts only the row just added. The row of position p starts at p * places.size().
    std::sort(preferences.end() - std::ssize(places), preferences.end());
  }
  asked.assign(positions.size(), 0);
  owners.assign(places.size(), kNobody);
  // With positions at x = 0 and 1 and places at x = 1 and -3, the first position takes place 0.
  // The second is nearer to it and pushes the first out, which goes on to place 1.
  for (std::size_t i = 0; i < positions.size(); ++i)
    for (auto asking = i; asking != kNobody;) {
      // Each question moves on by one entry. With fewer places than positions this would run past
      // the end of the row.
      const auto& [distance, place] = preferences[asking * places.size() + asked[asking]++];
      auto& owner = owners[place];
      const bool isGiven = owner == kNobody || std::pair(distance, asking) <
                                                   std::pair(SquaredDistance(positions[owner], places[place]), owner);
      // The former owner asks next. If the place was free, kNobody comes out and ends the loop; a
      // refused position just asks again.
      if (isGiven) std::swap(owner, asking);
    }
  placeOf.resize(positions.size());
  for (std::size_t i = 0; i < places.size(); ++i)
    if (owners[i] != kNobody) placeOf[owners[i]] = i;
}

void CreateFormation(Frame& frame, EntityRef leader, std::span<const EntityRef> squads, FPVector2 target) {
  CleanupLeaders(frame, leader, squads);
  const auto type = GetFormationType(squads.size());
  const auto& info = GetFormationData(frame, type);
  const Site site(frame, leader);
  auto& places = s_scratch.places;
  places.resize(squads.size());
  GenerateFormation(type, GetDistanceBetweenSquads(frame, type, squads), places);
  // A spiral that fails has already overwritten some places, so the pattern is made anew, as
  // narrow as allowed and without a test of the ground.
  if (!TryFitFormation(site, type, info, places) && !site.TryGenerateSpiralFormation(frame, target, places))
    GenerateFormation(type, info.minDistanceBetweenSquads, places);
  SetUpPositions(frame, leader, squads, target, places);
}

void CreateCustomFormation(Frame& frame, std::span<const EntityRef> squads, FPVector2 target) {
  auto& present = s_scratch.squads;
  auto& positions = s_scratch.positions;
  present.clear();
  positions.clear();
  FPVector2 middle;
  for (const auto squad : squads) {
    const auto* const transform = frame.Get<Transform3D>(squad);
    // Such squads get no offset here but still count for the type and the number of places. So
    // there are never fewer places than positions, as MatchPlaces needs.
    if (!transform) continue;
    present.push_back(squad);
    positions.push_back(transform->position.XZ());
    middle += positions.back();
  }
  if (present.empty()) return;
  middle = middle / present.size();

  const auto type = GetFormationType(squads.size());
  auto& places = s_scratch.places;
  places.resize(squads.size());
  GenerateFormation(type, GetDistanceBetweenSquads(frame, type, squads), places);
  FPVector2 middleOfPlaces;
  for (const auto place : places) middleOfPlaces += place;
  middleOfPlaces = middleOfPlaces / places.size();

  const auto direction = (target - middle).Normalized();
  for (auto& place : places) place = target + TurnedTo(direction, place - middleOfPlaces);
  // Moves all squads as one block so that their middle lies on the target. The matching then
  // compares how they stand to each other, not how far they have to go.
  for (auto& position : positions) position += target - middle;
  MatchPlaces(positions, places, s_scratch.placeOf);
  for (std::size_t i = 0; i < present.size(); ++i) {
    auto& group = *frame.GetOrAdd<SquadsGroup>(present[i]);
    group.positionOffset = places[s_scratch.placeOf[i]];
    group.direction = direction;
  }
  const auto& clusters = FindClusters(frame, squads);
  for (std::size_t i = 0; i < clusters.ClustersCount(); ++i)
    CleanupLeaders(frame, MakeGroup(frame, clusters[i]), clusters[i]);
}

void InitSquadsGroup(Frame& frame, std::span<const EntityRef> squads, FPVector2 target) {
  // Nothing in the loop may call FindClusters, which would overwrite the clusters that it walks
  // through.
  const auto& clusters = FindClusters(frame, squads);
  for (std::size_t i = 0; i < clusters.ClustersCount(); ++i) {
    const auto leader = MakeGroup(frame, clusters[i]);
    const auto* const transform = GetOfLeader<Transform3D>(frame, leader);
    const auto direction = transform ? (target - transform->position.XZ()).Normalized() : FPVector2();
    // Has to come before CreateFormation, which turns the places by the leader's direction when it
    // tests the ground. The component exists because MakeGroup added it to each of these squads.
    for (const auto squad : clusters[i]) frame.Get<SquadsGroup>(squad)->direction = direction;
    CreateFormation(frame, leader, clusters[i], target);
  }
}

}  // namespace game::simulation
