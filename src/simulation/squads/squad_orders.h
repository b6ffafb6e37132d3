// Orders to squads. Their units hear of it as an event of their behaviour.
#pragma once

#include <span>
#include <string_view>

#include "simulation/model/engine.h"

namespace game::simulation {

struct Squad;

struct MoveOrder {
  FPVector3 target;
  FPVector3 lookDirection;  // at the target; zero for any
  bool attackAllowed = false;
  bool retreat = false;
  bool inCover = false;
};

// For one squad as it stands. Players and bots order by MoveSquadsGroup, which finds places for all.
void MoveTo(Frame& frame, EntityRef squad, const MoveOrder& order);
void AttackTargetCommand(Frame& frame, EntityRef squad, EntityRef target);
void AttackOnAreaCommand(Frame& frame, EntityRef squad, FPVector3 area);
void RepairCommand(Frame& frame, EntityRef squad, EntityRef target);
void CancelCurrentCommand(Frame& frame, EntityRef squad);

// Ends the squad with its units, without a fight.
void Disband(Frame& frame, EntityRef squad);

// Keeps the player's own squads in a list that a device sent, each once, and clears the other entries.
void ValidateSelected(const Frame& frame, PlayerRef player, std::span<EntityRef> selected);

// Events of the units' behaviour. Of squads that are still on their way into the battle only the leader can hear any.
void TriggerHFSMEventSquadCommandChanged(Frame& frame, const Squad& squad);
void TriggerMembersHFSMEvent(Frame& frame, const Squad& squad, std::string_view eventKey);
void TriggerLeaderHFSEvent(Frame& frame, const Squad& squad, std::string_view eventKey);

}  // namespace game::simulation
