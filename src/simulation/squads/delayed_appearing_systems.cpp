/*
 * Carries units along three curves to their landing point and hands them back to ordinary movement
 * and fighting when the curves end. When the component is added, movement and damage are switched
 * off and the unit is put at its starting offset; each update then advances its clock, moves it,
 * turns it and checks for the end. The component itself marks a unit as still on its way: its
 * removal ends the flight, and the squad's check waits until none of the squad's units has it.
 */
#include "simulation/squads/delayed_appearing_systems.h"

#include <algorithm>

#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/flow/players.h"
#include "simulation/movement/movable_data.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kMirroredTeam = 2;

// Returns a reference in every case, so callers need no null check: an empty list logs an error
// and gives a static curve with default values. With two curves, index 1 takes the second and
// index 2 falls back to the first.
const DelayedAppearingAnimationCurve& TryGetCurveByIndex(const Frame& frame, const DelayedAppearingData& data,
                                                         std::int32_t index) {
  static const DelayedAppearingAnimationCurve kNone;
  const auto& curves = data.curvesByUnitIndex;
  if (curves.empty()) {
    frame.Log(Severity::Error, Format("[{0}] There is no curves in array. Add at least one", "DelayedAppearingData"));
    return kNone;
  }
  return index < std::ssize(curves) ? curves[static_cast<std::size_t>(index)] : curves[0];
}

// Mirroring turns the offset half a circle around the landing point and leaves the height alone.
// With a target x of 10 and a curve value of 4, x becomes 14, or 6 when mirrored.
void UpdatePosition(const DelayedAppearingUnit& unit, const DelayedAppearingAnimationCurve& curve, bool isMirrored,
                    Transform3D& transform) {
  const auto time = unit.currentTime;
  const FP side = isMirrored ? -1 : 1;
  transform.position =
      unit.targetPoint + FPVector3{curve.spawnCurveX.Evaluate(time) * side, curve.spawnCurveY.Evaluate(time),
                                   curve.spawnCurveZ.Evaluate(time) * side};
}

// It faces the place where it lands.
void TryUpdateLookDirection(Frame& frame, EntityRef entity, DelayedAppearingUnit& unit,
                            const DelayedAppearingData& data, Movable& movable, Transform3D& transform) {
  if (unit.currentTime >= data.stopUpdateLookAfterSec) return;
  TrySetLookTarget(frame, entity, unit.targetPoint);
  if (const auto* const movement = frame.Find(movable.assetMovable))
    movement->RotateToLookDirection({frame, entity, movable.stats, transform});
  // Reached only while the unit still turns. Update tests for landing after this call, so a
  // landing that starts before the turning stops still ends the tick as Landing.
  unit.state = DelayedAppearingState::Appearing;
}

// The longest curve decides: with ends at 3, 5 and 4 seconds, the flight is over on the first tick
// at or past 5.
bool IsFinished(const DelayedAppearingAnimationCurve& curve, FP time) {
  return time >= curve.spawnCurveX.EndTime() && time >= curve.spawnCurveY.EndTime() &&
         time >= curve.spawnCurveZ.EndTime();
}

}  // namespace

void UnitDelayedAppearSystem::OnAdded(Frame& frame, EntityRef entity, DelayedAppearingUnit& unit) {
  const auto* const component = frame.Get<Unit>(entity);
  auto* const movable = frame.Get<Movable>(entity);
  auto* const damager = frame.Get<Damager>(entity);
  auto* const transform = frame.Get<Transform3D>(entity);
  const auto* const team = component ? frame.Get<TeamComponent>(component->squad) : nullptr;
  const auto* const squadData = component ? SquadDataOf(frame, component->squad) : nullptr;
  const auto* const data = squadData ? frame.Find(squadData->delayedAppearingDataRef) : nullptr;
  // Nothing has been changed up to here, so a unit that lacks one of these keeps its movement and
  // damager as they were, and no event is raised.
  if (!movable || !damager || !transform || !team || !data) return;
  movable->disabled = true;
  damager->enabled = false;
  unit.assetConf = squadData->delayedAppearingDataRef;
  // The clock has not advanced yet, so this puts the unit at the start of its path before the
  // first Update. The team is read from the squad here, while Update takes it from the unit
  // itself.
  UpdatePosition(unit, TryGetCurveByIndex(frame, *data, unit.index), data->inverseXZ && team->index == kMirroredTeam,
                 *transform);
  TryUpdateLookDirection(frame, entity, unit, *data, *movable, *transform);
  frame.Raise<EventOnUnitAppearingStarted>(entity);
}

void UnitDelayedAppearSystem::Update(Frame& frame) {
  for (auto [entity, transform, unit, movable, damager, team] :
       frame.Filter<Transform3D, DelayedAppearingUnit, Movable, Damager, TeamComponent>()) {
    const auto* const data = frame.Find(unit.assetConf);
    if (!data) continue;
    unit.currentTime += frame.DeltaTime();
    const auto& curve = TryGetCurveByIndex(frame, *data, unit.index);
    UpdatePosition(unit, curve, data->inverseXZ && team.index == kMirroredTeam, transform);
    TryUpdateLookDirection(frame, entity, unit, *data, movable, transform);
    if (unit.currentTime > curve.landingStartSec) unit.state = DelayedAppearingState::Landing;
    if (!IsFinished(curve, unit.currentTime)) continue;
    // The component goes after the last read of unit, which refers to it. Movement and damage are
    // back on before the event is raised.
    frame.Remove<DelayedAppearingUnit>(entity);
    movable.disabled = false;
    damager.enabled = true;
    frame.Raise<EventOnUnitAppeared>(entity);
  }
}

void SquadDelayedAppearCheckSystem::Update(Frame& frame) {
  // The end of a squad's arrival is settled in verified frames alone, so a misprediction can't
  // announce it early.
  if (frame.IsPredicted()) return;
  for (const auto [entity, squad, appearing] : frame.Filter<Squad, DelayedAppearingSquad>()) {
    // One unit still on its way holds back the whole squad; a squad with an empty list passes as
    // arrived.
    if (std::ranges::any_of(frame.Resolve(squad.units),
                            [&](EntityRef unit) { return frame.Has<DelayedAppearingUnit>(unit); }))
      continue;
    // Removing the marker takes the squad out of this filter, so the event and the trigger come
    // once per arrival.
    frame.Remove<DelayedAppearingSquad>(entity);
    frame.Raise<EventOnSquadAppeared>(entity);
    TriggerHFSMEventSquadCommandChanged(frame, squad);  // its units haven't heard of orders given meanwhile
  }
}

}  // namespace game::simulation
