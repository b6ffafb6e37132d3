/*
 * Turns players' orders about covers, deployment and repair into squad state and behaviour events.
 * Each order passes its selection through ValidateSelected before it touches a squad. Going in
 * only records the cover as the squad's target and starts a group move; the cover behaviour does
 * the entering later. Going out only triggers an event on the units, and
 * PassiveAIAction_OutOfCover frees the place.
 */
#include "simulation/covers/commands.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/behaviour/behaviour.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/repairer_system.h"
#include "simulation/covers/unit_deployment_systems.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/squads/squad_evaluation.h"

namespace game::simulation {

void MoveToCover(Frame& frame, PlayerRef player, std::span<EntityRef> squads, EntityRef cover) {
  const auto* const place = frame.Get<Transform3D>(cover);
  // Checked before the selection is touched, so a target that is no cover, or has no place in the
  // world, leaves the squads as they were.
  if (!place || !frame.Has<Cover>(cover)) return;
  const auto* const carrier = frame.Get<Unit>(cover);
  ValidateSelected(frame, player, squads);
  for (auto& entity : squads) {
    const auto* const coverable = frame.Get<Coverable>(entity);
    // A cover with a Unit is a carrier, and its own squad can't be sent into it. Squads already in
    // a cover are left out too.
    if (coverable && !coverable->isInCover && !(carrier && carrier->squad == entity))
      frame.Get<Squad>(entity)->activeCommandTarget = cover;
    else
      entity = {};
  }
  // Comes after the loop, since the move must see the cleared entries and the new targets.
  MoveSquadsGroup(frame, squads, {.target = place->position, .inCover = true});
}

void InCoverCommand::Execute(Frame& frame, PlayerRef player) { MoveToCover(frame, player, selected, coverEntity); }

void OutOfCoverCommand::Execute(Frame& frame, PlayerRef player) {
  ValidateSelected(frame, player, selected);
  for (const auto entity : selected) {
    const auto* const squad = frame.Get<Squad>(entity);
    const auto* const coverable = frame.Get<Coverable>(entity);
    // Retreating squads are skipped, so this order doesn't interrupt a retreat.
    if (!squad || !coverable || !coverable->isInCover || IsRetreating(frame, *squad)) continue;
    for (const auto unit : frame.Resolve(squad->units))
      StateMachine::Trigger(frame, unit, passive_ai_events::kOutOfCover);
  }
}

void SwitchDeploymentModeCommand::Execute(Frame& frame, PlayerRef player) {
  ValidateSelected(frame, player, selected);
  for (const auto squad : selected) StartSquadDeployment(frame, squad, deployed);
}

void RepairSquad::Execute(Frame& frame, PlayerRef player) {
  // A bad target ends the order before a squad is changed.
  if (!IsValidRepairTarget(frame, targetRef)) return;
  ValidateSelected(frame, player, selected);
  for (const auto squad : selected)
    if (GetOfLeader<Repairer>(frame, squad)) RepairCommand(frame, squad, targetRef);  // the others go on
}

void InCoverCommand::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("coverEntity", coverEntity);
}

void SwitchDeploymentModeCommand::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("deployed", deployed);
}

void RepairSquad::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("targetRef", targetRef);
}

}  // namespace game::simulation
