// What the behaviour of units is made of. State machines are data: they name actions and decisions, which are assets of
// the types in this folder and in covers/.
#pragma once

#include <string_view>

#include "platform/lockstep/behaviour/state_machine.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct PassiveAIAction : AIAction {
  void Update(Frame&, EntityRef) const override {}
  void Visit(Fields&) {}
};

struct PassiveAIDecision : AIDecision {
  bool Decide(Frame&, EntityRef) const override { return false; }
  void Visit(Fields&) {}
};

// A name in the unit's blackboard.
using BlackboardKey = std::string;

// What leads a unit from one state to another.
namespace passive_ai_events {
inline constexpr std::string_view kAttackTargetFound = "AttackTargetFound";
inline constexpr std::string_view kAttackTargetLost = "AttackTargetLost";
inline constexpr std::string_view kSquadCommandRepeat = "SquadCommandRepeat";
inline constexpr std::string_view kSquadCommandChanged = "SquadCommandChanged";
inline constexpr std::string_view kSquadRequireCover = "SquadRequireCover";
inline constexpr std::string_view kRepairTargetFound = "RepairTargetFound";
inline constexpr std::string_view kRepairTargetLost = "RepairTargetLost";
inline constexpr std::string_view kOutOfCover = "OutOfCover";
}  // namespace passive_ai_events

// What units remember under names that the code knows.
namespace blackboard_keys {
inline constexpr std::string_view kCalculateInitialPosition = "CalculateInitialPosition";  // bool
inline constexpr std::string_view kRotateToTargetRequested = "RotateToTargetRequested";    // bool
inline constexpr std::string_view kAnchorPosition = "AnchorPosition";                      // FPVector3
inline constexpr std::string_view kSquadLookDirection = "SquadLookDirection";              // FPVector3
inline constexpr std::string_view kLeaderDistance = "LeaderDistance";                      // FP
inline constexpr std::string_view kDefendSquadTimer = "DefendSquadTimer";                  // FP, seconds
inline constexpr std::string_view kDefendSquadCooldown = "DefendSquadCooldown";            // FP, seconds
inline constexpr std::string_view kDefendSquadInProgress = "DefendSquadInProgress";        // bool
}  // namespace blackboard_keys

// In the configuration of a unit: whether it may fire while its squad moves.
inline constexpr std::string_view kAllowMoveAndAttack = "AllowMoveAndAttack";

void AddBehaviourTypes(AssetDatabase& assets);

}  // namespace game::simulation
