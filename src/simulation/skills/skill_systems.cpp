/*
 * Counts down the timers that skills leave on squads. A delayed spawn ends either in a new squad
 * or in the caster's retreat, and both ways remove the component and raise the same event. The
 * cooldown of squad skills runs beside it on its own component.
 */
#include "simulation/skills/skill_systems.h"

#include "platform/lockstep/frame.h"
#include "simulation/flow/players.h"
#include "simulation/skills/events.h"
#include "simulation/skills/general.h"
#include "simulation/squads/recruitment.h"

namespace game::simulation {

void DelayedSpawnSkillProcessingSystem::Update(Frame& frame) {
  // Predicted frames may be discarded, so the countdown and the new squad wait for a verified one.
  if (frame.IsPredicted()) return;
  for (const auto [entity, spawn, owner, team] : frame.Filter<DelayedSpawnSkill, PlayerComponent, TeamComponent>()) {
    spawn.DelaySecondsLeft -= frame.DeltaTime();
    // At exactly 0 the squad comes.
    if (spawn.DelaySecondsLeft > 0) continue;
    InstantiateUnitSquad(frame, spawn.EntityPrototypeRef,
                         {.player = owner.value,
                          .position = spawn.Position,
                          .rotation = spawn.Rotation,
                          .destination = spawn.Position,
                          .findFreeSpawnPoint = false});
    // Without this the squad would come again on the next tick.
    frame.Remove<DelayedSpawnSkill>(entity);
    frame.Raise<EventDelayedSpawnSkillFinished>(entity);
  }
}

void DelayedSpawnSkillProcessingSystem::OnSquadRetreat(Frame& frame, EntityRef squadRef) {
  frame.Remove<DelayedSpawnSkill>(squadRef);
  frame.Raise<EventDelayedSpawnSkillFinished>(squadRef);
}

void SquadSkillsCooldownSystem::Update(Frame& frame) {
  // Stops at 0, so long waiting stores nothing up.
  for (const auto [entity, skill] : frame.Filter<SquadSkillApplier>())
    skill.cooldown = Max(0, skill.cooldown - frame.DeltaTime());
}

}  // namespace game::simulation
