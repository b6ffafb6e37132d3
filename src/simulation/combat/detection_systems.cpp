/*
 * Works out which team sees which entity, queues line casts for weapons and vehicles, and shows
 * attackers for a while. DetectionSystem rebuilds its list and tree in each update, counts down
 * old sightings, and then lets the viewers whose turn it is renew them in ViewRange::detected. The
 * line casts are only queued here: the components keep the indices under which the answers can be
 * found. HighlightSystem works on its own state, which OnHit sets and Update clears when the time
 * is up or the entity turns invisible.
 */
#include "simulation/combat/detection_systems.h"

#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/events.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/model/math.h"
#include "simulation/movement/position_utils.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/targets.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kTicksBetweenLineOfSight = 3;
// Also used in LookAround to tell which sightings would run out before the next look, so both uses
// must keep the same value.
constexpr std::int32_t kTicksBetweenLooks = 4;
// Has to be longer than the time between two looks, or entities in plain sight would flicker.
constexpr FP kSeenFor = 2;  // seconds
// Below zero, so the countdown in Prepare leaves it as it is until another look replaces it.
constexpr FP kHidden = -1;

constexpr FP kSideRayLength = 10;
constexpr FP kSideRayHeight = 0.5_fp;
constexpr ColliderFilter kSideRayFilter{.layers = LayerMask(EngineLayers::Default, EngineLayers::Interactive,
                                                            EngineLayers::Terrain, EngineLayers::Water,
                                                            EngineLayers::InvisibleObstacle)};

// Sees what is around it, for the team that it gets.
constexpr std::string_view kEndOfFightHighlight = "Battle/EndOfFightHighlight";

// Marks all units of the squad, not just the one that fired, and starts their time anew. The event
// is raised only if none of them was highlighted before, so steady fire doesn't repeat it.
void ShowSquad(Frame& frame, EntityRef entity, const Squad& squad) {
  bool wasHighlighted = false;
  for (const auto unit : frame.Resolve(squad.units)) {
    auto* const highlight = frame.Get<Highlightable>(unit);
    if (!highlight) {
      frame.Log(Severity::Warning, Format("[{0}] Unit {1}: no highlight component", "HighlightSystem", unit));
      continue;
    }
    wasHighlighted |= highlight->highlighted;
    highlight->timestamp = frame.Globals<Globals>().timestampSeconds;
    highlight->highlighted = !IsTargetInvisible(frame, unit);
    highlight->entityRef = entity;
  }
  if (!wasHighlighted) frame.Raise<EventOnSquadHighlighted>(entity);
}

void ShowBuilding(Frame& frame, EntityRef entity, Highlightable& highlight) {
  // Set before the early return, so that each further hit prolongs the highlight without another
  // event.
  highlight.timestamp = frame.Globals<Globals>().timestampSeconds;
  if (highlight.highlighted) return;
  highlight.highlighted = true;
  highlight.entityRef = entity;
  frame.Raise<EventOnBuildingHighlighted>(entity);
}

// Team 0 means that no team is set on the new entity.
void CreateHighlight(Frame& frame, FPVector3 position, PlayerRef player, std::uint8_t team) {
  const auto entity = frame.Create(AssetRef<EntityPrototype>{AssetIdOf(kEndOfFightHighlight)});
  if (!entity) return;
  frame.Set(entity, PlayerComponent{player});
  if (team) frame.Set(entity, TeamComponent{team});
  if (auto* const transform = frame.Get<Transform3D>(entity)) transform->position = position;
}

}  // namespace

// An avatar without a team counts as team 0, which sees everything.
bool ViewRange::IsDetectedBy(const Frame& frame, PlayerRef player) const {
  const auto avatar = TryGetPlayerAvatarRef(frame, player);
  const auto* const team = frame.Get<TeamComponent>(avatar);
  return avatar && IsDetectedBy(team ? team->index : 0);
}

ParamModifier GetViewRangeModifier(const Frame& frame, EntityRef entity) {
  return GetModifiers(frame, entity).viewRange;
}

FP GetModifiedRadius(const Frame& frame, EntityRef entity) {
  const auto* const view = frame.Get<ViewRange>(entity);
  const auto* const data = view ? frame.Find(view->assetRef) : nullptr;
  if (!data) return 0;
  const auto radius = GetViewRangeModifier(frame, entity).GetModifiedBase(data->radius);
  const auto* const buffs = frame.Get<BuffList>(entity);
  if (!buffs) return radius;
  const auto buffed = radius * buffs->GetEffectValue(frame, EffectType::ViewRange);
  const auto* const transform = frame.Get<Transform3D>(entity);
  if (!transform) return buffed;
  const auto replacement = buffs->GetEffectValue(frame, EffectType::DecreaseGreaterViewRange);
  return replacement > 0 ? replacement : buffed / (1 + data->posYRadiusCoef * transform->position.y);
}

void SideRaycastsSystem::Update(Frame& frame) {
  auto& queries = PhysicsSystem::Of(frame).Queries();
  for (auto [entity, rays, transform] : frame.Filter<SideRaycasts, Transform3D>()) {
    // Raised a little above the entity's position, and shared by both rays, which run 10 units
    // forward and 10 backward.
    const auto start = transform.position + FPVector3::Up() * kSideRayHeight;
    const auto way = transform.Forward() * kSideRayLength;
    rays.forwardRaycast = queries.AddLineCast(start, start + way, kSideRayFilter);
    rays.backwardRaycast = queries.AddLineCast(start, start - way, kSideRayFilter);
  }
}

void DamagerLoSRaycastSystem::Update(Frame& frame) {
  for (auto [entity, damager, query, transform] : frame.Filter<Damager, DamagerLoSRaycast, Transform3D>()) {
    // Cleared first, so that no path below leaves an index from an earlier tick marked as valid.
    query.queryIndexValid = false;
    // A target position of zero means that there is none; the damager then aims at its target
    // entity.
    const bool hasArea = damager.targetPosition != FPVector3();
    if (damager.ignoreLineOfSightOnFire) {
      frame.Remove<DamagerLoSRaycast>(entity);
      continue;
    }
    if (!query.updateEveryFrame && !CheckUpdateRate(frame, entity, kTicksBetweenLineOfSight)) continue;
    // Used up by one query: whoever wants a query in the next tick too must set it again.
    query.updateEveryFrame = false;
    if (!hasArea && !frame.IsValid(damager.target)) {
      frame.Remove<DamagerLoSRaycast>(entity);
      continue;
    }
    auto from = transform.position;
    auto to = hasArea ? damager.targetPosition : GetTargetPosition(frame, damager.target);
    // Swaps the ends, so that the cast starts at the target.
    if (!damager.lineOfSightCheckFromSelf) std::swap(from, to);
    query.queryIndex = PhysicsSystem::Of(frame).Queries().AddLineCast(from, to, kSightFilter);
    query.queryIndexValid = true;
  }
}

void DetectionSystem::Update(Frame& frame) {
  Prepare(frame);
  for (const auto& viewer : _items)
    if (viewer.team != 0 && CheckUpdateRate(frame, viewer.entity, kTicksBetweenLooks)) LookAround(frame, viewer);
}

// Collects the entities that look and can be seen in this tick. The items point into the ViewRange
// components, so they are built anew in each update and not kept. Dead entities are left out.
void DetectionSystem::Prepare(Frame& frame) {
  _tree.Reset(GetMapSize(frame));
  _items.clear();
  _greatestRadius = 0;
  for (auto [entity, view, transform, owner, team] :
       frame.Filter<ViewRange, Transform3D, PlayerComponent, TeamComponent>()) {
    const auto* const damageable = frame.Get<Damageable>(entity);
    if (damageable && !IsAlive(*damageable)) continue;
    if (const auto* const unit = frame.Get<Unit>(entity)) {
      const auto* const squad = frame.Get<Squad>(unit->squad);
      if (!squad || !frame.IsValid(squad->leader)) continue;
      if (squad->leader != entity) {
        // Followers are no items of their own; they copy what their leader has. As LookAround runs
        // after this, a new sighting of the leader reaches them in the next update.
        if (const auto* const leader = frame.Get<ViewRange>(squad->leader)) view.detected = leader->detected;
        continue;
      }
    }
    // The own team always sees its entities. For the others, time runs down to 0 and stops there.
    for (std::int32_t i = 1; i <= std::ssize(view.detected); ++i) {
      if (i == team.index)
        view.AddDetection(i, 1);
      else if (const auto left = view.GetDetectionTimeout(i); left > 0)
        view.AddDetection(i, Max(0, left - frame.DeltaTime()));
    }
    const auto place = transform.position.XZ();
    _items.push_back({entity, {place, view.occupyRadius}, &view, owner.value, team.index});
    _tree.Insert(_items.back(), place);
    _greatestRadius = Max(_greatestRadius, view.occupyRadius);
  }
}

// Renews what one viewer sees for its whole team. Team 0 must not get here, as it has no place in
// the detected array.
void DetectionSystem::LookAround(Frame& frame, const Item& viewer) {
  const Circle sight{viewer.size.center, GetModifiedRadius(frame, viewer.entity)};
  const auto soon = frame.DeltaTime() * kTicksBetweenLooks;
  _found.clear();
  // The tree holds centres only, so the search is widened by the greatest radius and the real
  // overlap is tested below. With sight 30 and a greatest radius of 5 it searches 35; an item at
  // 33 with radius 2 is found, but dropped. Sightings that outlast the next look are skipped,
  // which saves work and keeps a teammate from overwriting a fresh one with kHidden.
  _tree.GetItemsInRadius({sight.center, sight.radius + _greatestRadius}, _found, [&](const Item& item) {
    return item.team != viewer.team && item.view->GetDetectionTimeout(viewer.team) <= soon;
  });
  for (const auto& item : _found) {
    if (!item.size.Intersects(sight)) continue;
    const bool isHidden = IsTargetInvisible(frame, item.entity) && !IsTargetDetectingInvisibility(frame, viewer.entity);
    item.view->AddDetection(viewer.team, isHidden ? kHidden : kSeenFor);
    const auto* const unit = frame.Get<Unit>(viewer.entity);
    // Names the viewer and the owner of what it saw. It is raised whenever a sighting is renewed,
    // not only at the first one.
    if (!isHidden && item.player && unit && frame.Has<Squad>(unit->squad))
      frame.Raise<EventOnSquadDetected>(viewer.entity, item.player);
  }
}

void HighlightSystem::Update(Frame& frame) {
  for (auto [entity, highlight] : frame.Filter<Highlightable>()) {
    if (!highlight.highlighted) continue;
    const auto* const data = frame.Find(highlight.assetRef);
    const auto age = frame.Globals<Globals>().timestampSeconds - highlight.timestamp;
    // Invisibility ends a highlight at once. Without data there is no time limit, and only
    // invisibility ends it.
    if (!IsTargetInvisible(frame, entity) && (!data || age < data->highlightTime)) continue;
    highlight.highlighted = false;
    frame.Raise<EventOnUnhighlighted>(highlight.entityRef);
  }
}

// The shooter is shown, not the victim. A unit brings its whole squad with it, unless it is
// invisible; a building stands for itself.
void HighlightSystem::OnHit(Frame& frame, CustomHit hit) {
  auto* const highlight = frame.Get<Highlightable>(hit.shooterRef);
  if (!highlight) return;
  if (const auto* const unit = frame.Get<Unit>(hit.shooterRef)) {
    const auto* const squad = frame.Get<Squad>(unit->squad);
    if (squad && !IsTargetInvisible(frame, hit.shooterRef)) ShowSquad(frame, unit->squad, *squad);
  } else if (frame.Has<Building>(hit.shooterRef)) {
    ShowBuilding(frame, hit.shooterRef, *highlight);
  }
}

// Creates three highlights for the first player of each team that has one: at the strategic point,
// with the team set, and at both command centres, without. If the point has no transform, the
// origin is used.
void HighlightBuilding(Frame& frame, const Team& defeated) {
  const auto* const point = frame.Get<Transform3D>(GetStrategicPoint(frame, defeated.index));
  const auto position = point ? point->position : FPVector3();
  const auto [own, other] = GetCommandCentersPositions(frame, defeated.index);
  for (const auto& team : frame.Globals<Globals>().teams) {
    if (!team.slots[0].filled) continue;
    const auto player = team.slots[0].player;
    CreateHighlight(frame, position, player, static_cast<std::uint8_t>(team.index));
    CreateHighlight(frame, own, player, 0);
    CreateHighlight(frame, other, player, 0);
  }
}

}  // namespace game::simulation
